import { spawnSync } from 'node:child_process';

/** The first one can't show windows or PDF files, and needs half the time. */
const NAMES = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
];

/** Optimising code takes a third of the processor's time, and no test runs long enough to gain by it. */
export const BROWSER_FLAGS = ['--js-flags=--liftoff-only --no-maglev --no-turbofan'];

/** Returns the path of a Chromium for the tests: the one in CHROME_BIN, an installed one, or a newly installed one. */
export function ensureBrowser() {
  const found =
    process.env.CHROME_BIN ||
    findProgram(NAMES) ||
    install('Chromium', 'chromium-headless-shell', 'fonts-liberation');
  if (!found) {
    throw new Error(
      'The tests need Chromium. Install it with your system\'s package manager (on Debian: "apt-get install chromium"), ' +
        'or set CHROME_BIN to the path of a Chromium or Chrome that you have.',
    );
  }

  return found;
}

/**
 * Returns the path of a Firefox for the journeys that also run there. `undefined` without one: then these journeys run
 * only in Chromium.
 */
export function findFirefox() {
  const found = process.env.FIREFOX_BIN || findProgram(['firefox-esr']) || install('Firefox', 'firefox-esr');
  if (!found) {
    console.log(
      'No journey goes through Firefox: it isn\'t there. On Debian, "apt-get install firefox-esr" brings it.',
    );
  }

  return found;
}

function findProgram(names) {
  return names.map(name => run('which', [name]).stdout?.trim()).find(Boolean);
}

/**
 * Installs packages if the system's package manager is allowed to, and returns the path of the program in the first one.
 */
function install(title, ...packages) {
  if (process.getuid?.() !== 0 || run('apt-get', ['--version']).status !== 0) {
    return undefined;
  }
  console.log(`Installing ${title}…`);
  run('apt-get', ['update'], 'inherit');
  run('apt-get', ['install', '-y', '--no-install-recommends', ...packages], 'inherit');

  return findProgram(packages);
}

function run(command, args, stdio = 'pipe') {
  return spawnSync(command, args, { encoding: 'utf8', stdio });
}
