import { BaseSequencer } from 'vitest/node';

/** Files that take long, although some are short. If one of them started last, all others would wait for it. */
const LONG = /\/(?:offline-\w+|filepool|h5p|sqlitedb)\.spec\.ts$/;

/** Starts with the slowest files. Without times of an earlier run, the test runner only uses the sizes of the files. */
export class LongestFirst extends BaseSequencer {
  async sort(files) {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }) => LONG.test(moduleId);

    return [...sorted.filter(isLong), ...sorted.filter(file => !isLong(file))];
  }
}
