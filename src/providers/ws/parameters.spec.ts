import { convertValuesToString } from './parameters';

it.each([
  [
    { courseid: 5, factor: 2.5, text: 'a', yes: true, no: false },
    false,
    { courseid: '5', factor: '2.5', text: 'a', yes: '1', no: '0' },
  ],
  [
    { none: null, missing: undefined, list: [1, null, true], inner: { orvanewssettingfilter: false } },
    false,
    { list: ['1', '1'], inner: { orvanewssettingfilter: 'false' } },
  ],
  [{ text: '😀 \ud83d' }, false, { text: '😀 \ufffd' }],
  [{ text: 'a😀\ue000b', blank: ' ' }, true, { text: 'ab', blank: ' ' }],
  [{ list: [{ text: ' 😀' }] }, true, null],
])('%j, stripped: %s', (data, stripUnicode, expected) => {
  expect(convertValuesToString(data, stripUnicode)).toEqual(expected);
});
