import { readFile } from 'node:fs/promises';
import { gzipSync } from 'node:zlib';
import { findStartFiles } from './start-files.mjs';

const FOLDER = 'dist/app';
const LIMIT = 500_000;

/** Fails when the scripts and styles with which the app starts grow past the limit, compressed. */
export async function checkStartSize() {
  let size = 0;
  for (const file of await findStartFiles(FOLDER)) {
    size += gzipSync(await readFile(`${FOLDER}/browser/${file}`)).length;
  }
  console.log(`  ${(size / 1000).toFixed(0)} kB compressed, ${LIMIT / 1000} kB allowed`);
  if (size > LIMIT) {
    throw new Error(
      'The start of the app has grown too big: load pages and big libraries when first needed.',
    );
  }
}
