import { createHash } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { relative } from 'node:path';
import { findFiles } from './files.mjs';

const ICONS = 'assets/icons/';

/** Lists the built files that the browser keeps, so that the app works without a connection. */
export async function listAppFiles(folder = 'dist/app/browser') {
  const all = (await findFiles(folder, /(?<!\.map|app-files\.json|service-worker\.js|stats\.json)$/)).sort();
  const contents = new Map(
    await Promise.all(
      all.map(async path => [relative(folder, path).replaceAll('\\', '/'), await readFile(path)]),
    ),
  );

  // Of the many icons only those are kept whose names the app knows.
  const words = new Set();
  for (const [name, content] of contents) {
    if (name.endsWith('.js')) {
      for (const [, word] of content.toString().matchAll(/["'`]([a-z][a-z0-9-]+)["'`]/g)) {
        words.add(word);
      }
    }
  }
  const files = [...contents.keys()].filter(
    name => !name.startsWith(ICONS) || words.has(name.slice(ICONS.length).replace('.svg', '')),
  );
  const hash = createHash('md5');
  files.forEach(name => hash.update(name).update(contents.get(name)));

  await writeFile(`${folder}/app-files.json`, JSON.stringify({ version: hash.digest('hex'), files }));
}
