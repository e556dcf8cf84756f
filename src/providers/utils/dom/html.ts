import { convertToElement, parseInert } from '../text/html';

// Control characters are forbidden in names of attributes.
// eslint-disable-next-line no-control-regex
const INVALID_ATTRIBUTE_NAME = /^$|[\u0000-\u001f\u007f-\u009f "'>/=]/;

const CSS_URL = /url\(([^)]*)\)/gi;
const CSS_ADDRESS = /^\s*['"]?([^'"]*?)['"]?\s*$/;

/** Removes the attributes whose names are none, which broken markup leaves behind. */
export function fixHtml(html: string): string {
  const template = parseInert(html);

  for (const element of template.content.querySelectorAll('*')) {
    for (const name of element.getAttributeNames()) {
      if (INVALID_ATTRIBUTE_NAME.test(name)) {
        element.removeAttribute(name);
      }
    }
  }

  return template.innerHTML;
}

export function removeElementFromHtml(html: string, selector: string, removeAll?: boolean): string {
  const element = convertToElement(html);
  const matches = [...element.querySelectorAll(selector)];
  for (const match of removeAll ? matches : matches.slice(0, 1)) {
    match.remove();
  }

  return element.innerHTML;
}

/** The value of an attribute of the first element. */
export function getHTMLElementAttribute(html: string, attribute: string): string | undefined {
  return convertToElement(html).firstElementChild?.getAttribute(attribute) ?? undefined;
}

/** The addresses that a style sheet refers to, but for those that hold the data themselves. */
export function extractUrlsFromCSS(code: string): string[] {
  return [...code.matchAll(CSS_URL)]
    .map(([, address]) => CSS_ADDRESS.exec(address)?.[1].trimEnd() ?? '')
    .filter(address => address && !/^data:/i.test(address));
}
