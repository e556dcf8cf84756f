// Runs the journeys through the built app against the development site. Arguments go on to the test runner.
import { ensureBrowser } from './lib/browser.mjs';
import { serveApp } from './lib/app-server.mjs';
import { startDevSite } from './lib/dev-site.mjs';
import { run } from './lib/steps.mjs';

export const APP_PORT = Number(process.env.ORVANE_APP_PORT || 4211);
export const SITE_PORT = Number(process.env.ORVANE_SITE_PORT || 4410);
export const SITE_SETTING = `ORVANE_SITE_URL='/site/'`;

export async function runJourneys(args = []) {
  const env = {
    CHROME_BIN: ensureBrowser(),
    ORVANE_APP_PORT: `${APP_PORT}`,
    ORVANE_SITE_PORT: `${SITE_PORT}`,
  };
  const site = await startDevSite({ port: SITE_PORT });
  const app = await serveApp({ port: APP_PORT, sitePort: SITE_PORT });
  try {
    await run('playwright', ['test', ...args], { env });
  } finally {
    app.close();
    app.closeAllConnections();
    await site.stop();
  }
}

if (process.argv[1]?.endsWith('journeys.mjs')) {
  await runJourneys(process.argv.slice(2));
}
