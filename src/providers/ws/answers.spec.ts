import { parseAnswer } from './answers';

const NOTICE = '<br />\n<b>Notice</b>:  Undefined index: [0] in <b>/srv/lib.php</b> on line <b>5</b><br />\n';

it.each([
  ['JSON in several lines', '{\n  "id": 5\n}\n', { id: 5 }],
  ['a notice before it', `\n${NOTICE}{"id":5}`, { id: 5 }],
  ['notices around a list', `${NOTICE}[{"id":5}]\n${NOTICE}`, [{ id: 5 }]],
  ['a notice without markup', '\nWarning: No {id} in /srv/lib.php on line 5\r\n{"id":5}', { id: 5 }],
  [
    'a notice in the same line',
    '<div class="debug">No id</div>{"text":"<p>{a}</p>"}',
    { text: '<p>{a}</p>' },
  ],
  ['nothing, after a notice', `${NOTICE}null`, null],
  ['byte order marks', '\ufeff\ufeff{"id":5}', { id: 5 }],
  ['a notice alone', NOTICE, undefined],
  ['a broken answer', `${NOTICE}{"id":5`, undefined],
  ['the page of a network', '<!DOCTYPE html><script>\n{"id":5}\n</script>', undefined],
])('finds the answer in %s', (_case, text, answer) => {
  expect(parseAnswer(text)).toEqual(answer);
});
