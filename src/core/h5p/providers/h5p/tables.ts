import type { SQLiteDBColumnSchema } from '@classes/sqlitedb';
import type { CoreSiteSchema } from '@providers/sites';

export const CONTENT_TABLE = 'h5p_content';
export const LIBRARIES_TABLE = 'h5p_libraries';
export const LIBRARY_DEPENDENCIES_TABLE = 'h5p_library_dependencies';
export const CONTENTS_LIBRARIES_TABLE = 'h5p_contents_libraries';
export const CACHED_ASSETS_TABLE = 'h5p_libraries_cachedassets';

/** The type of a dependency between libraries. Only "preloaded" ones are loaded by the page at its start. */
export type CoreH5PDependencyType = 'preloaded' | 'dynamic' | 'editor';

/** The content of an installed package. */
export interface CoreH5PContentRecord {
  id: number;
  /** The parameters of the content, as JSON. */
  jsoncontent: string;
  mainlibraryid: number;
  /** The folder of the package within the site's folder for packages. */
  foldername: string;
  /** The address of the package, without an access key. */
  fileurl: string;
  title: string;
  /** The validated `jsoncontent`; null until it is computed, and again after one of its libraries has changed. */
  filtered: string | null;
  /** Milliseconds. */
  timecreated: number;
  /** Milliseconds. */
  timemodified: number;
}

/** One version of a library. A newer patch version replaces the older one; other versions are installed side by side. */
export interface CoreH5PLibraryRecord {
  id: number;
  machinename: string;
  title: string;
  majorversion: number;
  minorversion: number;
  patchversion: number;
  runnable: number;
  fullscreen: number;
  embedtypes: string;
  /** Paths in the library's folder, separated by commas. The same applies to `preloadedcss`. */
  preloadedjs: string;
  preloadedcss: string;
  /** Names of libraries whose styles must not be loaded together with this one, separated by commas. */
  droplibrarycss: string;
  /** JSON. */
  semantics: string;
  /** JSON or null: the contents to which the library adds itself. */
  addto: string | null;
}

export interface CoreH5PContentLibraryRecord {
  id: number;
  h5pid: number;
  libraryid: number;
  dependencytype: CoreH5PDependencyType;
  dropcss: number;
  /** Lower values load first. */
  weight: number;
}

const ID: SQLiteDBColumnSchema = { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true };

export const H5P_SITE_SCHEMA: CoreSiteSchema = {
  name: 'CoreH5PProvider',
  version: 2,
  canBeCleared: [
    CONTENT_TABLE,
    LIBRARIES_TABLE,
    LIBRARY_DEPENDENCIES_TABLE,
    CONTENTS_LIBRARIES_TABLE,
    CACHED_ASSETS_TABLE,
  ],
  tables: [
    {
      name: CONTENT_TABLE,
      columns: [
        ID,
        { name: 'jsoncontent', type: 'TEXT', notNull: true },
        { name: 'mainlibraryid', type: 'INTEGER', notNull: true },
        { name: 'foldername', type: 'TEXT', notNull: true },
        { name: 'fileurl', type: 'TEXT', notNull: true },
        { name: 'title', type: 'TEXT', notNull: true },
        { name: 'filtered', type: 'TEXT' },
        { name: 'timecreated', type: 'INTEGER', notNull: true },
        { name: 'timemodified', type: 'INTEGER', notNull: true },
      ],
    },
    {
      name: LIBRARIES_TABLE,
      columns: [
        ID,
        { name: 'machinename', type: 'TEXT', notNull: true },
        { name: 'title', type: 'TEXT', notNull: true },
        { name: 'majorversion', type: 'INTEGER', notNull: true },
        { name: 'minorversion', type: 'INTEGER', notNull: true },
        { name: 'patchversion', type: 'INTEGER', notNull: true },
        { name: 'runnable', type: 'INTEGER', notNull: true },
        { name: 'fullscreen', type: 'INTEGER', notNull: true },
        { name: 'embedtypes', type: 'TEXT', notNull: true },
        { name: 'preloadedjs', type: 'TEXT' },
        { name: 'preloadedcss', type: 'TEXT' },
        { name: 'droplibrarycss', type: 'TEXT' },
        { name: 'semantics', type: 'TEXT' },
        { name: 'addto', type: 'TEXT' },
      ],
    },
    {
      name: LIBRARY_DEPENDENCIES_TABLE,
      columns: [
        ID,
        { name: 'libraryid', type: 'INTEGER', notNull: true },
        { name: 'requiredlibraryid', type: 'INTEGER', notNull: true },
        { name: 'dependencytype', type: 'TEXT', notNull: true },
      ],
    },
    {
      name: CONTENTS_LIBRARIES_TABLE,
      columns: [
        ID,
        { name: 'h5pid', type: 'INTEGER', notNull: true },
        { name: 'libraryid', type: 'INTEGER', notNull: true },
        { name: 'dependencytype', type: 'TEXT', notNull: true },
        { name: 'dropcss', type: 'INTEGER', notNull: true },
        { name: 'weight', type: 'INTEGER', notNull: true },
      ],
    },
    {
      name: CACHED_ASSETS_TABLE,
      columns: [
        ID,
        { name: 'libraryid', type: 'INTEGER', notNull: true },
        { name: 'hash', type: 'TEXT', notNull: true },
        { name: 'foldername', type: 'TEXT', notNull: true },
      ],
    },
  ],
};
