/** Where a page may begin: behind comments and the document type. In front of these, a script would change how it looks. */
const BEGINNING = /^(?:[^<]*(?:<!--[^]*?-->|<\?[^>]*>))*[^<]*(?:<!doctype[^>]*>)?/i;

/**
 * Has a page of a package tell the app of itself before its first script runs, where a window above it has a
 * `preparePackagePage`. The script leaves no trace: some packages find their files by the first script of the page.
 */
const INTRODUCTION =
  '<script>{let w=self;try{while(w!==w.parent){w=w.parent;if(w.preparePackagePage){w.preparePackagePage(self);break}}}' +
  'catch{}document.currentScript.remove()}</script>';

/** With this, the next page wouldn't be known as one of the package. */
const HIDING_REFERRER = /<meta\s[^>]*\bname\s*=\s*["']?referrer\b[^>]*>/i;

const UTF_16_MARKS = /^(?:\xFF\xFE|\xFE\xFF)/;

export async function introducePage(page: Blob): Promise<Blob> {
  // One character for each byte, whatever the page is written in.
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
 * Gives the names on the way to a file as they are stored, where a package doesn't write them alike: many are made on systems
 * to which letter case, or the way an accent is written, makes no difference.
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
