import { listAppFiles } from './app-files.mjs';
import { run } from './steps.mjs';

/** Builds the app, whose assets must be there already. */
export async function buildApp(...options) {
  await run('ng', ['build', ...options]);
  await listAppFiles();
}
