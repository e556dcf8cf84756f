import { findTexts } from '../../../scripts/lib/language-families.mjs';

it('combines the texts of a language from the files of its family', () => {
  const languages = new Map<string, Record<string, unknown>>([
    ['de', { ok: 'OK', sure: 'Sind Sie sicher?' }],
    ['de-du', { sure: 'Bist du sicher?' }],
    ['sr-cr', { days: { one: '{{$a}} дан', other: '<b>Његош</b>, ЊЕГОШ: Џ' } }],
  ]);

  expect(findTexts('de-du', languages)).toEqual({ ok: 'OK', sure: 'Bist du sicher?' });
  expect(findTexts('sr-lt', languages)).toEqual({
    days: { one: '{{$a}} dan', other: '<b>Njegoš</b>, NJEGOŠ: Dž' },
  });
});
