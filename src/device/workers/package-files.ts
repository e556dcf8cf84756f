/**
 * The start of a page, after comments and the document type. A script before the document type would switch the page to
 * quirks mode.
 */
const BEGINNING = /^(?:[^<]*(?:<!--[^]*?-->|<\?[^>]*>))*[^<]*(?:<!doctype[^>]*>)?/i;

/**
 * A script that passes a package's page to `preparePackagePage` of a window above it, before the page's own scripts run.
 * The script removes itself: some packages find their files through the first script of the page.
 */
const INTRODUCTION =
  '<script>{let w=self;try{while(w!==w.parent){w=w.parent;if(w.preparePackagePage){w.preparePackagePage(self);break}}}' +
  'catch{}document.currentScript.remove()}</script>';

/** With this tag, the next page wouldn't be recognized as part of the package. */
const HIDING_REFERRER = /<meta\s[^>]*\bname\s*=\s*["']?referrer\b[^>]*>/i;

const UTF_16_MARKS = /^(?:\xFF\xFE|\xFE\xFF)/;

export async function introducePage(page: Blob): Promise<Blob> {
  // One character for each byte, whatever the encoding of the page.
  const text = new TextDecoder('latin1').decode(await page.arrayBuffer());
  if (UTF_16_MARKS.test(text)) {
    return page;
  }
  const [{ length }] = BEGINNING.exec(text)!;
  const hiding = HIDING_REFERRER.exec(text.slice(length));
  const start = length + (hiding?.index ?? 0);
  const end = start + (hiding?.[0].length ?? 0);

  return new Blob([page.slice(0, length), INTRODUCTION, page.slice(length, start), page.slice(end)], {
    type: page.type,
  });
}

/**
 * Returns the path of a file as it is stored. Packages may write it with other capitals or accent encodings, since many
 * are created on systems that ignore these differences.
 */
export async function findStoredPath(
  path: string[],
  list: (folder: string[]) => Promise<string[]>,
): Promise<string[] | undefined> {
  const stored: string[] = [];
  for (const name of path) {
    const names = await list(stored);
    const folded = foldName(name);
    const found = names.includes(name) ? name : names.findLast(other => foldName(other) === folded);
    if (found === undefined) {
      return undefined;
    }
    stored.push(found);
  }

  return stored;
}

function foldName(name: string): string {
  return name.normalize().toLowerCase();
}
