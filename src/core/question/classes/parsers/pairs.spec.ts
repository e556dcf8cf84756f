import { convertToElement } from '@providers/utils/text/html';
import { readPairs } from './pairs';

const FIELD =
  '<select name="q1:1_sub0"><option value="0">Choose…</option><option value="1">Root</option></select>';
const OTHER = FIELD.replace('sub0', 'sub1');

it.each([
  [
    'a table with headings',
    `<table><tr><th>Text</th><th>Answer</th></tr>
      <tr><th>a &lt; b</th><td class="correct">${FIELD} <b>Yes!</b></td></tr><tr><th>c</th><td>${OTHER}</td></tr></table>`,
    1,
  ],
  ['a list', `<ul><li>a &lt; b ${FIELD}</li><li><label>c ${OTHER}</label></li></ul>`, undefined],
  [
    'boxes beside each other',
    `<div><p>a &lt; b</p><div class="incorrect">${FIELD}<i class="icon" title="Wrong"></i></div></div>
      <div><p>c</p><div>${OTHER}</div></div>`,
    0,
  ],
])('finds the pairs in %s', (_case, html, mark) => {
  const { rows } = readPairs(convertToElement(`<div class="qtext">Match: ${FIELD}</div><div>${html}</div>`));

  expect(rows!.map(({ name, text }) => [name, convertToElement(text).textContent.trim()])).toEqual([
    ['q1:1_sub0', 'a < b'],
    ['q1:1_sub1', 'c'],
  ]);
  expect(rows![0].isCorrect).toBe(mark);
});
