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

/** The path of a Firefox for the journeys that go there too, or nothing: they have gone through Chromium then. */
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

/** Gives the path of the program that the first package brings, when the system's package manager may install it. */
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
