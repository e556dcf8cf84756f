const KEY = 'orvane-start-sheet';
const ELEMENT_ID = 'mobilecssurl-';
/** In characters. The storage is small, and is also needed for typed text when the window closes. */
const LONGEST_SHEET = 200_000;

interface StartSheet {
  siteId: string;
  code: string;
}

/** Returns the id of the element with the style sheet of a site. */
export function getSheetElementId(siteId: string): string {
  return ELEMENT_ID + siteId;
}

/** Stores the current style sheet, so that the next start has it before files can be read. */
export function keepStartSheet(siteId: string, code: string): void {
  const sheet = JSON.stringify({ siteId, code } satisfies StartSheet);
  try {
    if (!code || sheet.length > LONGEST_SHEET) {
      localStorage.removeItem(KEY);
    } else if (localStorage.getItem(KEY) !== sheet) {
      localStorage.setItem(KEY, sheet);
    }
  } catch {
    // Then the next start is styled a moment later.
  }
}

/** Applies the stored style sheet, if it belongs to this site. */
export function applyStartSheet(siteId: string): void {
  const sheet = readStartSheet();
  if (sheet?.siteId === siteId && !document.getElementById(getSheetElementId(siteId))) {
    const element = document.createElement('style');
    element.id = getSheetElementId(siteId);
    element.textContent = sheet.code;
    document.head.append(element);
  }
}

export function forgetStartSheet(siteId: string): void {
  if (readStartSheet()?.siteId === siteId) {
    keepStartSheet(siteId, '');
  }
}

function readStartSheet(): StartSheet | undefined {
  try {
    return JSON.parse(localStorage.getItem(KEY) ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}
