import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { findFiles } from './files.mjs';

/** Reads the written texts, by language and key. */
export async function readTexts() {
  const files = await findFiles('src', /\/lang\/(?!notes)[a-z-]+\.json$/);

  return mergeTexts(
    await Promise.all(files.map(async file => ({ file, texts: JSON.parse(await readFile(file, 'utf8')) }))),
  );
}

/**
 * Merges the text files of all features into one table for each language. Fails if two files have the same key: otherwise
 * the order of the files would decide which text is used.
 */
function mergeTexts(parts) {
  const languages = new Map();
  const owners = new Map();

  for (const { file, texts } of parts) {
    const language = basename(file, '.json');
    const merged = languages.get(language) ?? {};
    languages.set(language, merged);

    for (const [key, text] of Object.entries(texts)) {
      const owner = owners.get(`${language} ${key}`);
      if (owner) {
        throw new Error(`The text "${key}" stands in ${owner} and in ${file}.`);
      }
      owners.set(`${language} ${key}`, file);
      merged[key] = text;
    }
  }

  return languages;
}
