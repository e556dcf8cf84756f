import { build } from 'esbuild';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

const OUTFILE = '.cache/dev-site.mjs';

/** What the app is built with to find the development site: below its own address, where its server shows it. */
export const SITE_SETTING = `ORVANE_SITE_URL='/site/'`;

/** Builds the development site. */
export async function buildDevSite() {
  await build({
    entryPoints: ['dev-site/main.ts'],
    outfile: OUTFILE,
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    tsconfig: 'tsconfig.json',
    logLevel: 'warning',
  });

  return import(pathToFileURL(resolve(OUTFILE)).href);
}

/** Builds the development site and starts it. */
export async function startDevSite(options) {
  return (await buildDevSite()).startDevSite(options);
}
