import { escapeHTML } from '../text/escape';

/** The HTML that shows an image or plays audio or video; an empty string for other kinds. */
export function embeddedHtml(
  kind: string | undefined,
  path: string,
  name: string,
  mimetype?: string,
): string {
  const src = escapeHTML(path);
  if (kind === 'image') {
    return `<img src="${src}">`;
  }

  return kind === 'audio' || kind === 'video'
    ? `<${kind} controls title="${escapeHTML(name)}" src="${src}">` +
        `<source src="${src}" type="${escapeHTML(mimetype)}"></${kind}>`
    : '';
}
