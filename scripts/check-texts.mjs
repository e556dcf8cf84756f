// Finds texts that the screens ask for and nobody has written, and texts that a complete language lacks.
import { readFile } from 'node:fs/promises';
import { findFiles } from './lib/files.mjs';
import { failWithMessage, isMainFile } from './lib/steps.mjs';

/** English stands in for every other language, and this edition greets its users in Turkish. */
const COMPLETE = ['en', 'tr'];

const KEY = /(['"`])((?:core|addon|assets)\.[A-Za-z0-9_.:/+-]*[A-Za-z0-9_])\1/g;

/** Texts that look like a key and are none. */
const NO_KEYS = /\.(?:html|js|json|png|scss|svg|ts)$/;

export async function checkTexts() {
  const texts = Object.fromEntries(
    await Promise.all(
      COMPLETE.map(async language => [
        language,
        JSON.parse(await readFile(`.generated/assets/lang/${language}.json`, 'utf8')),
      ]),
    ),
  );
  const problems = [...(await missingKeys(texts.en)), ...differences(texts)];
  if (problems.length) {
    throw new Error(`Texts are missing:\n${problems.join('\n')}`);
  }
}

async function missingKeys(texts) {
  const problems = [];
  for (const file of await findFiles('src', /(?<!\.spec)\.(?:ts|html)$/)) {
    const source = await readFile(file, 'utf8');
    const keys = Array.from(source.matchAll(KEY), ([, , key]) => key);
    for (const key of [...keys, ...listTitles(file, source)]) {
      if (!(key in texts) && !NO_KEYS.test(key)) {
        problems.push(`${file} uses "${key}", which has no text`);
      }
    }
  }

  return problems;
}

/** The list of a course's activities of one type is the only page whose title is put together while the app runs. */
function listTitles(file, source) {
  const [, type] = /addon\/mod\/(\w+)\/\w+\.module\.ts$/.exec(file.replaceAll('\\', '/')) ?? [];

  return type && source.includes('registerActivity(') ? [`addon.mod_${type}.modulenameplural`] : [];
}

function differences({ en, ...others }) {
  const problems = [];
  for (const [language, texts] of Object.entries(others)) {
    for (const key of new Set([...Object.keys(en), ...Object.keys(texts)])) {
      if (!(key in texts) || !(key in en)) {
        problems.push(`"${key}" stands in ${key in en ? 'en' : language} only`);
      } else if (placeholders(en[key]) !== placeholders(texts[key])) {
        problems.push(`"${key}" has other placeholders in ${language} than in en`);
      }
    }
  }

  return problems;
}

function placeholders(text) {
  return [...new Set(text.match(/{{[^}]*}}/g)?.map(part => part.replace(/\s/g, '')))].sort().join();
}

if (isMainFile(import.meta.url)) {
  await checkTexts().catch(failWithMessage);
}
