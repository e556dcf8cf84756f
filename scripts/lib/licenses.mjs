import { readFile, readdir } from 'node:fs/promises';

/** The libraries that reach the users with the app, with the text of each one's licence. */
export async function collectLicenses() {
  const names = new Set();
  await addWithDependencies(names, JSON.parse(await readFile('package.json', 'utf8')));

  return Promise.all(
    [...names].sort().map(async name => {
      const { version, license } = await readPackage(name);

      return { name, version, license: license ?? '', text: await licenseText(name) };
    }),
  );
}

async function addWithDependencies(names, { dependencies = {} }) {
  for (const name of Object.keys(dependencies)) {
    const found = !names.has(name) && (await readPackage(name).catch(() => undefined));
    if (found) {
      names.add(name);
      await addWithDependencies(names, found);
    }
  }
}

async function readPackage(name) {
  return JSON.parse(await readFile(`node_modules/${name}/package.json`, 'utf8'));
}

async function licenseText(name) {
  const file = (await readdir(`node_modules/${name}`)).find(item => /^licen[cs]e/i.test(item));

  return file ? readFile(`node_modules/${name}/${file}`, 'utf8') : '';
}
