// Builds the app for production. Arguments go on to the build, such as `--define "ORVANE_SITE_URL='/site/'"`.
import { buildAssets } from './build-assets.mjs';
import { listAppFiles } from './lib/app-files.mjs';
import { run } from './lib/steps.mjs';

await buildAssets();
await run('ng', ['build', ...process.argv.slice(2)]);
await listAppFiles();
