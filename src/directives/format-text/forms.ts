import type { CoreSite } from '@classes/site';
import { restoreNames } from '@providers/utils/text/names';
import { completeAddress } from '@providers/utils/url/rewrite';

const SENDING = ':is(button, input[type=submit i], input[type=image i])';

/** Lets the forms of a text be sent to its site, and to nobody else. */
export function treatForms(container: HTMLElement, site: CoreSite | undefined): void {
  // Browsers fill them in by themselves, with a login that belongs to the app.
  container.querySelectorAll('input[type=password i]').forEach(field => field.remove());

  for (const form of container.querySelectorAll('form')) {
    const action = form.getAttribute('action');
    const address = site && action ? completeAddress(action, site.getURL()) : '';
    if (site?.containsUrl(address)) {
      form.action = address;
      // The app itself must not go where a form is sent, nor be found from there.
      form.target = '_blank';
      form.rel = 'noopener';
      form.addEventListener('formdata', ({ formData }) => restoreFieldNames(formData));
    } else {
      form.replaceWith(...form.childNodes);
    }
  }

  for (const button of container.querySelectorAll<HTMLButtonElement | HTMLInputElement>(SENDING)) {
    if (!button.form) {
      // It would send the form of the app in which the text stands.
      button.type = 'button';
    }
  }
}

function restoreFieldNames(data: FormData): void {
  const fields = [...data];
  fields.forEach(([name]) => data.delete(name));
  fields.forEach(([name, value]) => data.append(restoreNames(name), value));
}
