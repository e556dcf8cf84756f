import { decodeHTML } from '@providers/utils/text/html';
import { isHttpURL } from '@providers/utils/url/kinds';
import { CoreMainMenuCustomItem } from './mainmenu';

const DEFAULT_ICONS: Record<string, string> = { embedded: 'browsers', inappbrowser: 'globe', app: 'open' };

/**
 * Parses a site's own menu entries. If an entry exists in several languages, only one is used: the user's language,
 * otherwise the one without a language, otherwise the first.
 */
export function parseCustomItems(setting: string, language: string): CoreMainMenuCustomItem[] {
  const best = new Map<string, { rank: number; item: CoreMainMenuCustomItem }>();

  // Some sites send their settings as HTML.
  for (const line of decodeHTML(setting).split(/\r?\n/)) {
    const [label, url, type, languages = '', icon] = line.split('|').map(part => part.trim());
    if (!label || !type || !isHttpURL(url)) {
      continue;
    }
    const rank = rankLanguages(languages, language);
    const key = `${type} ${url}`;
    if (rank > (best.get(key)?.rank ?? -1)) {
      best.set(key, { rank, item: { label, url, type, icon: icon || DEFAULT_ICONS[type] || 'link' } });
    }
  }

  return [...best.values()].map(({ item }) => item);
}

function rankLanguages(languages: string, language: string): number {
  const codes = languages.split(',').map(code => code.trim().toLowerCase().replace('_', '-'));
  if (codes.includes(language)) {
    return 3;
  }
  if (codes.includes(language.split('-')[0])) {
    return 2;
  }

  return languages ? 0 : 1;
}
