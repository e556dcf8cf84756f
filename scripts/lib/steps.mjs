import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { pathToFileURL } from 'node:url';

/** Runs a program from the project's packages, and fails if it does. `isShown` can filter the lines of the output. */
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

/** The finished steps, with their times in milliseconds. */
export const pastSteps = [];

/** Runs one step of a longer job, and shows how long it took. Several steps can run at the same time. */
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

/** Shows a table of times, in milliseconds. */
export function showTimes(title, times) {
  console.log(`\n${title}:`);
  times.forEach(([name, time]) => console.log(`${(time / 1000).toFixed(1).padStart(7)} s  ${name}`));
}

/** Ends a script that has found problems. They are already shown, and the stack trace wouldn't help. */
export function failWithMessage(error) {
  console.error(error.message);
  process.exitCode = 1;
}

/** Whether a script was started directly, and not imported by another one. */
export function isMainFile(url) {
  return url === pathToFileURL(process.argv[1] ?? '').href;
}
