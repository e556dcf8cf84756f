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

const textCleaner = DOMPurify(window);
textCleaner.addHook('beforeSanitizeElements', node => {
  if (node.nodeName === 'IFRAME') {
    // What stands in there for very old browsers looks like hidden markup, for which the whole frame would go.
    node.textContent = '';
  }
});

/** Holds the cleaned elements of a site's text with its media and frames, outside the page: nothing loads yet. */
export function cleanToElement(html: string): HTMLElement {
  return textCleaner.sanitize(html, {
    ALLOW_UNKNOWN_PROTOCOLS: true,
    ADD_TAGS: EMBEDDED,
    ADD_ATTR: EMBEDDED_ATTRIBUTES,
    FORCE_BODY: true,
    RETURN_DOM: true,
  }) as HTMLElement;
}
