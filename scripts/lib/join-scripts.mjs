import { Buffer } from 'node:buffer';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { rolldown } from 'rolldown';
import { FIRST_SCREENS, findHome, findScripts, withImports } from './start-files.mjs';

/** Loaded right after the first screen. */
const LATER_FEATURES = 'src/app/later-features.ts';
/** Modules that at least this many pages need are loaded together with the first of these pages. */
const MANY_PAGES = 5;

/**
 * Joins the scripts of a built app. It has hundreds, most of them small, and a browser needs longer to request them than
 * to read them. Afterwards there is one script for the start, one more for each first screen, one for Home, one for the
 * features that load after it, and one for what many pages share. The others stay as they are.
 */
export async function joinScripts(folder) {
  const scripts = `${folder}/browser`;
  const page = await readFile(`${scripts}/index.html`, 'utf8');
  const stats = JSON.parse(await readFile(`${folder}/stats.json`, 'utf8'));
  const [main] = /\bmain-\w+\.js/.exec(page);

  const bundle = await rolldown({ input: `${scripts}/${main}` });
  const { output } = await bundle.generate({
    // Names that several scripts shared now have numbers at the end: minifying makes them short again.
    minify: true,
    codeSplitting: { groups: groupScripts(main, stats.outputs) },
    entryFileNames: 'main-[hash].js',
    chunkFileNames: ({ name }) => `${name.replace(/-\w+$/, '')}-[hash].js`,
    hashCharacters: 'base36',
  });
  await bundle.close();

  const names = new Map(output.map(({ fileName }) => [fileName, toLastingName(fileName)]));
  const rename = text => text.replace(/[\w-]+-\w{8}\.js\b/g, name => names.get(name) ?? name);
  const before = output.flatMap(({ moduleIds }) => moduleIds.map(id => basename(id)));
  const outputs = Object.fromEntries(
    output.map(script => [rename(script.fileName), describe(script, stats.outputs, rename)]),
  );
  for (const name of [main, ...before]) {
    delete stats.outputs[name];
    await rm(`${scripts}/${name}`, { force: true });
  }
  await Promise.all(
    output.map(({ fileName, code }) => writeFile(`${scripts}/${rename(fileName)}`, rename(code))),
  );
  await writeFile(
    `${folder}/stats.json`,
    JSON.stringify({ ...stats, outputs: { ...stats.outputs, ...outputs } }),
  );
  const newMain = rename(output.find(({ isEntry }) => isEntry).fileName);
  await writeFile(
    `${scripts}/index.html`,
    page.replace(main, newMain).replace(/<link rel="modulepreload"[^>]*>/g, ''),
  );
}

/** A group may only depend on itself and on the groups before it. */
function groupScripts(main, outputs) {
  const collect = sources => withImports([main, ...findScripts(sources, outputs)], outputs);
  const screens = Object.entries(FIRST_SCREENS).map(([name, pages]) => [name, collect(pages)]);
  const home = findHome(outputs);
  const features = collect([LATER_FEATURES]);
  const uses = new Map();
  for (const entry of Object.keys(outputs).filter(name => outputs[name].entryPoint)) {
    withImports([entry], outputs).forEach(name => uses.set(name, (uses.get(name) ?? 0) + 1));
  }
  const groups = [
    ['start', name => screens.every(([, files]) => files.has(name))],
    ...screens.map(([screen, files]) => [screen, name => files.has(name)]),
    ['home', name => home.has(name)],
    ['features', name => features.has(name)],
    ['shared', name => uses.get(name) >= MANY_PAGES],
  ];

  return groups.map(([name, isIn], index) => ({
    name,
    test: id => isIn(basename(id)),
    priority: groups.length - index,
  }));
}

/** The app recognises files whose contents never change by the capitals at the end of their names. */
function toLastingName(name) {
  return name.replace(/\w{8}\.js$/, hash => hash.slice(0, 8).toUpperCase() + '.js');
}

/** Describes a script in the format of the build's stats. */
function describe({ code, moduleIds, imports, dynamicImports }, before, rename) {
  const link = kind => path => ({ path: rename(path), kind });

  return {
    bytes: Buffer.byteLength(code),
    inputs: Object.assign({}, ...moduleIds.map(id => before[basename(id)]?.inputs)),
    imports: [...imports.map(link('import-statement')), ...dynamicImports.map(link('dynamic-import'))],
  };
}
