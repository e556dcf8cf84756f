import { BaseSequencer } from 'vitest/node';

/** Files that run for long, though some have few lines. One that began last would have all others wait. */
const LONG = /\/(?:offline-\w+|filepool|h5p|sqlitedb)\.spec\.ts$/;

/** Begins with what takes longest. Without times of an earlier run, the test runner only goes by the sizes of the files. */
export class LongestFirst extends BaseSequencer {
  async sort(files) {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }) => LONG.test(moduleId);

    return [...sorted.filter(isLong), ...sorted.filter(file => !isLong(file))];
  }
}
