import DOMPurify from 'dompurify';
import { isKeptOriginal, keepOriginal } from './as-written';
import { dropDeepStyles } from './deep-styles';
import { nameOnPage } from './names';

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

/** Attributes that name other elements of the text. */
const REFERENCES = [
  'aria-controls',
  'aria-describedby',
  'aria-labelledby',
  'for',
  'headers',
  'list',
  'usemap',
];

/** Keeps harmless markup and links: no scripts, no handlers, no script addresses, nothing that leads out of the app. */
export function cleanHtml(html: string): string {
  // Links into apps have schemes of their own; script and data addresses stay out all the same.
  return DOMPurify.sanitize(dropDeepStyles(html), {
    ALLOW_UNKNOWN_PROTOCOLS: true,
    ADD_ATTR: ['target'],
    // Links inside drawings and formulas would leave the app: the code that treats links doesn't find them.
    FORBID_TAGS: ['form', 'math', 'style', 'svg'],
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

textCleaner.addHook('uponSanitizeAttribute', (element, attribute) => {
  const { attrName: name, attrValue: value } = attribute;
  if (isKeptOriginal(name)) {
    attribute.keepAttr = false;
  } else if (name === 'allow') {
    const features = value.split(';').map(feature => feature.trim());
    const harmless = features.filter(feature =>
      HARMLESS_FEATURES.includes(feature.split(/\s/)[0].toLowerCase()),
    );
    if (harmless.length < features.length) {
      keepOriginal(element, name);
      attribute.attrValue = harmless.join('; ');
    }
  } else if (name === 'id' || name === 'name') {
    attribute.attrValue = nameOnPage(value);
  } else if (REFERENCES.includes(name)) {
    attribute.attrValue = value.replace(/[^\s#]+/g, nameOnPage);
  }
});

/** Holds the cleaned elements of a site's text with its media and frames, outside the page: nothing loads yet. */
export function cleanToElement(html: string): HTMLElement {
  if (!/[<&]/.test(html)) {
    // Most texts are only words: names, titles. Lists show hundreds of them.
    const words = document.createElement('div');
    words.textContent = html;

    return words;
  }
  // A page made of frames has no body in which the text could stand.
  return textCleaner.sanitize(dropDeepStyles(html.replace(/<\/?frameset\b[^>]*(?:>|$)/gi, '')), {
    ALLOW_UNKNOWN_PROTOCOLS: true,
    ADD_TAGS: EMBEDDED,
    ADD_ATTR: EMBEDDED_ATTRIBUTES,
    FORBID_ATTR: COVERING_ATTRIBUTES,
    // A formula says there in another language what it is.
    ADD_FORBID_CONTENTS: ['annotation'],
    FORCE_BODY: true,
    RETURN_DOM: true,
    // Drops names that stand in for something else, by which links and forms find their parts.
    SANITIZE_DOM: false,
  }) as HTMLElement;
}
