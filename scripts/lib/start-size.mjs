import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';

const FOLDER = 'dist/app/browser';
const LIMIT = 500_000;

/** Fails when the scripts and styles that the first screen waits for grow past the limit, compressed. */
export async function checkStartSize() {
  const { outputs } = JSON.parse(await readFile('dist/app/stats.json', 'utf8'));
  const page = await readFile(join(FOLDER, 'index.html'), 'utf8');
  const files = new Set([...page.matchAll(/(?:src|href)="([^"]+\.(?:js|css))"/g)].map(match => match[1]));

  for (const file of files) {
    for (const { path, kind } of outputs[file]?.imports ?? []) {
      if (kind === 'import-statement') {
        files.add(path);
      }
    }
  }

  let size = 0;
  for (const file of files) {
    size += gzipSync(await readFile(join(FOLDER, file))).length;
  }
  console.log(`  ${(size / 1000).toFixed(0)} kB compressed, ${LIMIT / 1000} kB allowed`);
  if (size > LIMIT) {
    throw new Error(
      'The start of the app has grown too big: load pages and big libraries when first needed.',
    );
  }
}
