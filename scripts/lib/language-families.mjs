/** Languages whose files only have the texts that differ from those of their parent. */
export const PARENTS = { 'de-du': 'de', 'en-us': 'en', 'es-mx': 'es', 'pt-br': 'pt', 'sr-lt': 'sr-cr' };

/** Serbian letters, lower case first. Three of them become two Latin letters. */
const LATIN_LETTERS = new Map(
  'аa бb вv гg дd ђđ еe жž зz иi јj кk лl љlj мm нn њnj оo пp рr сs тt ћć уu фf хh цc чč џdž шš'
    .split(' ')
    .map(([letter, ...latin]) => [letter, latin.join('')])
    .flatMap(([letter, latin]) => [
      [letter, latin],
      [letter.toUpperCase(), latin[0].toUpperCase() + latin.slice(1)],
    ]),
);

/** A letter inside of a word in capitals. */
const AMONG_CAPITALS = /\p{Lu}(?=\p{Lu})|(?<=\p{Lu})\p{Lu}(?!\p{Ll})/gu;

/**
 * Returns the texts of a language, including those from its parent's file.
 *
 * @param languages The texts of the files, by language.
 */
export function findTexts(language, languages) {
  const texts = { ...languages.get(PARENTS[language]), ...languages.get(language) };

  return language === 'sr-lt' ? JSON.parse(toLatin(JSON.stringify(texts))) : texts;
}

/** Finds texts that are the same as in the parent's file: when that changes, they would be outdated. */
export function findNeedlessTexts(languages) {
  return Object.entries(PARENTS).flatMap(([language, parent]) =>
    Object.entries(languages.get(language) ?? {})
      .filter(([key, text]) => JSON.stringify(text) === JSON.stringify(languages.get(parent)?.[key]))
      .map(([key]) => `${language}: "${key}" says the same as in ${parent}, and can go`),
  );
}

/** Serbian is written in two scripts. The Latin one is generated. */
function toLatin(text) {
  return text
    .replace(AMONG_CAPITALS, letter => LATIN_LETTERS.get(letter)?.toUpperCase() ?? letter)
    .replace(/\p{Script=Cyrillic}/gu, letter => LATIN_LETTERS.get(letter) ?? letter);
}
