import type { CoreSite } from '@classes/site';
import { restoreNames } from '@providers/utils/text/names';
import { completeAddress } from '@providers/utils/url/rewrite';

const SENDING = ':is(button, input[type=submit i], input[type=image i])';

/** Allows the forms of a text to be sent to its own site only. */
export function treatForms(container: HTMLElement, site: CoreSite | undefined): void {
  // Browsers would fill them in automatically, with a login that belongs to the app.
  container.querySelectorAll('input[type=password i]').forEach(field => field.remove());

  for (const form of container.querySelectorAll('form')) {
    const action = form.getAttribute('action');
    const address = site && action ? completeAddress(action, site.getURL()) : '';
    if (site?.containsUrl(address)) {
      form.action = address;
      // The form must not replace the app's page, and its target must not access the app.
      form.target = '_blank';
      form.rel = 'noopener';
      form.addEventListener('formdata', ({ formData }) => restoreFieldNames(formData));
    } else {
      form.replaceWith(...form.childNodes);
    }
  }

  for (const button of container.querySelectorAll<HTMLButtonElement | HTMLInputElement>(SENDING)) {
    if (!button.form) {
      // Otherwise the button would submit the app's form around the text.
      button.type = 'button';
    }
  }
}

function restoreFieldNames(data: FormData): void {
  const fields = [...data];
  fields.forEach(([name]) => data.delete(name));
  fields.forEach(([name, value]) => data.append(restoreNames(name), value));
}
