/** Prefixes of keys in older sites, with the current ones. Each rule applies to the result of the previous one. */
const OLD_KEYS = (
  'zq.core>core zq.>core. zqa.>addon. core.sidemenu>core.mainmenu addon.grades>core.grades ' +
  'addon.participants>core.user'
)
  .split(' ')
  .map(rule => rule.split('>'));

/** Parses the custom texts of a site: each line has a key, a text and a language. */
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

/** Converts the site's placeholders, such as "{$a->name}", to the app's: "{{$a.name}}". */
export function convertPlaceholders(text: string): string {
  return text.replaceAll('$a->', '$a.').replace(/\{+([^\s{}]+)\}+/g, '{{$1}}');
}

/** Sites use "pt_br" for "pt-br". */
export function toLanguageCode(lang: string): string {
  return lang.replaceAll('_', '-');
}

function toCurrentKey(key: string): string {
  return OLD_KEYS.reduce(
    (result, [old, today]) => (result.startsWith(old) ? today + result.slice(old.length) : result),
    key,
  );
}
