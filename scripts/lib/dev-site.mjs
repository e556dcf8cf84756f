import { build } from 'esbuild';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

/** Builds the development site and starts it. */
export async function startDevSite(options) {
  const outfile = '.cache/dev-site.mjs';
  await build({
    entryPoints: ['dev-site/main.ts'],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    tsconfig: 'tsconfig.json',
    logLevel: 'warning',
  });
  const { startDevSite: start } = await import(`${pathToFileURL(resolve(outfile)).href}?${Date.now()}`);

  return start(options);
}
