import { defineConfig } from '@playwright/test';

const appPort = process.env['ORVANE_APP_PORT'] ?? '4211';

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results',
  timeout: 60_000,
  // Each journey has a browser profile of its own, but they share the development site.
  workers: process.env['ORVANE_WORKERS'] ? Number(process.env['ORVANE_WORKERS']) : 4,
  reporter: [['list'], ['json', { outputFile: '.cache/journeys.json' }]],
  use: {
    baseURL: `http://localhost:${appPort}/`,
    launchOptions: { executablePath: process.env['CHROME_BIN'] },
    screenshot: 'only-on-failure',
    trace: 'retain-on-failure',
    viewport: { width: 390, height: 844 },
    locale: 'en-US',
  },
});
