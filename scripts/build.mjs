// Builds the app for production. Arguments are passed on to the build, such as `--define "ORVANE_SITE_URL='/site/'"`.
import { buildAssets } from './build-assets.mjs';
import { buildApp } from './lib/build-app.mjs';

await buildAssets();
await buildApp(...process.argv.slice(2));
