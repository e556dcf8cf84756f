import { getDataFromForm } from '@providers/utils/dom/elements';
import type { CoreSitePluginsData } from '../types';

/**
 * The values of a form, by field name. Covered pages stay in the document and may contain the same form, so the element's
 * own page is searched first.
 *
 * @param form Name or id. Without such a form the result is empty.
 */
export function getFormValues(element: HTMLElement, form?: string): CoreSitePluginsData {
  const find = (root: ParentNode): HTMLFormElement | undefined =>
    [...root.querySelectorAll('form')].find(one => form === one.getAttribute('name') || form === one.id);
  const found = form && (find(element.closest('.ion-page') ?? document) ?? find(document));

  return found ? getDataFromForm(found) : {};
}
