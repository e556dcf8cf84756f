import { readFile, readdir } from 'node:fs/promises';

const PLAYER = 'node_modules/h5p-standalone/dist';

/** Code from others that libraries contain, with other licences than their own. */
const BROUGHT_ALONG = [
  {
    name: 'H5P core',
    version: '1.28',
    license: 'GPL-3.0',
    notice: `This licence covers the files h5p/js/frame.bundle.js, h5p/styles/h5p.css, h5p/images and h5p/fonts/h5p-* of the app.
They are separate from the app's own code. Their source is at https://github.com/h5p/h5p-php-library (commit 1b96ce37),
and https://github.com/tunapanda/h5p-standalone (tag v3.8.2) puts them together.`,
    file: 'scripts/licenses/GPL-3.0.txt',
  },
  {
    name: 'Inter',
    version: '18',
    license: 'OFL-1.1',
    notice: 'This licence covers the files h5p/fonts/inter of the app.',
    file: `${PLAYER}/fonts/inter/LICENSE.txt`,
  },
  {
    name: 'jQuery',
    version: '3.5.1',
    license: 'MIT',
    notice: 'Copyright JS Foundation and other contributors, https://js.foundation/',
    file: 'scripts/licenses/MIT.txt',
  },
  {
    name: 'Open Sans',
    version: '40',
    license: 'OFL-1.1',
    notice: 'This licence covers the files h5p/fonts/open-sans of the app.',
    file: `${PLAYER}/fonts/open-sans/OFL.txt`,
  },
];

/** The libraries that are part of the app, with the text of each licence. */
export async function collectLicenses() {
  const names = new Set();
  await addWithDependencies(names, JSON.parse(await readFile('package.json', 'utf8')));

  return Promise.all([
    ...[...names].sort().map(async name => {
      const { version, license } = await readPackage(name);

      return { name, version, license: license ?? '', text: await licenseText(name) };
    }),
    ...BROUGHT_ALONG.map(async ({ notice, file, ...rest }) => ({
      ...rest,
      text: `${notice}\n\n${await readFile(file, 'utf8')}`,
    })),
  ]);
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
