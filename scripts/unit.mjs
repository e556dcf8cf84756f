// Runs unit tests in Chromium. Arguments name the specs, such as `src/core/login/**/*.spec.ts`; without any, all run.
import { buildAssets } from './build-assets.mjs';
import { ensureBrowser } from './lib/browser.mjs';
import { failWithMessage, isMainFile, run } from './lib/steps.mjs';

/** Runs the unit tests of an app whose assets are there. */
export async function runUnitTests(specs = []) {
  const choice = specs.flatMap(spec => ['--include', spec]);
  await run('ng', ['test', ...choice], { env: { CHROME_BIN: ensureBrowser() } });
}

if (isMainFile(import.meta.url)) {
  await buildAssets();
  await runUnitTests(process.argv.slice(2)).catch(failWithMessage);
}
