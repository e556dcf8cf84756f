// Runs journeys in WebKit, the engine of Safari. Arguments are passed on to the test runner, such as
// `e2e/course.spec.ts`.
import { spawnSync } from 'node:child_process';
import { buildAssets } from './build-assets.mjs';
import { runJourneys } from './journeys.mjs';
import { buildApp } from './lib/build-app.mjs';
import { SITE_SETTING } from './lib/dev-site.mjs';
import { failWithMessage } from './lib/steps.mjs';

const NEEDED = ['WebKitWebDriver', 'Xvfb', 'python3'];
const PACKAGES = 'webkit2gtk-driver gir1.2-webkit2-4.1 python3-gi xvfb';

async function runInWebKit(args) {
  const isMissing = NEEDED.some(program => spawnSync('which', [program]).status !== 0);
  if (isMissing) {
    throw new Error(`Journeys in WebKit need a few programs. On Debian: "apt-get install ${PACKAGES}".`);
  }
  await buildAssets();
  await buildApp('--define', SITE_SETTING);
  await runJourneys(['--config', 'scripts/webkit/playwright.config.mjs', ...args]);
}

await runInWebKit(process.argv.slice(2)).catch(failWithMessage);
