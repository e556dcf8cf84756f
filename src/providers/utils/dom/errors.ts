import { CoreConstants } from '@constants';
import { getErrorMessageFromError } from '../text/errors';
import { escapeHTML } from '../text/escape';
import { decodeHTML } from '../text/html';
import { replaceNewLines } from '../text/plain';
import { maskSecrets } from '../text/secrets';

/** How databases and files call a disk that takes no more. */
const DISK_FULL = /^(QuotaExceededError|QUOTA_EXCEEDED_ERR|SQLITE_FULL)\b/;

export function isDiskFull(error: any): boolean {
  return DISK_FULL.test(error?.name) || DISK_FULL.test(getOwnErrorText(error) ?? '');
}

/** The text of a failure, when it has one of its own. */
export function getOwnErrorText(error: any): string | undefined {
  const text = error && typeof error === 'object' ? getErrorMessageFromError(error) : error;

  return typeof text === 'string' ? text : undefined;
}

/**
 * The message to show for a failure, as HTML that still has to be cleaned; null when nothing is to be shown. The debug
 * information of a site is part of it on request.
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

  // References hide secrets, so they are looked for in the decoded text too. The text itself isn't decoded: what is
  // escaped in it is no markup.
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

/** The JSON text of a failure, or what else can be said of one that has none. */
export function writeRecord(error: unknown): string {
  try {
    return JSON.stringify(error);
  } catch {
    return String(error);
  }
}
