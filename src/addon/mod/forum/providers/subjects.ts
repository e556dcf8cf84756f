import { escapeForRegex } from '@providers/utils/text/escape';
import { toFieldText } from '@providers/utils/text/fields';

/**
 * Returns the subject for a reply as plain text. A reply to a reply has the same subject.
 *
 * @param subject The subject of the post to reply to.
 * @param prefix The prefix of replies in the user's language, such as "Re:".
 */
export function getReplySubject(subject: string, prefix: string): string {
  const text = toFieldText(subject).trim();

  return withoutPrefix(text, prefix) === text ? `${prefix} ${text}` : text;
}

/** Returns whether the subject of a reply only repeats that of the post it answers. */
export function isReplySubject(subject: string, parentSubject: string, prefix: string): boolean {
  return withoutPrefix(subject, prefix) === withoutPrefix(parentSubject, prefix);
}

/** Replies may have the prefix of another language or of a mail program. */
function withoutPrefix(subject: string, prefix: string): string {
  const prefixes = new RegExp(`^\\s*((re:|ynt:|${escapeForRegex(prefix)})\\s*)+`, 'i');

  return subject.replace(prefixes, '').trim();
}
