import type { AddonModDataField } from '../site-functions';
import { AddonModDataReadTag, AddonModDataTemplateFiller, PART_ATTRIBUTE } from './filled-template';

const FIELD = { id: 7, name: 'Title' } as AddonModDataField;
const HOSTILE = '"><img src=x onerror=alert(1)> [[Title]] {{ 1 }}';

const readTag: AddonModDataReadTag = name =>
  ({
    Title: { part: { field: FIELD }, text: HOSTILE },
    moreurl: { text: 'https://school.example/?d=1&rid=2' },
    edit: {},
  })[name];

const fill = (template: string) => new AddonModDataTemplateFiller().add(template, readTag).finish();
const PLACE = `<span ${PART_ATTRIBUTE}="0"></span>`;

it.each([
  ['<p>[[Title]]</p>', `<p>${PLACE}</p>`],
  ['a [[ Title ]] b ##edit## {{ x }} ##unknown## [[Other]]', `a ${PLACE} b  {{ x }} ##unknown## [[Other]]`],
  ['<a href="##moreurl##">x</a>', '<a href="https://school.example/?d=1&amp;rid=2">x</a>'],
  // Only the app may mark the positions of fields.
  [`<b ${PART_ATTRIBUTE}="0">x</b>[[Title]]`, `<b>x</b>${PLACE}`],
  ['\uE0000\uE001', '0'],
])('replaces the tags of %s', (template, html) => {
  expect(fill(template).html).toBe(html);
});

it('treats texts by users as text, not as HTML', () => {
  const { html, parts } = fill('<b title="[[Title]]">x</b><textarea>[[Title]]</textarea>');
  const page = document.implementation.createHTMLDocument();
  page.body.innerHTML = html;
  expect(parts).toEqual([]);
  expect(page.querySelector('img')).toBeNull();
  expect([page.querySelector('b')!.title, page.querySelector('textarea')!.value]).toEqual([HOSTILE, HOSTILE]);
});

it('an entry can only add a single value to a style sheet', () => {
  const hostile = `red</style><b ${PART_ATTRIBUTE}="0">x</b><style>} * { display: none`;
  const { html } = new AddonModDataTemplateFiller()
    .add('<style>.a { color: [[Colour]] }</style><style>.b { color: [[Hostile]] }</style>', name => ({
      text: name === 'Colour' ? '#ff0000' : hostile,
    }))
    .finish();
  const page = document.implementation.createHTMLDocument();
  page.body.innerHTML = html;
  expect(page.querySelector('b')).toBeNull();
  const [first, second] = page.querySelectorAll('style');
  expect(first.textContent).toBe('.a { color: #ff0000 }');
  expect(second.textContent!.match(/[{}]/g)).toHaveLength(2);
});

it('an entry can’t add other properties to a style attribute', () => {
  const { html } = new AddonModDataTemplateFiller()
    .add('<b style="background-image: url([[Picture]]); color: [[Colour]]">x</b>', name => ({
      text: name === 'Colour' ? 'red; position: absolute; inset: 0' : 'https://school.example/a.png',
    }))
    .finish();
  const page = document.implementation.createHTMLDocument();
  page.body.innerHTML = html;
  const { style } = page.querySelector('b')!;
  expect(style.position).toBe('');
  expect(style.backgroundImage).toBe('url("https://school.example/a.png")');
});

it('joins a header, rows and a footer into one table', () => {
  const filler = new AddonModDataTemplateFiller().add('<table><tbody>');
  ['a', 'b'].forEach(() => filler.add('<tr><td>[[Title]]</td></tr>', readTag));
  const { html, parts } = filler.add('</tbody></table>').finish();
  const page = document.implementation.createHTMLDocument();
  page.body.innerHTML = html;
  expect(page.querySelectorAll(`table td > [${PART_ATTRIBUTE}]`)).toHaveLength(2);
  expect(parts).toHaveLength(2);
});
