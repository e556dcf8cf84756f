import type { CoreWSFile } from '../../ws';

/**
 * Finds the files that an HTML text refers to. The file pool can do this too, but dialogs can't use it: it needs the
 * sites, which show dialogs.
 */
export abstract class CoreFilesInHtml {
  abstract extractDownloadableFilesFromHtml(html: string): string[];
  abstract extractDownloadableFilesFromHtmlAsFakeFileObjects(html: string): CoreWSFile[];
}
