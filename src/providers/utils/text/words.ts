import { decodeHTMLEntities } from './html';

/** These tags end a word; other tags may be inside one. The site counts the same way for its word limits. */
const WORD_ENDING_TAGS = new Set(
  (
    'address article aside blockquote br details dialog dd div dl dt fieldset figcaption figure footer form ' +
    'h1 h2 h3 h4 h5 h6 header hgroup hr li main nav ol p pre section table ul'
  ).split(' '),
);

export function countWords(html: unknown): number {
  if (!html || typeof html !== 'string') {
    return 0;
  }

  const text = html
    .replace(/<script[^]*?<\/script>/gi, '')
    .replace(/<(?:\/ *)?([a-z\d]+)[^>]*>/gi, (_, name: string) => (WORD_ENDING_TAGS.has(name) ? ' ' : ''));

  return decodeHTMLEntities(text).replaceAll('_', ' ').match(/\S+/g)?.length ?? 0;
}
