const KEY = 'orvane-start-sheet';
const ELEMENT_ID = 'mobilecssurl-';
/** In characters. The storage is small, and what people typed may need it when the window closes. */
const LONGEST_SHEET = 200_000;

interface StartSheet {
  siteId: string;
  code: string;
}

/** The id of the element that holds the sheet of a site. */
export function getSheetElementId(siteId: string): string {
  return ELEMENT_ID + siteId;
}

/** Keeps the sheet of the site that is open where a start finds it before files can be read. */
export function keepStartSheet(siteId: string, code: string): void {
  const sheet = JSON.stringify({ siteId, code } satisfies StartSheet);
  try {
    if (!code || sheet.length > LONGEST_SHEET) {
      localStorage.removeItem(KEY);
    } else if (localStorage.getItem(KEY) !== sheet) {
      localStorage.setItem(KEY, sheet);
    }
  } catch {
    // The next start gets its dress a moment late.
  }
}

/** Dresses the app as it was dressed last, if that was for this site. */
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
