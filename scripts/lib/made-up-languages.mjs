/** Parts that stay the same in every language: placeholders, markup, entities and date tokens. */
const FIXED = /({{[^}]*}}|<[^>]*>|&\w+;|%-?[A-Za-z]|https?:\S+)/;

/** Texts that are date formats. */
const DATE_FORMAT = /^core\.df/;

/** Names of months and weekdays, which only appear inside of dates. */
const PARTS_OF_DATES = /^core\.dates\./;

const HEBREW = 'אבגדהוזחטיכלמנסעפצקרשת';

/**
 * Made-up languages that show how translations will look. Each text is in brackets. So a text that isn't from a language
 * file has none, and a sentence that was put together from pieces has several.
 */
const LANGUAGES = {
  /** 40 % longer, as Greek or Finnish may be. */
  longer: { direction: 'ltr', change: text => text, padding: 0.4 },
  /** In other letters, from right to left. */
  turned: { direction: 'rtl', change: text => text.replace(/[a-z]/gi, toHebrew), padding: 0 },
};

/**
 * Turns the English texts into those of a made-up language.
 *
 * @param name "longer" or "turned".
 */
export function makeUpTexts(texts, name) {
  const language = LANGUAGES[name];
  if (!language) {
    throw new Error(`There is no made-up language "${name}", only: ${Object.keys(LANGUAGES).join(', ')}`);
  }
  const changed = Object.entries(texts).map(([key, text]) => [
    key,
    typeof text === 'string'
      ? change(key, text, language)
      : Object.fromEntries(Object.entries(text).map(([form, part]) => [form, change(key, part, language)])),
  ]);

  return { ...Object.fromEntries(changed), 'core.thisdirection': language.direction };
}

function change(key, text, { change: changeWords, padding }) {
  if (PARTS_OF_DATES.test(key)) {
    return text;
  }
  const words = text
    .split(FIXED)
    .filter((_part, index) => index % 2 === 0)
    .join('');
  if (DATE_FORMAT.test(key)) {
    return `[⟦]${text}[⟧]`;
  }
  // Separators between texts get no brackets.
  if (!/[A-Za-z]/.test(text.replace(/{{[^}]*}}/g, ''))) {
    return text;
  }
  const parts = text.split(FIXED).map((part, index) => (index % 2 ? part : changeWords(part)));
  const more = /[A-Za-z]/.test(words)
    ? 'lorem ipsum dolor sit amet '
        .repeat(9)
        .slice(0, Math.ceil(words.length * padding))
        .trim()
    : '';

  return `⟦${parts.join('')}${more && ` ${more}`}⟧`;
}

function toHebrew(letter) {
  return HEBREW[letter.toLowerCase().charCodeAt(0) % HEBREW.length];
}
