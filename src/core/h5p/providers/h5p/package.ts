import { ignoreMissing } from '@device/classes/file-error';
import { CoreFileProvider } from '@providers/file';
import { CoreH5PLibraryRef, libraryFromString } from '../utils';

/** A library as a package brings it: `library.json`, of which only this matters here, with its description. */
export interface CoreH5PPackageLibraryData extends CoreH5PLibraryRef {
  title: string;
  patchVersion: number;
  runnable: number;
  fullscreen?: number;
  embedTypes?: string[];
  preloadedJs?: { path: string }[];
  preloadedCss?: { path: string }[];
  dropLibraryCss?: { machineName: string }[];
  addTo?: object;
  preloadedDependencies?: CoreH5PLibraryRef[];
  dynamicDependencies?: CoreH5PLibraryRef[];
  editorDependencies?: CoreH5PLibraryRef[];
  semantics?: object[];
  /** Where its files lie. */
  uploadDirectory: string;
}

/** What an unpacked package holds. */
export interface CoreH5PPackageData {
  libraries: CoreH5PPackageLibraryData[];
  /** `h5p.json`. */
  mainJsonData: { title?: string; mainLibrary: string; preloadedDependencies: CoreH5PLibraryRef[] };
  /** `content/content.json`. */
  contentJsonData: object;
}

/** Reads an unpacked package. Fails when something in it would reach out of its folder. */
export async function readPackage(folder: string, file: CoreFileProvider): Promise<CoreH5PPackageData> {
  const readJson = (path: string): Promise<any> =>
    file.readFile(`${folder}/${path}`, CoreFileProvider.FORMATJSON);
  const entries = await file.getDirectoryContents(folder);
  const names = entries.filter(entry => !entry.isFile && !/^(?:[._]|content$)/.test(entry.name));
  const [mainJsonData, contentJsonData, ...libraries] = await Promise.all([
    readJson('h5p.json'),
    readJson('content/content.json'),
    ...names.map(async ({ name }) => ({
      ...(await readJson(`${name}/library.json`)),
      semantics: await readJson(`${name}/semantics.json`).catch(ignoreMissing),
      uploadDirectory: `${folder}/${name}`,
    })),
  ]);
  libraries.forEach(checkLibrary);
  if (typeof contentJsonData !== 'object' || !contentJsonData) {
    throw new Error('The package has no content');
  }

  return { mainJsonData, contentJsonData, libraries };
}

/** Names and versions become the name of a folder that is replaced, and paths are read below it. */
function checkLibrary(library: CoreH5PPackageLibraryData): void {
  const {
    machineName,
    majorVersion,
    minorVersion,
    patchVersion,
    preloadedJs = [],
    preloadedCss = [],
  } = library;
  const isNamed = !!libraryFromString(`${machineName} ${majorVersion}.${minorVersion}`);
  const staysInside = [...preloadedJs, ...preloadedCss].every(
    ({ path }) =>
      !/^\s*[/\\]|^\s*[a-z]+:/i.test(path) && !path.split(/[/\\]/).some(name => name.trim() === '..'),
  );
  if (!isNamed || !/^\d+$/.test(String(patchVersion)) || !staysInside) {
    throw new Error(`The package has a library that can't be installed: ${machineName}`);
  }
}
