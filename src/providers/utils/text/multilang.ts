import { escapeForRegex } from './escape';

const ANY_CODE = '[a-zA-Z0-9_-]+';

/**
 * Keeps, of content that is written in several languages, the blocks of one: the given language, or the language of
 * the first block when the text lacks the given one. Every span with a `lang` attribute is such a block.
 */
export function keepLanguage(html: unknown, language: string): string {
  if (!html || typeof html !== 'string') {
    return '';
  }

  const firstBlock = blocks(ANY_CODE).exec(html)?.[0];
  if (!firstBlock) {
    return html;
  }

  const own = escapeForRegex(language);
  const chosen = blocks(own).test(html) ? own : new RegExp(`lang="(${ANY_CODE})"`).exec(firstBlock)?.[1];

  return html.replace(blocks(chosen ?? own), '$1').replace(blocks(ANY_CODE), '');
}

function blocks(code: string): RegExp {
  return new RegExp(`<(?:lang|span)[^>]+lang="${code}"[^>]*>(.*?)</(?:lang|span)>`, 'g');
}
