import { Injectable } from '@angular/core';
import { CoreH5PAsset, CoreH5PLibraryRef, getDependenciesHash } from '../utils';
import { CoreH5PStorage } from './storage';
import { CACHED_ASSETS_TABLE, CONTENTS_LIBRARIES_TABLE, LIBRARIES_TABLE } from './tables';

/** The files that a content's page loads in addition to the player. */
export interface CoreH5PAssetFiles {
  scripts: CoreH5PAsset[];
  styles: CoreH5PAsset[];
}

/** A library whose files are loaded by a content's page. */
export interface CoreH5PUsedLibrary extends CoreH5PLibraryRef {
  libraryId: number;
  patchVersion: number;
  /** Paths in its folder, separated by commas. */
  preloadedJs: string;
  preloadedCss: string;
  /** Whether another library excludes its styles. */
  dropCss: number;
}

const CACHED_ASSETS_FOLDER = 'cachedassets';

/** The parent folder of the libraries' folder, relative to the joined files. */
const WAY_TO_LIBRARIES = '../../../..';

/**
 * Joins the scripts and the styles of all libraries of a content, so that its page loads two files instead of hundreds.
 * The file names depend on the versions of the libraries.
 */
@Injectable()
export abstract class CoreH5PAssets extends CoreH5PStorage {
  protected async getContentDependencyFiles(
    id: number,
    folderName: string,
    siteId: string,
  ): Promise<CoreH5PAssetFiles> {
    const libraries = await this.loadContentDependencies(id, siteId);
    const key = getDependenciesHash(libraries);
    const cached = await this.getCachedAssets(key, folderName, siteId);
    if (cached.scripts.length || cached.styles.length) {
      return cached;
    }
    const used = Object.values(libraries);
    await this.writeJoined(
      `${key}.js`,
      folderName,
      siteId,
      used,
      ({ preloadedJs }) => preloadedJs,
      joinScripts,
    );
    await this.writeJoined(
      `${key}.css`,
      folderName,
      siteId,
      used.filter(({ dropCss }) => !dropCss),
      ({ preloadedCss }) => preloadedCss,
      joinStyles,
    );
    const db = await this.sites.getSiteDb(siteId);
    await db.executeBatch(
      used.map(({ libraryId }) =>
        db.getSqlInsertQuery(CACHED_ASSETS_TABLE, {
          libraryid: libraryId,
          hash: key,
          foldername: folderName,
        }),
      ),
    );

    return this.getCachedAssets(key, folderName, siteId);
  }

  /** Deletes the joined files that contain an old version of a library. */
  protected async deleteCachedAssets(libraryId: number, siteId: string): Promise<void> {
    const db = await this.sites.getSiteDb(siteId);
    const joined = await db.getRecords<{ hash: string; foldername: string }>(CACHED_ASSETS_TABLE, {
      libraryid: libraryId,
    });
    for (const { hash, foldername } of joined) {
      const path = this.getCachedAssetPath(hash, foldername, siteId);
      // There may be no style sheet, and the folder may have been replaced.
      await Promise.allSettled([this.file.removeFile(`${path}.js`), this.file.removeFile(`${path}.css`)]);
      await db.deleteRecords(CACHED_ASSETS_TABLE, { hash, foldername });
    }
  }

  /** By name, in loading order. */
  private async loadContentDependencies(
    id: number,
    siteId: string,
  ): Promise<Record<string, CoreH5PUsedLibrary>> {
    const db = await this.sites.getSiteDb(siteId);
    const libraries = await db.getRecordsSql<CoreH5PUsedLibrary>(
      `SELECT libraries.id AS libraryId, machinename AS machineName, majorversion AS majorVersion,
          minorversion AS minorVersion, patchversion AS patchVersion, preloadedjs AS preloadedJs,
          preloadedcss AS preloadedCss, dropcss AS dropCss
        FROM ${CONTENTS_LIBRARIES_TABLE} JOIN ${LIBRARIES_TABLE} libraries ON libraryid = libraries.id
        WHERE h5pid = ? AND dependencytype = 'preloaded' ORDER BY weight`,
      [id],
    );

    return Object.fromEntries(libraries.map(library => [library.machineName, library]));
  }

  /** An empty file counts as missing. */
  private async getCachedAssets(key: string, folderName: string, siteId: string): Promise<CoreH5PAssetFiles> {
    const find = async (extension: string): Promise<CoreH5PAsset[]> => {
      const path = `${this.getCachedAssetPath(key, folderName, siteId)}.${extension}`;
      const size = await this.file.getFileSize(path).catch(() => 0);

      return size ? [{ path: `${CACHED_ASSETS_FOLDER}/${key}.${extension}`, version: '' }] : [];
    };

    return { scripts: await find('js'), styles: await find('css') };
  }

  private async writeJoined(
    name: string,
    folderName: string,
    siteId: string,
    libraries: CoreH5PUsedLibrary[],
    getPaths: (library: CoreH5PUsedLibrary) => string,
    join: (text: string, path: string) => string,
  ): Promise<void> {
    let joined = '';
    for (const library of libraries) {
      const folder = `libraries/${this.libraryToString(library, true)}`;
      for (const path of getPaths(library).split(',').filter(Boolean)) {
        const text = await this.file.readFile(
          `${this.getExternalH5PFolderPath(siteId)}/${folder}/${path.trim()}`,
        );
        joined += join(text, `${folder}/${path.trim()}`);
      }
    }
    if (joined) {
      await this.file.writeFile(this.getCachedAssetPath(name, folderName, siteId), joined);
    }
  }

  private getCachedAssetPath(name: string, folderName: string, siteId: string): string {
    return `${this.getContentFolderPath(folderName, siteId)}/${CACHED_ASSETS_FOLDER}/${name}`;
  }
}

function joinScripts(text: string): string {
  // A script may end with a comment.
  return `${text}\n;\n`;
}

/** Adapts the paths of pictures and fonts in a style sheet to its new folder. */
function joinStyles(text: string, path: string): string {
  const moved = text.replace(/url\((["']?)([^"')]+)\1\)/gi, (reference, _quote, url) => {
    if (/^\s*(?:[a-z][a-z\d+.-]*:|\/|#)/i.test(url)) {
      return reference;
    }
    const target = new URL(url, `https://library/${path}`);

    return `url("${WAY_TO_LIBRARIES}${target.pathname}${target.search}${target.hash}")`;
  });

  return `${moved}\n`;
}
