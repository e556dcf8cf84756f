import { ignoreMissing } from '@device/classes/file-error';
import { CoreFileProvider } from '@providers/file';
import { CoreH5PLibraryRef, libraryFromString } from '../utils';

/** A library in a package: the used part of `library.json`, and its description. */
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
  /** The folder with its files. */
  uploadDirectory: string;
}

/** The contents of an unpacked package. */
export interface CoreH5PPackageData {
  libraries: CoreH5PPackageLibraryData[];
  /** `h5p.json`. */
  mainJsonData: { title?: string; mainLibrary: string; preloadedDependencies: CoreH5PLibraryRef[] };
  /** `content/content.json`. */
  contentJsonData: object;
}

/** Reads an unpacked package. Rejects if one of its paths leads out of its folder. */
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

/** The name and version become the name of a folder that is replaced, and the paths are read below it. */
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
