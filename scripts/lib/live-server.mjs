import { watch } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { writeTexts } from '../build-assets.mjs';
import { SITE_SETTING } from './dev-site.mjs';
import { run } from './steps.mjs';

const PROXY_CONFIG = '.cache/site-proxy.json';

/** Serves the app as `serveApp` does, but builds it from its sources after each change, and reloads open pages. */
export async function serveSources({ port, sitePort }) {
  const site = {
    target: `http://localhost:${sitePort}`,
    headers: { 'X-Forwarded-Prefix': '/site' },
    pathRewrite: { '^/site': '' },
  };
  await writeFile(PROXY_CONFIG, JSON.stringify({ '/site/': site }));
  // Otherwise a browser that has cached a built app would go on with that one.
  const nothing = { version: '', files: [], packs: [], chosenTexts: [] };
  await writeFile('.generated/app-files.json', JSON.stringify(nothing));
  watch('src', { recursive: true }, (_event, file) => {
    if (/\blang\b.*\.json$/.test(file)) {
      writeTexts().catch(error => console.error(error.message));
    }
  });
  await run('ng', ['serve', '--port', port, '--proxy-config', PROXY_CONFIG, '--define', SITE_SETTING]);
}
