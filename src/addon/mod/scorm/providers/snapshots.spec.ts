import type { AddonModScormValues } from '../records';
import { isUntouched, snapshotEquals } from './snapshots';

const SCORE = 'cmi.core.score.raw';

it.each([
  [{}, { 1: { note: 'a' } }, true],
  [{ 1: { [SCORE]: 85 } }, { 1: { [SCORE]: '85' } }, false],
  [{ 1: { [SCORE]: '85' } }, {}, false],
  [{ 1: { [SCORE]: '85', note: 'a' } }, { 1: { [SCORE]: '85', note: 'b' } }, true],
])('%j and %j are equal: %s', (one, other, isSame) => {
  const read = (values: Record<number, object>) =>
    Object.fromEntries(
      Object.entries(values).map(([id, userdata]) => [id, { userdata: userdata as AddonModScormValues }]),
    );
  expect(snapshotEquals(read(one), read(other))).toBe(isSame);
});

it.each([
  ['1', true],
  ['2', true],
  ['3', false],
])('an attempt with "1", to which 2 was sent, counts as unchanged with "%s": %s', (value, isOwn) => {
  const snapshot = { 1: { userdata: { [SCORE]: '1' }, sent: { [SCORE]: 2 } } };
  expect(isUntouched(snapshot, { 1: { userdata: { [SCORE]: value }, defaultdata: {} } })).toBe(isOwn);
});
