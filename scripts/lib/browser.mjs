import { spawnSync } from 'node:child_process';

/** The first one has no window of its own, nor a viewer for PDF files, and takes half the time. */
const NAMES = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
];

/** The path of a Chromium for the tests: the one that CHROME_BIN names, one that is installed, or a new one. */
export function ensureBrowser() {
  const found = process.env.CHROME_BIN || findBrowser();
  if (found) {
    return found;
  }
  if (process.getuid?.() === 0 && run('apt-get', ['--version']).status === 0) {
    console.log('Installing Chromium…');
    run('apt-get', ['update'], 'inherit');
    run(
      'apt-get',
      ['install', '-y', '--no-install-recommends', 'chromium-headless-shell', 'fonts-liberation'],
      'inherit',
    );
    const installed = findBrowser();
    if (installed) {
      return installed;
    }
  }
  throw new Error(
    'The tests need Chromium. Install it with your system\'s package manager (on Debian: "apt-get install chromium"), ' +
      'or set CHROME_BIN to the path of a Chromium or Chrome that you have.',
  );
}

function findBrowser() {
  return NAMES.map(name => run('which', [name]).stdout?.trim()).find(Boolean);
}

function run(command, args, stdio = 'pipe') {
  return spawnSync(command, args, { encoding: 'utf8', stdio });
}
