import { convertToElement, parseInert } from '../text/html';

// The pattern has to match control characters: they are forbidden in attribute names.
// eslint-disable-next-line no-control-regex
const INVALID_ATTRIBUTE_NAME = /^$|[\u0000-\u001f\u007f-\u009f "'>/=]/;

// If the bracket is never closed, the address goes on to the end, as in browsers.
const CSS_URL = /url\(([^)]*)(?:\)|$)/gi;
const CSS_ADDRESS = /^\s*['"]?([^'"]*?)['"]?\s*$/;

/** Removes attributes with invalid names, which broken markup can contain. */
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

/** The addresses of the files that a style sheet refers to. */
export function extractUrlsFromCSS(code: string): string[] {
  return [...code.matchAll(CSS_URL)].map(([, part]) => readCSSAddress(part)).filter(isOutsideCSS);
}

/** Makes the addresses in a style sheet absolute, so that it also works elsewhere than at its own address. */
export function completeUrlsInCSS(code: string, sheetUrl: string): string {
  return code.replace(CSS_URL, (whole: string, part: string) => {
    const address = readCSSAddress(part);

    return isOutsideCSS(address) && URL.canParse(address, sheetUrl)
      ? `url("${new URL(address, sheetUrl).href}")`
      : whole;
  });
}

function readCSSAddress(part: string): string {
  return CSS_ADDRESS.exec(part)?.[1].trimEnd() ?? '';
}

/** Whether an address leads to another file. Data addresses and references to a part of the page don't. */
function isOutsideCSS(address: string): boolean {
  return !!address && !/^(data:|#)/i.test(address);
}
