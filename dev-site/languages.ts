/** The tags around a text in one of several languages. */
export const LANGUAGE_SIGN = /(<span lang="\w+" class="multilang">|<\/span>)/;

const TEXT = /<span lang="(\w+)" class="multilang">([^]*?)<\/span>/g;
const SEVERAL = new RegExp(`${TEXT.source}(?:\\s*${TEXT.source})+`, 'g');

/** A text in two languages, of which each reader sees one. */
export function inTwoLanguages(english: string, turkish: string): string {
  return `<span lang="en" class="multilang">${english}</span><span lang="tr" class="multilang">${turkish}</span>`;
}

/** Keeps only the reader's language in a text with several languages, or else the first one. */
export function chooseLanguage(text: string, language: string): string {
  return text.replace(SEVERAL, several => {
    const texts = Array.from(several.matchAll(TEXT), ([, code, content]) => ({ code, content }));

    return (texts.find(({ code }) => code === language) ?? texts[0]).content;
  });
}
