import { defineConfig } from '@playwright/test';
import type { JourneyOptions } from './e2e/fixtures';
import { BROWSER_FLAGS } from './scripts/lib/browser.mjs';

const firefox = process.env['FIREFOX_BIN'];

export default defineConfig<object, JourneyOptions>({
  testDir: 'e2e',
  outputDir: 'test-results',
  // The longest journey takes over three minutes on a busy machine with four cores.
  timeout: 600_000,
  expect: { timeout: 30_000 },
  retries: 1,
  fullyParallel: true,
  // Each keeps nearly two cores busy. More of them at once don't shorten the run, but make journeys fail that wait too long.
  workers: Number(process.env['ORVANE_WORKERS']) || '70%',
  reporter: [['list'], ['json', { outputFile: '.cache/journeys.json' }]],
  use: {
    actionTimeout: 30_000,
    launchOptions: {
      executablePath: process.env['CHROME_BIN'],
      // People's browsers do without the event by now.
      args: ['--enable-features=DeprecateUnload', ...BROWSER_FLAGS],
    },
    screenshot: 'only-on-failure',
    trace: 'on-first-retry',
    viewport: { width: 390, height: 844 },
    locale: 'en-US',
    // Waiting for what moves would take half of the time. In `e2e/phone.ts` it moves.
    contextOptions: { reducedMotion: 'reduce' },
    hands: !!process.env['ORVANE_HANDS'],
  },
  projects: [
    { name: 'chromium' },
    // Some journeys also run with a real mouse and real keys: those with "@hands" in their names.
    { name: 'hands', grep: /@hands/, use: { hands: true } },
    // A few journeys go through it too: those with "@firefox" in their names.
    ...(firefox
      ? [
          {
            name: 'firefox',
            grep: /@firefox/,
            use: {
              browserName: 'firefox' as const,
              channel: 'moz-firefox',
              launchOptions: { executablePath: firefox },
            },
          },
        ]
      : []),
  ],
});
