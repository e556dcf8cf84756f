import { createHash } from 'node:crypto';
import { copyFile, readFile, writeFile } from 'node:fs/promises';

const FIRST_PAGE = 'src/core/login/pages/init/init.ts';
/** The pages of the first screens: without a session, and with one. */
export const FIRST_SCREENS = {
  login: [FIRST_PAGE, 'src/core/login/pages/credentials/credentials.ts'],
  menu: [FIRST_PAGE, 'src/core/mainmenu/pages/menu/menu.ts', 'src/core/mainmenu/pages/more/more.ts'],
};
/** The page that follows the menu at once, with all blocks that sites can put on it. */
const HOME = /^src\/(?:core\/courses\/pages\/dashboard|addon\/block)\//;
const DATABASE_WORKER = 'workers/sqlite.js';

/** Returns the scripts and styles that each first screen needs. */
export async function findStartFiles(folder) {
  const page = await readFile(`${folder}/browser/index.html`, 'utf8');
  const { outputs } = JSON.parse(await readFile(`${folder}/stats.json`, 'utf8'));
  const named = [...page.matchAll(/<script src="([^"]+)"|<link rel="stylesheet" href="([^"]+)"/g)];

  return Object.values(FIRST_SCREENS).map(pages =>
    withImports(
      [...named.map(([, script, styles]) => script ?? styles), ...findScripts(pages, outputs)],
      outputs,
    ),
  );
}

/** Changes the front page of a built app so that a browser has to wait for the server less often. */
export async function hastenStart(folder) {
  const path = `${folder}/browser/index.html`;
  const page = await readFile(path, 'utf8');
  const worker = await copyUnderLastingName(`${folder}/browser`, DATABASE_WORKER);
  // Without a list, a browser would find and request the scripts one after another.
  const { outputs } = JSON.parse(await readFile(`${folder}/stats.json`, 'utf8'));
  const screens = await findStartFiles(folder);
  const files = new Set([...screens.flatMap(screen => [...screen]), ...findHome(outputs)]);
  const links = [...files]
    .filter(file => !page.includes(`"${file}"`))
    .map(file => `<link rel="modulepreload" href="${file}">`);

  await writeFile(path, page.replace(DATABASE_WORKER, worker).replace('</body>', `${links.join('')}</body>`));
}

/** Browsers keep a file with a hash in its name, and request any other at every start. */
async function copyUnderLastingName(folder, file) {
  const hash = createHash('md5').update(await readFile(`${folder}/${file}`));
  const name = file.replace('.js', `-${hash.digest('hex').slice(0, 8).toUpperCase()}.js`);
  await copyFile(`${folder}/${file}`, `${folder}/${name}`);

  return name;
}

/** The scripts that contain one of the sources. */
export function findScripts(sources, outputs) {
  return Object.keys(outputs).filter(file => sources.some(source => source in outputs[file].inputs));
}

/** The scripts that Home needs, beside those of the first screens. */
export function findHome(outputs) {
  const names = Object.keys(outputs).filter(file =>
    Object.keys(outputs[file].inputs).some(source => HOME.test(source)),
  );

  return withImports(
    names.filter(file => file.endsWith('.js')),
    outputs,
  );
}

/** Adds the files that these ones import. */
export function withImports(names, outputs) {
  const files = new Set(names);
  for (const file of files) {
    for (const { path, kind } of outputs[file]?.imports ?? []) {
      if (kind === 'import-statement') {
        files.add(path);
      }
    }
  }

  return files;
}
