import { cleanToElement } from '@providers/utils/text/clean';
import { parseInert } from '@providers/utils/text/html';

/** Keeps what an attribute said while the text is edited. */
const ORIGINAL = 'data-original-src';

/** What would load, play or change the app around it while somebody writes, with the attribute that waits meanwhile. */
const RESTING: Record<string, string> = {
  audio: 'src',
  embed: 'src',
  iframe: 'src',
  img: 'src',
  object: 'data',
  source: 'src',
  style: 'media',
  video: 'src',
};

/** Browsers put a new list into the paragraph in which it began, where no other page can have it. */
const BLOCKS = ':is(h3, h4, h5, ol, p, ul)';
const MISPLACED = `p > ${BLOCKS}`;

const SHOWN = 'audio, embed, hr, iframe, img, math, object, svg, video';

/**
 * Shows a text in the editor. Whoever wrote it, nothing in it acts.
 *
 * @param loadPicture Gives a picture an address from which it can be shown. It isn't on the page yet.
 */
export function fillEditor(editor: HTMLElement, html: string, loadPicture: (picture: Element) => void): void {
  const content = cleanToElement(html);
  // Inside the form that is filled in, another one would take its buttons.
  content.querySelectorAll('form').forEach(form => form.replaceWith(...form.childNodes));
  for (const [name, attribute] of Object.entries(RESTING)) {
    for (const element of content.querySelectorAll(name)) {
      element.setAttribute(ORIGINAL, element.getAttribute(attribute) ?? '');
      if (name === 'img') {
        loadPicture(element);
      } else {
        element.removeAttribute(attribute);
      }
    }
  }
  content.querySelectorAll('style').forEach(style => (style.media = 'not all'));
  editor.replaceChildren(...content.childNodes);
  if (!editor.hasChildNodes()) {
    // The first line is a paragraph like those that follow.
    editor.append(parseInert('<p><br></p>').content);
  }
}

/** The text of the editor, with everything as its authors wrote it. */
export function readEditor(editor: HTMLElement): string {
  if (!editor.querySelector(`[${ORIGINAL}], ${MISPLACED}`)) {
    return editor.innerHTML;
  }
  // In a document where nothing loads.
  const copy = parseInert('').content.ownerDocument.importNode(editor, true);
  copy.querySelectorAll(`p:has(> ${BLOCKS})`).forEach(freeBlocks);
  for (const element of copy.querySelectorAll(`[${ORIGINAL}]`)) {
    const attribute = RESTING[element.localName] ?? 'src';
    const value = element.getAttribute(ORIGINAL);
    element.removeAttribute(ORIGINAL);
    if (value) {
      element.setAttribute(attribute, value);
    } else {
      element.removeAttribute(attribute);
    }
  }

  return copy.innerHTML;
}

/** Whether nothing can be seen: a picture alone is a text too. */
export function isBlank(root: ParentNode & Node): boolean {
  return !root.textContent?.replaceAll('\u200b', '').trim() && !root.querySelector(SHOWN);
}

/** Leaves each block of a paragraph beside it, and what stood around them in paragraphs of its own. */
export function freeBlocks(paragraph: Element): void {
  let rest: Element | undefined;
  for (const node of [...paragraph.childNodes]) {
    if (node instanceof Element && node.matches(BLOCKS)) {
      rest = undefined;
      paragraph.before(node);
    } else {
      if (!rest) {
        rest = paragraph.cloneNode() as Element;
        paragraph.before(rest);
      }
      rest.append(node);
    }
  }
  paragraph.remove();
}
