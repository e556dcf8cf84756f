import { createHash } from 'node:crypto';
import { copyFile, readFile, writeFile } from 'node:fs/promises';

/** The pages that a start may show. */
const FIRST_PAGES = [
  'src/core/login/pages/init/init.ts',
  'src/core/login/pages/credentials/credentials.ts',
  'src/core/mainmenu/pages/menu/menu.ts',
  'src/core/mainmenu/pages/more/more.ts',
];
const DATABASE_WORKER = 'workers/sqlite.js';

/** The scripts and styles that the front page of a built app names, with all that they import. */
export async function findStartFiles(folder) {
  const page = await readFile(`${folder}/browser/index.html`, 'utf8');
  const named = page.matchAll(/<script src="([^"]+)"|<link rel="stylesheet" href="([^"]+)"/g);

  return withImports(
    [...named].map(([, script, styles]) => script ?? styles),
    await readOutputs(folder),
  );
}

/** Changes the front page of a built app so that a browser waits for the server as seldom as possible. */
export async function hastenStart(folder) {
  const path = `${folder}/browser/index.html`;
  const page = await readFile(path, 'utf8');
  const worker = await copyUnderLastingName(`${folder}/browser`, DATABASE_WORKER);
  // A browser finds the scripts one after another, and asks for them at once when it is told of all.
  const links = [...(await findFirstScripts(folder))]
    .filter(file => !page.includes(`"${file}"`))
    .map(file => `<link rel="modulepreload" href="${file}">`);

  await writeFile(path, page.replace(DATABASE_WORKER, worker).replace('</body>', `${links.join('')}</body>`));
}

async function findFirstScripts(folder) {
  const outputs = await readOutputs(folder);
  const pages = Object.keys(outputs).filter(file => FIRST_PAGES.includes(outputs[file].entryPoint));

  return withImports([...(await findStartFiles(folder)), ...pages], outputs);
}

/** Browsers keep a file whose name tells its content, and ask for any other at every start. */
async function copyUnderLastingName(folder, file) {
  const hash = createHash('md5').update(await readFile(`${folder}/${file}`));
  const name = file.replace('.js', `-${hash.digest('hex').slice(0, 8).toUpperCase()}.js`);
  await copyFile(`${folder}/${file}`, `${folder}/${name}`);

  return name;
}

async function readOutputs(folder) {
  return JSON.parse(await readFile(`${folder}/stats.json`, 'utf8')).outputs;
}

function withImports(names, outputs) {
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
