import { getDataFromForm } from '@providers/utils/dom/elements';
import type { CoreSitePluginsData } from '../types';

/**
 * What is filled in in a form, by the names of its fields. Covered pages stay in the document and may have the same form,
 * so the page of the element comes first.
 *
 * @param form Name or id. Without such a form there is nothing.
 */
export function getFormValues(element: HTMLElement, form?: string): CoreSitePluginsData {
  const find = (root: ParentNode): HTMLFormElement | undefined =>
    [...root.querySelectorAll('form')].find(one => form === one.getAttribute('name') || form === one.id);
  const found = form && (find(element.closest('.ion-page') ?? document) ?? find(document));

  return found ? getDataFromForm(found) : {};
}
