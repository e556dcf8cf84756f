import type { AddonModFeedbackItem } from '../site-functions';
import { AddonModFeedbackPages } from './pages';

const make = (id: number, typ: string, more: Partial<AddonModFeedbackItem> = {}): AddonModFeedbackItem => ({
  id,
  typ,
  name: '',
  label: '',
  presentation: '',
  options: '',
  dependitem: 0,
  required: false,
  ...more,
});

it('whether a page of a feedback is shown depends on earlier answers', () => {
  const pages = new AddonModFeedbackPages([
    make(1, 'pagebreak'),
    make(2, 'multichoice', { presentation: 'r>>>>>yes|no' }),
    make(3, 'pagebreak'),
    make(4, 'numeric', { dependitem: 2, dependvalue: 'yes' }),
    make(5, 'pagebreak'),
    make(6, 'textarea', { dependitem: 4, dependvalue: '3' }),
    make(7, 'pagebreak'),
    make(8, 'textarea', { dependitem: 2, dependvalue: '2' }),
  ]);
  expect(pages.find(-1, 1, {})).toBe(1);
  expect(pages.find(1, 1, { multichoice_2: 1, numeric_4: 3 })).toBe(2);
  expect(pages.find(2, 1, { multichoice_2: 1, numeric_4: 3 })).toBe(3);
  // Earlier answers on a page that isn't shown any more don't count.
  expect(pages.find(1, 1, { multichoice_2: 2, numeric_4: 3 })).toBe(4);
  expect(pages.find(3, 1, { multichoice_2: 1 })).toBeUndefined();
  expect(pages.getNamedItems(3, {}).map(({ id }) => id)).toEqual([6]);
});
