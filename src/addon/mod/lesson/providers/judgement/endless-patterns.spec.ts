import type { AddonModLessonPageData } from '../../site-functions';
import { leaveOutEndless } from './endless-patterns';

it('skips a pattern that would freeze the app, and no other', async () => {
  const page = { qtype: 1, qoption: 1 };
  const answers = ['a+!', '(a+)+', '++(a|aa)+$', '(', 'a*.'].map(answer => ({ answer }));
  const pageData = { page, answers } as unknown as AddonModLessonPageData;

  const { answers: left } = await leaveOutEndless(pageData, `${'a'.repeat(50)}!`);
  expect(left.map(({ answer }) => answer)).toEqual(['a+!', '(?!)', '(?!)', '(', 'a*.']);
});
