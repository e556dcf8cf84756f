import { escapeBlockSigns } from './template-signs';

it.each([
  ['<p>info@formation.example}</p>', '<p>info&#64;formation.example&#125;</p>'],
  [
    '<!-- @for } --><a href="mailto:a@case.example" [x]="{ a: 1 > 0 }">{{ { a: "@let" }.a }}@letter</a>',
    '<!-- @for } --><a href="mailto:a@case.example" [x]="{ a: 1 > 0 }">{{ { a: "@let" }.a }}&#64;letter</a>',
  ],
  ['@if (a) { <b>x@case.example</b> }', undefined],
])('%s', (template, expected) => {
  expect(escapeBlockSigns(template)).toBe(expected);
});
