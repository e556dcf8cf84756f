import type { CoreWSFile } from '../../src/providers/ws';
import type { UploadedFile } from '../forms';
import { FILE_TEXTS } from '../school/texts';
import { SiteFile, getFileType, makeFile } from './content';

/** When the school's own files were made, in Unix seconds. */
export const SCHOOL_TIME = 1767225600;

interface StoredFile extends SiteFile {
  /** Unix seconds. */
  timemodified: number;
}

/**
 * The site's files by path: "/context/component/area/item/name", with "/" for folders before the name. What people have
 * sent is kept; any other name has a file that is made on the spot.
 */
export class FileStore {
  /** Raised to make every file of the school a newer one. */
  revision = 1;
  private readonly files = new Map<string, StoredFile>();

  get(path: string): StoredFile {
    const name = path.slice(path.lastIndexOf('/') + 1);
    const text = FILE_TEXTS[path]?.replace('REVISION', String(this.revision));

    return (
      this.files.get(path) ?? {
        ...(text ? { type: getFileType(name), content: Buffer.from(text) } : makeFile(name, this.revision)),
        timemodified: SCHOOL_TIME + this.revision * 3600,
      }
    );
  }

  /** Keeps a file in a folder and gives its path. A name that is taken gets a number. */
  add(folder: string, { filename, type, content }: UploadedFile): string {
    const [, base, extension] = /^(.*?)(\.[^.]*)?$/.exec(filename.replaceAll('/', '_'))!;
    let path = `${folder}/${base}${extension ?? ''}`;
    for (let i = 1; this.files.has(path); i++) {
      path = `${folder}/${base} (${i})${extension ?? ''}`;
    }
    this.files.set(path, { type, content, timemodified: Math.floor(Date.now() / 1000) });

    return path;
  }

  /** The paths of the kept files below a folder. */
  list(folder: string): string[] {
    return [...this.files.keys()].filter(path => path.startsWith(`${folder}/`));
  }

  /** Puts the files of one folder in the place of those of another, as a form does with its draft area. */
  replace(folder: string, source: string): void {
    const files = this.list(source).map(path => [path.slice(source.length), this.get(path)] as const);
    this.list(folder).forEach(path => this.files.delete(path));
    files.forEach(([name, file]) => this.files.set(folder + name, file));
  }

  /** What functions tell of a file. */
  describe(path: string, root: string): CoreWSFile {
    const { type, content, timemodified } = this.get(path);

    return {
      filename: path.slice(path.lastIndexOf('/') + 1),
      filepath: '/',
      filesize: content.length,
      fileurl: `${root}/webservice/pluginfile.php${path.split('/').map(encodeURIComponent).join('/')}`,
      timemodified,
      mimetype: type,
    };
  }
}

export function draftFolder(userId: number, itemId: number): string {
  return `/${userId}/user/draft/${itemId}`;
}
