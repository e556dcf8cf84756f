import { readFile } from 'node:fs/promises';
import { relative } from 'node:path';

/** Reads the reports of the test runners: how many tests passed and failed, and how long each file took. */
export async function readResults() {
  const [unit, journeys] = await Promise.all(['unit', 'journeys'].map(readReport));
  const { expected = 0, flaky = 0, unexpected = 0 } = journeys?.stats ?? {};

  return {
    passed: (unit?.numPassedTests ?? 0) + expected + flaky,
    failed: (unit?.numFailedTests ?? 0) + unexpected,
    files: [
      ...(unit?.testResults ?? []).map(({ name, startTime, endTime }) => [
        relative('', name),
        endTime - startTime,
      ]),
      ...(journeys?.suites ?? []).map(suite => [`e2e/${suite.file}`, addTimes(suite)]),
    ],
  };
}

/** There is no report if a runner has failed before its first test. */
function readReport(name) {
  return readFile(`.cache/${name}.json`, 'utf8').then(JSON.parse, () => undefined);
}

function addTimes({ suites = [], specs = [] }) {
  const results = specs.flatMap(({ tests }) => tests.flatMap(test => test.results));
  const times = [...results.map(({ duration }) => duration), ...suites.map(addTimes)];

  return times.reduce((sum, time) => sum + time, 0);
}
