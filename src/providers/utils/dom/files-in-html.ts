import type { CoreWSFile } from '../../ws';

/**
 * Finds the files that a text names. The file pool does so, but dialogs must not need it: it needs the sites, and they
 * show dialogs.
 */
export abstract class CoreFilesInHtml {
  abstract extractDownloadableFilesFromHtml(html: string): string[];
  abstract extractDownloadableFilesFromHtmlAsFakeFileObjects(html: string): CoreWSFile[];
}
