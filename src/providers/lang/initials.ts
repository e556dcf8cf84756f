let letters = new Intl.Collator(undefined, { sensitivity: 'base' });
let language = '';

/** The initial of a name in a list, in upper case. Empty for an empty name. */
export function getInitial(name: string): string {
  const [initial = ''] = name.trim();
  const [plain = ''] = initial.normalize('NFD');
  const letter = getLetters().compare(plain, initial) === 0 ? plain : initial;

  return letter.toLocaleUpperCase(document.documentElement.lang || undefined);
}

/** Whether two names have the same initial. "É" counts as "E" if the language treats them alike. */
export function haveSameInitial(a: string, b: string): boolean {
  const [[first = ''], [second = '']] = [a.trim(), b.trim()];

  return getLetters().compare(first, second) === 0;
}

function getLetters(): Intl.Collator {
  const { lang } = document.documentElement;
  if (lang !== language) {
    letters = new Intl.Collator(lang || undefined, { sensitivity: 'base' });
    language = lang;
  }

  return letters;
}
