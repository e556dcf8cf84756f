import { defineConfig } from '@playwright/test';
import config from '../../playwright.config.ts';
import { driveWebKit } from './driver.mjs';

driveWebKit();

export default defineConfig({
  ...config,
  testDir: '../../e2e',
  outputDir: '../../test-results',
  projects: undefined,
  reporter: 'list',
  retries: 0,
  workers: 1,
});
