import { listAppFiles } from './app-files.mjs';
import { joinScripts } from './join-scripts.mjs';
import { hastenStart } from './start-files.mjs';
import { run } from './steps.mjs';

const FOLDER = 'dist/app';

/** Builds the app for production. Its assets must be there already. */
export async function buildApp(...options) {
  await buildForProduction(FOLDER, ...options);
  await listAppFiles();
}

/** Builds the app faster, and so that its errors tell where in the sources they come from. */
export async function buildForDevelopers(...options) {
  await build(FOLDER, '--configuration', 'development', ...options);
  await hastenStart(FOLDER);
  await listAppFiles();
}

export async function buildForProduction(folder, ...options) {
  await build(folder, ...options);
  await joinScripts(folder);
  await hastenStart(folder);
}

/** Tells of problems only. */
function build(folder, ...options) {
  return run('ng', ['build', '--stats-json', '--output-path', folder, ...options], {
    stdio: ['ignore', 'ignore', 'inherit'],
  });
}
