import { removeFileKeys } from '../url/file-address';
import { parseInert } from './html';
import { restoreNames } from './names';

/** Stands before what is copied out of an editor of the app. */
export const OWN_TEXT = '<meta name="generator" content="core-rich-text-editor">';

/** Stands before the name of an attribute that was changed, and keeps what it said. */
const KEPT = 'data-original-';

/** What the app puts around elements of a text, and what it adds to them. */
const WRAPPERS = '.core-adapted-img-container, .core-table-box, .core-text-styled';
const ADDITIONS = '.core-foreign-page, .core-image-viewer-icon, .core-show-more';

/**
 * Changes an attribute of a text for the screen only. When the text is copied or edited, it has what its author wrote.
 *
 * @param value Null takes the attribute away.
 * @param original What its author wrote, where the element no longer says it.
 */
export function changeForScreen(
  element: Element,
  name: string,
  value: string | null,
  original?: string,
): void {
  if (value !== null) {
    keepOriginal(element, name, original);
    element.setAttribute(name, value);
  } else if (original || element.hasAttribute(name)) {
    keepOriginal(element, name, original);
    element.removeAttribute(name);
  }
}

/** Has to be called before an attribute is changed in another way. */
export function keepOriginal(element: Element, name: string, original?: string): void {
  if (original !== undefined || !element.hasAttribute(KEPT + name)) {
    element.setAttribute(KEPT + name, original ?? element.getAttribute(name) ?? '');
  }
}

export function isKeptOriginal(name: string): boolean {
  return name.startsWith(KEPT);
}

export function getOriginal(element: Element, name: string): string | null {
  return element.getAttribute(KEPT + name);
}

/**
 * The HTML of what is on the page, as its authors wrote it, and without anybody's keys.
 *
 * @param tidy Changes the copy before it is written.
 */
export function asWritten(page: Element | DocumentFragment, tidy?: (copy: HTMLElement) => void): string {
  const { ownerDocument } = parseInert('').content;
  const copy = ownerDocument.createElement('div');
  // In a document where nothing loads.
  copy.append(...ownerDocument.importNode(page, true).childNodes);
  restoreFormulas(copy);
  copy.querySelectorAll(ADDITIONS).forEach(element => element.remove());
  copy.querySelectorAll(WRAPPERS).forEach(wrapper => wrapper.replaceWith(...wrapper.childNodes));
  copy.querySelectorAll('*').forEach(restoreAttributes);
  tidy?.(copy);

  return removeFileKeys(restoreNames(copy.innerHTML));
}

/** What is drawn by the library for formulas, here as on other pages, holds what its author wrote. */
export function restoreFormulas(copy: ParentNode): void {
  for (const formula of copy.querySelectorAll('.katex:has(annotation)')) {
    const tex = formula.querySelector('annotation')!.textContent;
    const display = formula.closest('.katex-display');
    (display ?? formula).replaceWith(display ? `\\[${tex}\\]` : `\\(${tex}\\)`);
  }
}

function restoreAttributes(element: Element): void {
  for (const { name: kept, value: original } of [...element.attributes].filter(({ name }) =>
    isKeptOriginal(name),
  )) {
    const name = kept.slice(KEPT.length);
    element.removeAttribute(kept);
    if (original) {
      element.setAttribute(name, original);
    } else {
      element.removeAttribute(name);
    }
  }
}
