import { CoreConstants } from '@constants';
import { getErrorMessageFromError } from '../text/errors';
import { escapeHTML } from '../text/escape';
import { decodeHTML } from '../text/html';
import { replaceNewLines } from '../text/plain';
import { maskSecrets } from '../text/secrets';

/** The errors of databases and file systems for a full disk. */
const DISK_FULL = /^(QuotaExceededError|QUOTA_EXCEEDED_ERR|SQLITE_FULL)\b/;

export function isDiskFull(error: any): boolean {
  return DISK_FULL.test(error?.name) || DISK_FULL.test(getOwnErrorText(error) ?? '');
}

/** The message of an error, if it has one. */
export function getOwnErrorText(error: any): string | undefined {
  const text = error && typeof error === 'object' ? getErrorMessageFromError(error) : error;

  return typeof text === 'string' ? text : undefined;
}

/**
 * The message to show for an error, as HTML that must still be cleaned; null if nothing is to be shown. On request, it
 * includes the site's debug information.
 */
export function getErrorMessage(
  error: any,
  translate: (text: string) => string,
  withDebug: boolean,
): string | null {
  const ownText = getOwnErrorText(error);
  const text = ownText ?? writeRecord(error);
  if (error === undefined || error === null || error.coreCanceled || text === CoreConstants.DONT_SHOW_ERROR) {
    return null;
  }

  // Secrets may be written with character references, so they are also searched in the decoded text. The message itself
  // isn't decoded: escaped text must not become markup.
  const html = translate(text);
  const [message, , debuginfo, backtrace] = maskSecrets(
    html,
    decodeHTML(html),
    ...[error.debuginfo, error.backtrace].map(part =>
      withDebug && ownText !== undefined && part ? decodeHTML(String(part)) : '',
    ),
  );

  return [message, escapeHTML(debuginfo), replaceNewLines(escapeHTML(backtrace), '<br>')]
    .filter((part, index) => part || !index)
    .join('<br><br>');
}

/** The error as JSON, or as a string if it can't be written as JSON. */
export function writeRecord(error: unknown): string {
  try {
    return JSON.stringify(error);
  } catch {
    return String(error);
  }
}
