import { unserialize } from './unserialize';

it.each([
  ['a:2:{i:0;s:3:"one";i:1;s:3:"two";}', ['one', 'two']],
  ['a:2:{s:10:"printintro";i:0;s:17:"printlastmodified";i:1;}', { printintro: 0, printlastmodified: 1 }],
  ['a:2:{i:1;s:1:"x";i:0;s:1:"y";}', { 1: 'x', 0: 'y' }],
  ['a:1:{s:1:"0";s:1:"x";}', { 0: 'x' }],
  ['a:0:{}', []],
  ['s:2:"ü";', 'ü'],
  ['s:3:"四";', '四'],
  ['s:5:"😀a";', '😀a'],
  ['i:-12;', -12],
  ['I:7;', 7],
  ['b:0;', false],
  ['b:2;', true],
  ['d:0.5;', 0.5],
  ['d:INF;', NaN],
  ['N;', null],
  [null, null],
  ['i:1;i:2;', 1],
])('%s is %j', (data, expected) => {
  const report = vi.fn();
  expect(unserialize(data, report)).toEqual(expected);
  expect(report).not.toHaveBeenCalled();
});

const UNKNOWN = 'SyntaxErrorUnknown / Unhandled data type(s): ';

it.each([
  ['O:1:"x":0:{}', [`${UNKNOWN}o`]],
  ['i:1', ['ErrorInvalid']],
  ['s:10:"abc"', ['SyntaxErrorString length mismatch']],
  ['', [UNKNOWN]],
  ['a:999000000:{i:0;i:1;}', [`${UNKNOWN}}`, UNKNOWN]],
])('%s cannot be read', (data, reports) => {
  const report = vi.fn();
  expect(unserialize(data, report)).toBeUndefined();
  expect(report.mock.calls.flat()).toEqual(reports);
  expect(unserialize(data)).toBeUndefined();
});
