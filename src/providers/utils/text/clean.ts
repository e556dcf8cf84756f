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
  'tappable',
  'target',
];

/** What a frame may be allowed: nothing that records the reader. */
const HARMLESS_FEATURES = ['autoplay', 'encrypted-media', 'fullscreen', 'picture-in-picture'];
/** With these a text could lay itself over the whole app. */
const COVERING_ATTRIBUTES = ['popover', 'popovertarget', 'popovertargetaction', 'command', 'commandfor'];

/** Keeps harmless markup and links: no scripts, no handlers, no script addresses, nothing that leads out of the app. */
export function cleanHtml(html: string): string {
  // Links into apps have schemes of their own; script and data addresses stay out all the same.
  return DOMPurify.sanitize(html, {
    ALLOW_UNKNOWN_PROTOCOLS: true,
    ADD_ATTR: ['target'],
    FORBID_TAGS: ['form', 'style'],
    FORBID_ATTR: COVERING_ATTRIBUTES,
  });
}

const textCleaner = DOMPurify(window);
textCleaner.addHook('beforeSanitizeElements', node => {
  if (node.nodeName === 'IFRAME') {
    // What stands in there for very old browsers looks like hidden markup, for which the whole frame would go.
    node.textContent = '';
  }
});

textCleaner.addHook('uponSanitizeAttribute', (_node, data) => {
  if (data.attrName === 'allow') {
    const features = data.attrValue.split(';').map(feature => feature.trim());
    data.attrValue = features
      .filter(feature => HARMLESS_FEATURES.includes(feature.split(/\s/)[0].toLowerCase()))
      .join('; ');
  }
});

/** Holds the cleaned elements of a site's text with its media and frames, outside the page: nothing loads yet. */
export function cleanToElement(html: string): HTMLElement {
  // A page made of frames has no body in which the text could stand.
  return textCleaner.sanitize(html.replace(/<\/?frameset\b[^>]*>/gi, ''), {
    ALLOW_UNKNOWN_PROTOCOLS: true,
    ADD_TAGS: EMBEDDED,
    ADD_ATTR: EMBEDDED_ATTRIBUTES,
    FORBID_ATTR: COVERING_ATTRIBUTES,
    FORCE_BODY: true,
    RETURN_DOM: true,
  }) as HTMLElement;
}
