import { restoreNames } from '../text/names';

/** The kinds of input that are filled by typing. */
const INPUT_SUPPORT_KEYBOARD = ['email', 'number', 'password', 'search', 'tel', 'text', 'url'];

/** The framework names the controls that their authors haven't named. */
const MADE_UP_NAME = /^ion-[a-z]+-\d+$/;

type FrameworkControl = HTMLElement & { checked?: boolean; value?: string | number | null };

export function getContentsOfElement(element: Element | undefined, selector: string): string | undefined {
  return element?.querySelector(selector)?.innerHTML;
}

export function removeElement(element: Element | undefined | null, selector: string): void {
  element?.querySelector(selector)?.remove();
}

/** Replaces classes below the element. Several classes can take the place of one. */
export function replaceClassesInElement(element: Element, map: Record<string, string>): void {
  for (const [oldClass, newClasses] of Object.entries(map)) {
    for (const match of element.querySelectorAll(`.${CSS.escape(oldClass)}`)) {
      match.setAttribute(
        'class',
        [...match.classList].map(name => (name === oldClass ? newClasses : name)).join(' '),
      );
    }
  }
}

/** Moves all children, texts too, to the end of another element or to its start. Gives what was moved. */
export function moveChildren(oldParent: Element, newParent: Element, prepend?: boolean): Node[] {
  const children = [...oldParent.childNodes];
  // Not `prepend`: elements of the framework have one of their own, which fails.
  const next = prepend ? newParent.firstChild : null;
  if (next) {
    next.before(...children);
  } else {
    newParent.append(...children);
  }

  return children;
}

export function wrapElement(element: Element, wrapper: Element): void {
  element.before(wrapper);
  wrapper.append(element);
}

/** Lets keyboards and screen readers press an element that is none of their buttons. */
export function makeButton(element: HTMLElement): void {
  element.tabIndex = 0;
  element.role = 'button';
  element.addEventListener('keydown', event => {
    if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault();
      element.click();
    }
  });
}

/** Waits until the framework has drawn an element of its own, which it does soon after the element came to the page. */
export async function untilDrawn(element: Element): Promise<void> {
  const isDrawn = (): boolean => element.classList.contains('hydrated');
  if (isDrawn()) {
    return;
  }
  await new Promise<void>(resolve => {
    const observer = new MutationObserver(() => {
      if (isDrawn()) {
        observer.disconnect();
        resolve();
      }
    });
    observer.observe(element, { attributes: true, attributeFilter: ['class'] });
  });
}

/** The values of a form by field name. Buttons have none, nor have radio buttons that aren't chosen. */
export function getDataFromForm(form: HTMLFormElement | undefined): Record<string, string | boolean> {
  const data: Record<string, string | boolean> = {};
  for (const field of (form?.elements ?? []) as Iterable<HTMLInputElement>) {
    const value = readField(field);
    if (field.name && !MADE_UP_NAME.test(field.name) && value !== undefined) {
      data[restoreNames(field.name)] = value;
    }
  }

  return data;
}

function readField(field: HTMLInputElement): string | boolean | undefined {
  // The framework's controls stand in a form as hidden fields, which are late and don't know a tick from a text.
  const control = field.matches('.aux-input') ? (field.parentElement as FrameworkControl) : undefined;
  if (control?.matches('ion-checkbox, ion-toggle')) {
    return !!control.checked;
  }
  if (control?.matches('ion-radio-group')) {
    return control.value?.toString();
  }
  if (field.type === 'submit' || field.localName === 'button' || (field.type === 'radio' && !field.checked)) {
    return undefined;
  }

  return field.type === 'checkbox' ? field.checked : field.value;
}

export function supportsInputKeyboard(element: any): boolean {
  return (
    !!element &&
    !element.disabled &&
    (element.localName === 'textarea' ||
      (element.localName === 'input' && INPUT_SUPPORT_KEYBOARD.includes(element.type)))
  );
}

/** Waits until every image has loaded or failed to. */
export async function waitForImages(element: Element): Promise<void> {
  await Promise.all(
    [...element.querySelectorAll('img')]
      .filter(image => !image.complete)
      .map(
        image =>
          new Promise(resolve => {
            image.addEventListener('load', resolve, { once: true });
            image.addEventListener('error', resolve, { once: true });
            // Else it may wait until the user scrolls to it.
            image.loading = 'eager';
          }),
      ),
  );
}

/** Looks for an element until it is there. Fails when it hasn't come after ten seconds. */
export async function waitElementToExist(
  find: () => HTMLElement | undefined | null,
  interval = 100,
  tries = 100,
): Promise<HTMLElement> {
  for (let i = 0; i < tries; i++) {
    const element = find();
    if (element) {
      return element;
    }
    await new Promise(resolve => setTimeout(resolve, interval));
  }

  throw new Error('The element has not appeared');
}
