import { createHash } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { extname, relative } from 'node:path';
import { TYPES } from './app-server.mjs';
import { findFiles } from './files.mjs';

const ICONS = 'assets/icons/';
/** Texts that the browser keeps only for whoever has chosen their language. Every language needs the English ones. */
const CHOSEN_TEXTS = /^assets\/lang\/(?!en\.json)/;
/** Texts of up to this many bytes come together: asking for each takes longer than getting it. */
const SMALL = 10_000;
const TEXTS = ['.css', '.js', '.json', '.svg'];

/** Lists the built files that the browser keeps, so that the app works without a connection. */
export async function listAppFiles(folder = 'dist/app/browser') {
  const all = (
    await findFiles(folder, /(?<!\.map|app-files\.json|small-files\.json|service-worker\.js|stats\.json)$/)
  ).sort();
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
  const smallFiles = files
    .filter(name => TEXTS.includes(extname(name)) && contents.get(name).length <= SMALL)
    .map(name => [name, [TYPES[extname(name)], contents.get(name).toString()]]);
  const hash = createHash('md5');
  files.forEach(name => hash.update(name).update(contents.get(name)));

  await writeFile(`${folder}/small-files.json`, JSON.stringify(Object.fromEntries(smallFiles)));
  await writeFile(
    `${folder}/app-files.json`,
    JSON.stringify({
      version: hash.digest('hex'),
      files: files.filter(name => !CHOSEN_TEXTS.test(name)),
      chosenTexts: files.filter(name => CHOSEN_TEXTS.test(name)),
    }),
  );
}
