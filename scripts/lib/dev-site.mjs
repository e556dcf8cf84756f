import { build } from 'esbuild';
import { watch } from 'node:fs';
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

  // By the same address, the one before would come again.
  return import(`${pathToFileURL(resolve(OUTFILE)).href}?${Date.now()}`);
}

/** Builds the development site and starts it. */
export async function startDevSite(options) {
  return (await buildDevSite()).startDevSite(options);
}

/** Starts a running site anew whenever its sources change. Then the school is as it was at first. */
export function followSiteSources(site, options) {
  let running = Promise.resolve(site);
  let timer;
  const restart = async () => {
    const { startDevSite: start } = await buildDevSite();
    running = running.then(async before => {
      await before.stop();

      return start(options);
    });
    await running;
    console.log('The development site has started anew.');
  };
  const changed = () => {
    clearTimeout(timer);
    // Editors write a file in several steps.
    timer = setTimeout(() => restart().catch(error => console.error(error.message)), 300);
  };
  watch('dev-site', { recursive: true }, changed);
  watch('src', { recursive: true }, (_event, file) => file?.endsWith('site-functions.ts') && changed());
}
