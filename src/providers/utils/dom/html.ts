import { convertToElement, parseInert } from '../text/html';

// Control characters are forbidden in names of attributes.
// eslint-disable-next-line no-control-regex
const INVALID_ATTRIBUTE_NAME = /^$|[\u0000-\u001f\u007f-\u009f "'>/=]/;

// One that never ends goes on to the end, as browsers read it.
const CSS_URL = /url\(([^)]*)(?:\)|$)/gi;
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

/** The addresses of the files that a style sheet refers to. */
export function extractUrlsFromCSS(code: string): string[] {
  return [...code.matchAll(CSS_URL)].map(([, part]) => readCSSAddress(part)).filter(isOutsideCSS);
}

/** Completes the addresses of a style sheet that is to work elsewhere than at its own address. */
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

/** Whether an address leads to another file, and neither holds the data itself nor names a part of the page. */
function isOutsideCSS(address: string): boolean {
  return !!address && !/^(data:|#)/i.test(address);
}
