import { build } from 'esbuild';
import { watch } from 'node:fs';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

const OUTFILE = '.cache/dev-site.mjs';

/**
 * The option with which the app is built for the development site: it is below the app's own address, where the app's
 * server forwards requests to it.
 */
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

  // With the same address, Node.js would return the old module.
  return import(`${pathToFileURL(resolve(OUTFILE)).href}?${Date.now()}`);
}

/** Builds the development site and starts it. */
export async function startDevSite(options) {
  return (await buildDevSite()).startDevSite(options);
}

/** Restarts the site when its sources change. That also resets the school. */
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
    // Editors write a file in several steps, so wait a moment.
    timer = setTimeout(() => restart().catch(error => console.error(error.message)), 300);
  };
  watch('dev-site', { recursive: true }, changed);
  watch('src', { recursive: true }, (_event, file) => file?.endsWith('site-functions.ts') && changed());
}
