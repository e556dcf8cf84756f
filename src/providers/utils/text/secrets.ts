// Backslashes stand before the quotes and slashes of JSON that is itself part of JSON.
const TOKEN = /token\\*"?[=:|]\\*"?(\w+)/g;
/** Links may bring the password of an activity. It may be as short as a word that stands elsewhere too. */
const LINKED_PASSWORD = /(userpassword(?:=|%3D))[^&#\s"'\\]+/gi;
const FILE_KEY = /\/tokenpluginfile\.php\\*\/(\w+)/g;

/** Replaces tokens and access keys, wherever in the texts they stand. */
export function maskSecrets(...texts: string[]): string[] {
  const found = texts.flatMap(text => [...text.matchAll(TOKEN), ...text.matchAll(FILE_KEY)]);
  // The longest first: a secret may hold a shorter one.
  const secrets = [...new Set(found.map(([, secret]) => secret))].sort((a, b) => b.length - a.length);

  return texts.map(text =>
    secrets
      .reduce((masked, secret) => masked.replaceAll(secret, 'secret'), text)
      .replace(LINKED_PASSWORD, '$1secret'),
  );
}
