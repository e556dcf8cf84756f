import { libraryFromString, slugify, textAddonMatches } from './utils';

it.each([
  ['Çok güzel: Äpfel & Œuvre!', 'cok-guzel-apfel-auvre'],
  ['Straße', 'straese'],
  ['  --  ', 'interactive'],
  ['海', 'interactive'],
  [undefined, 'interactive'],
  ['a'.repeat(200), 'a'.repeat(92)],
])('the title %s becomes %s in an address', (title, slug) => {
  expect(slugify(title)).toBe(slug);
});

it.each([
  ['H5P.Drag-Text-1.8', { machineName: 'H5P.Drag-Text', majorVersion: 1, minorVersion: 8 }],
  ['H5P.Text 1.10', { machineName: 'H5P.Text', majorVersion: 1, minorVersion: 10 }],
  ['H5P.Text 1.1.0', null],
  ['../H5P.Text 1.1', null],
])('%s names the library %j', (text, library) => {
  expect(libraryFromString(text)).toEqual(library);
});

it('a long text is soon searched for what another library adds to, wherever that stands', () => {
  const pattern = '\\$\\$.+\\$\\$|\\\\\\(.+\\\\\\)';
  const text = '\\('.repeat(100_000);
  const start = performance.now();

  expect(textAddonMatches({ list: [{ text }] }, pattern)).toBe(false);
  expect(performance.now() - start).toBeLessThan(2000);
  expect(
    [990, 1990, 2990].map(length => textAddonMatches('x'.repeat(length) + '$$a + b = c$$', pattern)),
  ).toEqual([true, true, true]);
});
