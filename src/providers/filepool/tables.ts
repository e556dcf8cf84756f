import type { CoreAppSchema } from '../app';
import type { CoreSiteSchema } from '../sites';

export const FILES_TABLE = 'filepool_files';
export const LINKS_TABLE = 'filepool_files_links';
export const PACKAGES_TABLE = 'filepool_packages';
export const QUEUE_TABLE = 'filepool_files_queue';

/** A local copy of a file of the site. */
export interface CoreFilepoolFileRecord {
  fileId: string;
  /** The address without any credentials. */
  url: string;
  /** Unix seconds; 0 if the site returns none. */
  timemodified: number;
  /** 0 if there is none. */
  revision: number;
  /** Whether it has to be fetched again. */
  stale: number;
  /** Whether the file is in an external repository. */
  isexternalfile: number;
  repositorytype: string | null;
  /** The path in the storage, if it isn't the usual one. */
  path: string | null;
  extension: string | null;
  /** Bytes. */
  size: number;
}

/** The use of a file by one instance of a component. */
export interface CoreFilepoolLinkRecord {
  fileId: string;
  component: string;
  componentId: string;
}

/** The download status of everything that belongs to an instance. */
export interface CoreFilepoolPackageRecord {
  id: string;
  component: string;
  componentId: string;
  status: string;
  previous: string | null;
  /** Milliseconds. */
  updated: number;
  /** Unix seconds. */
  downloadTime: number | null;
  /** Unix seconds. */
  previousDownloadTime: number | null;
  extra: string | null;
}

/** A file in the download queue. */
export interface CoreFilepoolQueueRecord {
  siteId: string;
  fileId: string;
  /** Milliseconds. The oldest entry is downloaded first. */
  added: number;
  /** The address without any credentials. */
  url: string;
  timemodified: number;
  revision: number;
  isexternalfile: number;
  repositorytype: string | null;
  path: string | null;
  /** The instances that use the file, as JSON. */
  links: string;
}

export const FILEPOOL_SITE_SCHEMA: CoreSiteSchema = {
  name: 'CoreFilepoolProvider',
  version: 2,
  tables: [
    {
      name: FILES_TABLE,
      columns: [
        { name: 'fileId', type: 'TEXT', primaryKey: true },
        { name: 'url', type: 'TEXT', notNull: true },
        { name: 'timemodified', type: 'INTEGER' },
        { name: 'revision', type: 'INTEGER' },
        { name: 'stale', type: 'INTEGER' },
        { name: 'isexternalfile', type: 'INTEGER' },
        { name: 'repositorytype', type: 'TEXT' },
        { name: 'path', type: 'TEXT' },
        { name: 'extension', type: 'TEXT' },
        { name: 'size', type: 'INTEGER' },
      ],
    },
    {
      name: LINKS_TABLE,
      // Text, so that 5 and "5" are the same id.
      columns: [
        { name: 'fileId', type: 'TEXT' },
        { name: 'component', type: 'TEXT' },
        { name: 'componentId', type: 'TEXT' },
      ],
      primaryKeys: ['fileId', 'component', 'componentId'],
    },
    {
      name: PACKAGES_TABLE,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'component', type: 'TEXT' },
        { name: 'componentId', type: 'TEXT' },
        { name: 'status', type: 'TEXT' },
        { name: 'previous', type: 'TEXT' },
        { name: 'updated', type: 'INTEGER' },
        { name: 'downloadTime', type: 'INTEGER' },
        { name: 'previousDownloadTime', type: 'INTEGER' },
        { name: 'extra', type: 'TEXT' },
      ],
    },
  ],
  async migrate(db) {
    // The storage page of a course reads the files of each activity.
    await db.execute(
      `CREATE INDEX IF NOT EXISTS filepool_links_component ON ${LINKS_TABLE} (component, componentId)`,
    );
  },
};

/** All sites share the queue, so that the oldest entry is found with one query. */
export const FILEPOOL_APP_SCHEMA: CoreAppSchema = {
  name: 'CoreFilepoolProvider',
  version: 1,
  tables: [
    {
      name: QUEUE_TABLE,
      columns: [
        { name: 'siteId', type: 'TEXT' },
        { name: 'fileId', type: 'TEXT' },
        { name: 'added', type: 'INTEGER' },
        { name: 'url', type: 'TEXT' },
        { name: 'timemodified', type: 'INTEGER' },
        { name: 'revision', type: 'INTEGER' },
        { name: 'isexternalfile', type: 'INTEGER' },
        { name: 'repositorytype', type: 'TEXT' },
        { name: 'path', type: 'TEXT' },
        { name: 'links', type: 'TEXT' },
      ],
      primaryKeys: ['siteId', 'fileId'],
    },
  ],
};
