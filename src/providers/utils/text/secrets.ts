// Quotes and slashes have a backslash if the JSON is nested in other JSON.
const TOKEN = /token\\*"?[=:|]\\*"?(\w+)/g;
/** Links may contain the password of an activity. It may be a short word that also occurs elsewhere in the text. */
const LINKED_PASSWORD = /(userpassword(?:=|%3D))[^&#\s"'\\]+/gi;
const FILE_KEY = /\/tokenpluginfile\.php\\*\/(\w+)/g;

/** Replaces tokens and access keys everywhere in the texts. */
export function maskSecrets(...texts: string[]): string[] {
  const found = texts.flatMap(text => [...text.matchAll(TOKEN), ...text.matchAll(FILE_KEY)]);
  // The longest secret first: it may contain a shorter one.
  const secrets = [...new Set(found.map(([, secret]) => secret))].sort((a, b) => b.length - a.length);

  return texts.map(text =>
    secrets
      .reduce((masked, secret) => masked.replaceAll(secret, 'secret'), text)
      .replace(LINKED_PASSWORD, '$1secret'),
  );
}
