import { evalPrerequisites } from './prerequisites';

const ITEMS = new Map<string, { status?: string }>([
  ['S1', { status: 'passed' }],
  ['S2', { status: 'completed' }],
  ['S3', { status: 'failed' }],
  ['S4', { status: 'incomplete' }],
  ['S5', {}],
  ['S6', { status: 'notattempted' }],
]);

it.each([
  [' ', undefined],
  ['S1', true],
  ['S3', false],
  ['S9', false],
  ['constructor', false],
  ['~~S1', true],
  ['S1 & S3 | S2', true],
  ['S3 | S4 & S1', false],
  ['~(S3 | S4)', true],
  ['~S1 & S2', false],
  ['S1 &AMP; S2', true],
  ['2*{S1,S2,S3}', true],
  ['3*{S1, S2, S3}', false],
  ['2*{S1,S1}', true],
  ['0*{S9}', true],
  ['2 * {S1,S2}', false],
  ['S1 = p', true],
  ['S1 <> p', false],
  ['S1 = "passed"', true],
  ["S6 = 'not attempted'", true],
  ['S1 = P', false],
  ['S9 <> passed', false],
  ['S5 <> passed', true],
  ['S1 =', false],
  ['S1 S2', false],
])('the prerequisites "%s" are fulfilled: %s', (prerequisites, value) => {
  expect(evalPrerequisites(prerequisites, ITEMS)).toBe(value);
});

it.each(['S1 &', 'S1 && S2', 'S1\tS2', '(S1)(S2)', '()', '(S1', '~'])(
  '"%s" is not a valid expression',
  text => {
    expect(() => evalPrerequisites(text, ITEMS)).toThrow();
  },
);
