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

const SHOWN = 'audio, embed, hr, iframe, img, math, object, svg, video';

/** Shows a text in the editor. Whoever wrote it, nothing in it acts. Gives the pictures, which are still to be loaded. */
export function fillEditor(editor: HTMLElement, html: string): HTMLImageElement[] {
  const content = cleanToElement(html);
  // Inside the form that is filled in, another one would take its buttons.
  content.querySelectorAll('form').forEach(form => form.replaceWith(...form.childNodes));
  for (const [name, attribute] of Object.entries(RESTING)) {
    for (const element of content.querySelectorAll(name)) {
      element.setAttribute(ORIGINAL, element.getAttribute(attribute) ?? '');
      element.removeAttribute(attribute);
    }
  }
  content.querySelectorAll('style').forEach(style => (style.media = 'not all'));
  editor.replaceChildren(...content.childNodes);
  if (!editor.hasChildNodes()) {
    // The first line is a paragraph like those that follow.
    editor.append(parseInert('<p><br></p>').content);
  }

  return [...editor.querySelectorAll('img')];
}

/** The address of a picture on the site. */
export function originalAddress(image: HTMLImageElement): string {
  return image.getAttribute(ORIGINAL) ?? '';
}

/** The text of the editor, with everything as its authors wrote it. */
export function readEditor(editor: HTMLElement): string {
  const html = editor.innerHTML;
  if (!html.includes(ORIGINAL)) {
    return html;
  }
  const template = parseInert(html);
  for (const element of template.content.querySelectorAll(`[${ORIGINAL}]`)) {
    const attribute = RESTING[element.localName] ?? 'src';
    const value = element.getAttribute(ORIGINAL);
    element.removeAttribute(ORIGINAL);
    if (value) {
      element.setAttribute(attribute, value);
    } else {
      element.removeAttribute(attribute);
    }
  }

  return template.innerHTML;
}

/** Whether nothing can be seen: a picture alone is a text too. */
export function isBlank(root: ParentNode & Node): boolean {
  return !root.textContent?.replaceAll('\u200b', '').trim() && !root.querySelector(SHOWN);
}
