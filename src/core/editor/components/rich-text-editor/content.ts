import { keepKnownStyles } from '@components/style/kept-styles';
import { asWritten, changeForScreen, getOriginal, keepOriginal } from '@providers/utils/text/as-written';
import { cleanToElement } from '@providers/utils/text/clean';
import { parseInert } from '@providers/utils/text/html';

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

const SHOWN = 'audio, embed, hr, iframe, img, math, object, svg, video';

type PictureLoader = (picture: Element) => void;

/**
 * Shows a text in the editor. Its scripts, forms and frames don't work there.
 *
 * @param loadPicture Gives a picture an address from which it can be shown.
 */
export function fillEditor(editor: HTMLElement, html: string, loadPicture: PictureLoader): void {
  editor.replaceChildren(...calm(html).childNodes);
  if (!editor.hasChildNodes()) {
    // The first line is a paragraph like those that follow.
    editor.append(parseInert('<p><br></p>').content);
  }
  loadPictures(editor, loadPicture);
}

/** Leaves the place where somebody writes. */
export function prependToEditor(editor: HTMLElement, html: string, loadPicture: PictureLoader): void {
  editor.prepend(...calm(html).childNodes);
  loadPictures(editor, loadPicture);
}

/** Puts a text in the place of what is selected. */
export function insertIntoEditor(editor: HTMLElement, html: string, loadPicture: PictureLoader): void {
  const content = calm(html);
  const { anchorNode } = getSelection()!;
  const heading = (anchorNode instanceof Element ? anchorNode : anchorNode?.parentElement)?.closest(
    'h3, h4, h5',
  );
  if (heading && isBlank(heading) && content.querySelector(BLOCKS)) {
    // All lines would become a part of it.
    document.execCommand('formatBlock', false, '<p>');
  }
  document.execCommand('insertHTML', false, content.innerHTML);
  loadPictures(editor, loadPicture);
}

/** The text of the editor, with everything as its authors wrote it. */
export function readEditor(editor: HTMLElement): string {
  editor.querySelectorAll<HTMLElement>('[data-original-style]').forEach(keepNewStyle);

  return asWritten(editor, copy => {
    copy.querySelectorAll(`p:has(> ${BLOCKS})`).forEach(freeBlocks);
    copy.querySelectorAll<HTMLElement>('[style*=inherit]').forEach(dropInherited);
  });
}

/** What the editor doesn't show of a style is saved with the text. The rest is saved as it is now: somebody may have changed it. */
function keepNewStyle(element: HTMLElement): void {
  const written = document.createElement('p');
  written.style.cssText = getOriginal(element, 'style')!;
  const around = document.createElement('div');
  around.append(written.cloneNode());
  keepKnownStyles(around);
  const { style: shown } = around.firstElementChild as HTMLElement;
  if (shown.cssText !== element.style.cssText) {
    [...shown].forEach(name => written.style.removeProperty(name));
    keepOriginal(element, 'style', `${element.style.cssText} ${written.style.cssText}`.trim());
  }
}

/** Browsers write such styles into what they move from one line to another. They say nothing. */
function dropInherited(element: HTMLElement): void {
  const { style } = element;
  [...style]
    .filter(name => style.getPropertyValue(name) === 'inherit')
    .forEach(name => style.removeProperty(name));
  if (!style.length) {
    element.removeAttribute('style');
  }
  if (element.localName === 'span' && !element.attributes.length) {
    element.replaceWith(...element.childNodes);
  }
}

function calm(html: string): HTMLElement {
  const content = cleanToElement(html);
  // Inside the form that is filled in, another one would take its buttons.
  content.querySelectorAll('form').forEach(form => form.replaceWith(...form.childNodes));
  for (const [name, attribute] of Object.entries(RESTING)) {
    for (const element of content.querySelectorAll(name)) {
      changeForScreen(element, attribute, name === 'style' ? 'not all' : null);
    }
  }
  keepKnownStyles(content);

  return content;
}

function loadPictures(editor: HTMLElement, loadPicture: PictureLoader): void {
  for (const picture of editor.querySelectorAll('img:not([src])')) {
    picture.setAttribute('src', getOriginal(picture, 'src') ?? '');
    loadPicture(picture);
  }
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
