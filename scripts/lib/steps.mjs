import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { pathToFileURL } from 'node:url';

/**
 * Runs a program of the project's packages to its end. Fails when the program does. Where `isShown` is given, it decides
 * which lines of the output are.
 */
export function run(program, args = [], { isShown, ...options } = {}) {
  return new Promise((resolve, reject) => {
    const child = spawn(join('node_modules', '.bin', program), args, {
      stdio: isShown ? ['inherit', 'pipe', 'inherit'] : 'inherit',
      shell: process.platform === 'win32',
      ...options,
      env: { ...process.env, ...options.env },
    });
    if (isShown) {
      createInterface({ input: child.stdout }).on('line', line => isShown(line) && console.log(line));
    }
    const end = () => child.kill();
    process.once('exit', end);
    child.on('error', reject);
    child.on('exit', code => {
      process.off('exit', end);
      if (code === 0) {
        resolve();
      } else {
        reject(new Error(`"${program}" found problems.`));
      }
    });
  });
}

/** The steps that have ended, with their times in milliseconds. */
export const pastSteps = [];

/** Runs one step of a longer job, and tells how long it took. Steps may run beside each other. */
export async function step(title, work) {
  const start = Date.now();
  console.log(`— ${title}`);
  try {
    return await work();
  } finally {
    const time = Date.now() - start;
    pastSteps.push([title, time]);
    console.log(`  ${title}: ${(time / 1000).toFixed(1)} s`);
  }
}

/** Shows what took which time, in milliseconds. */
export function showTimes(title, times) {
  console.log(`\n${title}:`);
  times.forEach(([name, time]) => console.log(`${(time / 1000).toFixed(1).padStart(7)} s  ${name}`));
}

/** Ends a script that has found problems. They have been shown already: where in the script it happened says nothing. */
export function failWithMessage(error) {
  console.error(error.message);
  process.exitCode = 1;
}

/** Whether a script was started itself, and not imported by another. */
export function isMainFile(url) {
  return url === pathToFileURL(process.argv[1] ?? '').href;
}
