import { listAppFiles } from './app-files.mjs';
import { hastenStart } from './start-files.mjs';
import { run } from './steps.mjs';

/** Builds the app, whose assets must be there already. */
export async function buildApp(...options) {
  await run('ng', ['build', '--stats-json', ...options]);
  await hastenStart('dist/app');
  await listAppFiles();
}
