import { readFile } from 'node:fs/promises';
import { gzipSync } from 'node:zlib';
import { findStartFiles } from './start-files.mjs';

const FOLDER = 'dist/app';
const LIMIT = 500_000;

/** Fails when the scripts and styles that a first screen waits for grow past the limit, compressed. */
export async function checkStartSize() {
  const sizes = await Promise.all((await findStartFiles(FOLDER)).map(getSize));
  const size = Math.max(...sizes);
  console.log(`  ${(size / 1000).toFixed(0)} kB compressed, ${LIMIT / 1000} kB allowed`);
  if (size > LIMIT) {
    throw new Error(
      'The start of the app has grown too big: load pages and big libraries when first needed.',
    );
  }
}

async function getSize(files) {
  const contents = await Promise.all([...files].map(file => readFile(`${FOLDER}/browser/${file}`)));

  return contents.reduce((size, content) => size + gzipSync(content).length, 0);
}
