// Runs the journeys through the built app. Arguments go on to the test runner.
import { ensureBrowser } from './lib/browser.mjs';
import { buildDevSite } from './lib/dev-site.mjs';
import { isMainFile, run } from './lib/steps.mjs';

export async function runJourneys(args = []) {
  await buildDevSite();
  await run('playwright', ['test', ...args], { env: { CHROME_BIN: ensureBrowser() } });
}

if (isMainFile(import.meta.url)) {
  await runJourneys(process.argv.slice(2));
}
