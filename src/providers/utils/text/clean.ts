import DOMPurify from 'dompurify';

/** What texts of a site may hold beyond plain markup: embedded pages and players, and the marks of its filters. */
const EMBEDDED = ['iframe', 'object', 'embed', 'param', 'nolink', 'tex'];
const EMBEDDED_ATTRIBUTES = [
  'allow',
  'allowfullscreen',
  'data',
  'frameborder',
  'sandbox',
  'scrolling',
  'target',
];

/** Keeps harmless markup and links: no scripts, no handlers, no script addresses, nothing that leads out of the app. */
export function cleanHtml(html: string): string {
  // Links into apps have schemes of their own; script and data addresses stay out all the same.
  return DOMPurify.sanitize(html, {
    ALLOW_UNKNOWN_PROTOCOLS: true,
    ADD_ATTR: ['target'],
    FORBID_TAGS: ['form', 'style'],
  });
}

/** The cleaned elements of a site's text with its media and frames, outside the page: nothing loads yet. */
export function cleanToElement(html: string): HTMLElement {
  const container = DOMPurify.sanitize(`<div>${html}</div>`, {
    ALLOW_UNKNOWN_PROTOCOLS: true,
    ADD_TAGS: EMBEDDED,
    ADD_ATTR: EMBEDDED_ATTRIBUTES,
    RETURN_DOM: true,
  });

  return container!.firstElementChild as HTMLElement;
}
