/** Beginnings of keys as older sites write them, with today's. Each rule applies to the result of the one before. */
const OLD_KEYS = (
  'zq.core>core zq.>core. zqa.>addon. core.sidemenu>core.mainmenu addon.grades>core.grades ' +
  'addon.participants>core.user'
)
  .split(' ')
  .map(rule => rule.split('>'));

/** The texts that a site's administrators put over the app's own: a line for each, with key, text and language. */
export function parseCustomStrings(text: string): { key: string; value: string; lang: string }[] {
  return text
    .split(/\r\n|\r|\n/)
    .map(line => line.split('|'))
    .filter(fields => fields.length >= 3)
    .map(([key, value, lang]) => ({
      key: toCurrentKey(key),
      value,
      lang: toLanguageCode(lang),
    }));
}

/** Turns the placeholders of the site, as in "{$a->name}", into the app's: "{{$a.name}}". */
export function convertPlaceholders(text: string): string {
  return text.replaceAll('$a->', '$a.').replace(/\{+([^\s{}]+)\}+/g, '{{$1}}');
}

/** Sites write "pt_br" for "pt-br". */
export function toLanguageCode(lang: string): string {
  return lang.replaceAll('_', '-');
}

function toCurrentKey(key: string): string {
  return OLD_KEYS.reduce(
    (result, [old, today]) => (result.startsWith(old) ? today + result.slice(old.length) : result),
    key,
  );
}
