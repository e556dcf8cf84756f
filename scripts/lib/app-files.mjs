import { Buffer } from 'node:buffer';
import { createHash } from 'node:crypto';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { extname, relative } from 'node:path';
import { TYPES } from './app-server.mjs';
import { findFiles } from './files.mjs';

const ICONS = 'assets/icons/';
/** Texts that the browser stores only if their language is chosen. The English ones are always stored. */
const CHOSEN_TEXTS = /^assets\/lang\/(?!en\.json)/;
/** What every start loads, beside what the front page names. */
const START = /^(?:index\.html|features-\w+\.js|workers\/(?!folders).*|assets\/lang\/en\.json)$/;
const OWN = /(?:\.map|app-files\.json|service-worker\.js|stats\.json)$/;
/** The player of interactive contents, which few people need. Its resizer also serves those that the site shows. */
const PLAYER = /^h5p\/(?!js\/h5p-resizer)/;
const PACK = /packed-files-\w+\.txt$/;

/** Lists the built files that the browser keeps, so that the app works without a connection. */
export async function listAppFiles(folder = 'dist/app/browser') {
  const found = await findFiles(folder, /./);
  await Promise.all(found.filter(path => PACK.test(path)).map(path => rm(path)));
  const all = found.filter(path => !OWN.test(path) && !PACK.test(path)).sort();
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
  const needed = files.filter(name => !CHOSEN_TEXTS.test(name));
  // The browser has just loaded what a start needs. The hundreds of others come as one.
  const page = contents.get('index.html').toString();
  const isOfStart = name => START.test(name) || page.includes(`"${name}"`);
  const packed = needed.filter(name => !isOfStart(name));
  const pack = names => packFiles(new Map(names.map(name => [name, contents.get(name)])), folder);
  const hash = createHash('md5');
  files.forEach(name => hash.update(name).update(contents.get(name)));

  await writeFile(
    `${folder}/app-files.json`,
    JSON.stringify({
      version: hash.digest('hex'),
      files: needed.filter(isOfStart),
      packs: [
        await pack(packed.filter(name => !PLAYER.test(name))),
        { ...(await pack(packed.filter(name => PLAYER.test(name)))), isLater: true },
      ],
      chosenTexts: files.filter(name => CHOSEN_TEXTS.test(name)),
    }),
  );
}

/** Writes files one after another into one, and tells where each stands. */
async function packFiles(files, folder) {
  const content = Buffer.concat([...files.values()]);
  const hash = createHash('md5').update(content).digest('hex');
  // Servers compress texts, and most of this is text.
  const name = `packed-files-${hash.slice(0, 8).toUpperCase()}.txt`;
  await writeFile(`${folder}/${name}`, content);
  let end = 0;
  const places = Array.from(files, ([file, { length }]) => [
    file,
    [TYPES[extname(file)] ?? '', end, (end += length)],
  ]);

  return { name, places: Object.fromEntries(places) };
}
