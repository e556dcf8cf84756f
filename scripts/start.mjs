// Builds the app and starts it together with the development site. Only Node.js and npm are needed beforehand.
import { ensurePackages } from './lib/packages.mjs';

const APP_PORT = Number(process.env.ORVANE_APP_PORT || 4200);
const SITE_PORT = Number(process.env.ORVANE_SITE_PORT || 4400);

ensurePackages();

// These lean on the packages.
const { buildAssets } = await import('./build-assets.mjs');
const { serveApp } = await import('./lib/app-server.mjs');
const { buildApp } = await import('./lib/build-app.mjs');
const { SITE_SETTING, startDevSite } = await import('./lib/dev-site.mjs');

// The site stands below the app's own address, since some of its pages can only be shown in the app that way.
const siteUrl = `http://localhost:${APP_PORT}/site/`;

await buildAssets();
const site = await startDevSite({ port: SITE_PORT });
await buildApp('--configuration', 'development', '--define', SITE_SETTING);
await serveApp({ port: APP_PORT, sitePort: SITE_PORT });

console.log(`
The app:              http://localhost:${APP_PORT}/
The development site: ${siteUrl}

Log in with one of these (user name / password):
${site.users.map(({ username, password, note }) => `  ${username} / ${password}   ${note}`).join('\n')}

Stop both with Ctrl+C.`);
