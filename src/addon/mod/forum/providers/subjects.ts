import { escapeForRegex } from '@providers/utils/text/escape';
import { toFieldText } from '@providers/utils/text/fields';

/**
 * The subject of an answer, as plain text. That of an answer to an answer is the same.
 *
 * @param subject What is answered.
 * @param prefix What answers begin with in the user's language.
 */
export function getReplySubject(subject: string, prefix: string): string {
  const text = toFieldText(subject).trim();

  return withoutPrefix(text, prefix) === text ? `${prefix} ${text}` : text;
}

/** Whether the subject of an answer says no more than that of the post before it. */
export function isReplySubject(subject: string, parentSubject: string, prefix: string): boolean {
  return withoutPrefix(subject, prefix) === withoutPrefix(parentSubject, prefix);
}

/** Answers come from people with other languages too, and by mail. */
function withoutPrefix(subject: string, prefix: string): string {
  const prefixes = new RegExp(`^\\s*((re:|ynt:|${escapeForRegex(prefix)})\\s*)+`, 'i');

  return subject.replace(prefixes, '').trim();
}
