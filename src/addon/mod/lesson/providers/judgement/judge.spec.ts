import type {
  AddonModLessonAnswerRecord,
  AddonModLessonPageData,
  AddonModLessonPageRecord,
  AddonModLessonRecord,
} from '../../site-functions';
import { createPagesIndex, findShownPage, getSubpagesOf, jumptoIsCorrect } from './jumps';
import { judgePage } from './judge';

// A lesson with the pages 1 to 9, and a cluster from 4 to 7.
const TYPES = [1, 3, 20, 30, 2, 2, 31, 5, 10];
const PAGES = TYPES.map((qtype, index) => ({
  page: { id: index + 1, nextpageid: (index + 2) % 10, qtype },
  filessizetotal: 0,
}));
const INDEX = createPagesIndex(PAGES as any);
const [SHORT, CHOICE, CONTENT, MATCHING, ESSAY] = [1, 3, 20, 5, 10];
const NUMERICAL = 8;

/** Right answers jump to page 3. Wrong ones, whose texts begin with "!", stay on the page. */
function makePage(
  page: Partial<AddonModLessonPageRecord>,
  ...answers: (string | Partial<AddonModLessonAnswerRecord>)[]
): AddonModLessonPageData {
  return {
    page: { id: 1, nextpageid: 2, qtype: SHORT, ...page },
    answers: answers.map((answer, index) => ({
      id: index + 1,
      score: 0,
      response: '',
      jumpto: typeof answer === 'string' && answer.startsWith('!') ? 0 : 3,
      answer: typeof answer === 'string' ? answer.replace(/^!/, '') : '',
      ...(typeof answer === 'object' && answer),
    })),
  } as AddonModLessonPageData;
}

function judge(
  pageData: AddonModLessonPageData,
  data: Record<string, unknown>,
  lesson: Partial<AddonModLessonRecord> = {},
  earlierAttempts = 0,
) {
  return judgePage(
    { lesson: lesson as AddonModLessonRecord, pageData, pageIndex: INDEX, jumps: {}, earlierAttempts },
    data,
    key => key.replace('addon.mod_lesson.', ''),
  );
}

describe('a typed text', () => {
  // The expected answers, the typed text, and the number of the matching answer: 0 for none.
  it.each([
    [['Paris'], '  paris ', 1],
    [['Par*'], 'PAR', 1],
    [['a*b*c'], 'axxb*c', 1],
    [['a*b*c'], 'axxbyc', 0],
    [['1+1 (two)?'], '1+1 (two)?', 1],
    [['', 'x'], 'x', 2],
    [['!*', 'Paris'], 'Paris', 1],
    [['Paris', '!@#wronganswer#@'], 'Rome', 2],
  ])('is compared with %j: "%s" fits answer %i', (expected, answer, fits) => {
    expect(judge(makePage({}, ...expected), { answer }).answerid).toBe(fits);
  });

  it.each([
    [['Paris/i'], 'PARIS', 1],
    [['Paris'], 'paris', 0],
    [['colou?r|hue'], 'my hue', 1],
    [['!--Paris', 'Paris'], 'Paris', 2],
    [['!--Paris', 'Paris'], 'Rome', 1],
    [['(', 'Pa.+'], 'Paris', 2],
    [['!++('], 'Paris', 0],
  ])('is compared with the patterns %j: "%s" fits answer %i', (expected, answer, fits) => {
    expect(judge(makePage({ qoption: 1 }, ...expected), { answer }).answerid).toBe(fits);
  });

  it('marks the wrong parts, and escapes the rest', () => {
    const page = makePage({ qoption: 1 }, '!++colou?r');
    expect(judge(page, { answer: '<b> colour & color' }).studentanswer).toBe(
      '&lt;b&gt; <span class="incorrect matches">colour</span> &amp; <span class="incorrect matches">color</span>',
    );
  });
});

it.each([
  ['5', 2],
  ['4', 1],
  ['1', 1],
  ['4.5', 3],
  ['3abc', 1],
  ['0', 3],
  ['abc', 0],
  ['', 0],
])('as a number, "%s" matches answer %i', (answer, fits) => {
  const result = judge(makePage({ qtype: NUMERICAL }, '1:4', '5', '!@#wronganswer#@'), { answer });
  expect([result.answerid, result.noanswer, result.newpageid]).toEqual([
    fits,
    !fits,
    fits && fits < 3 ? 3 : 1,
  ]);
});

describe('chosen answers', () => {
  const page = makePage({ qtype: CHOICE, qoption: 1 }, 'right', 'right too', '!wrong', '!');

  it.each([
    [{ 'answer[1]': true, 'answer[2]': true }, true, 1, 3],
    [{ answer: ['2', '1'] }, true, 1, 3],
    [{ 'answer[1]': true }, false, 3, 1],
    [{ 'answer[1]': true, 'answer[2]': true, 'answer[3]': true }, false, 3, 1],
  ])('are right if all right ones and no others are chosen: %j', (data, isCorrect, answerid, newpageid) => {
    expect(judge(page, data)).toMatchObject({ correctanswer: isCorrect, answerid, newpageid });
  });

  it('are right if they have a score, in lessons with scores', () => {
    const scored = makePage({ qtype: CHOICE }, { score: 2, jumpto: 0 }, { score: 0, jumpto: 3 });
    const results = ['1', '2'].map(answerid => judge(scored, { answerid }, { custom: 1 }).correctanswer);
    expect(results).toEqual([true, false]);
  });
});

it.each([
  [
    { 'response[3]': 'x & y', 'response[4]': 'z' },
    { correctanswer: true, newpageid: 3, answerid: 1 },
  ],
  [{ response: { 3: 'z', 4: 'z' } }, { correctanswer: false, newpageid: 1, answerid: 2 }],
  [
    { 'response[3]': 'z', 'response[4]': '' },
    { noanswer: true, newpageid: 1 },
  ],
])('matches responses with items: %j', (data, result) => {
  const items = [
    { answer: 'X', response: 'x &amp; y' },
    { answer: 'Z', response: ' z ' },
  ];
  expect(judge(makePage({ qtype: MATCHING }, 'All right', '!Not yet', ...items), data)).toMatchObject(result);
});

it('ignores an item that the teacher has left empty', () => {
  const page = makePage({ qtype: MATCHING }, 'All right', '!Not yet', { answer: 'X', response: 'x' }, '');
  expect(judge(page, { 'response[3]': 'x' })).toMatchObject({ correctanswer: true, newpageid: 3 });
});

it('an essay always counts as answered, unless it is empty', () => {
  const page = makePage({ qtype: ESSAY }, '');
  expect(judge(page, { 'answer[text]': '<p>Cells</p>' })).toMatchObject({
    newpageid: 3,
    correctanswer: false,
  });
  expect(judge(page, { 'answer[text]': '<p></p>' })).toMatchObject({ newpageid: 1, noanswer: true });
  // The essay is already graded.
  expect(judge(page, {})).toMatchObject({ newpageid: 3, noanswer: false });
});

describe('after an answer', () => {
  const page = makePage({}, 'Paris', '!*');
  const answer = (text: string, lesson: Partial<AddonModLessonRecord>, earlier = 0) => {
    const { newpageid, buttons } = judge(page, { answer: text }, lesson, earlier);

    return [newpageid, ...buttons.map(({ pageId, label }) => `${label.split('.').at(-1)} ${pageId}`)];
  };

  it.each([
    ['the lesson goes on at once without feedback', 'Paris', {}, 0, [3]],
    ['the feedback says whether it was right', 'Paris', { feedback: 1 }, 0, [3, 'continue 3']],
    [
      'another try is offered',
      'x',
      { review: 1 },
      0,
      [1, 'reviewquestionback 1', 'reviewquestioncontinue 1'],
    ],
    ['no other try is offered after the last one', 'x', { review: 1, maxattempts: 2 }, 1, [2]],
    ['the last try can’t be repeated', 'Paris', { maxattempts: 1 }, 1, [2, 'continue 2']],
  ])('%s', (_name, text, lesson, earlier, expected) => {
    expect(answer(text, lesson, earlier)).toEqual(expected);
  });

  it('each answer is shown with its response', () => {
    const choice = makePage(
      { qtype: CHOICE, qoption: 1 },
      { answer: 'one', response: 'first' },
      { answer: 'two', response: 'second' },
    );
    const { feedback } = judge(choice, { answer: [1, 2] });
    expect(feedback.replace(/<[^>]*>/g, ' ').replace(/\s+/g, ' ')).toBe(
      ' youranswer one response : first two response : second ',
    );
  });
});

describe('jumps', () => {
  it.each([
    [1, 3, true],
    [1, 9, true],
    [3, 3, false],
    [3, 1, false],
    [1, 99, false],
    [1, 0, false],
    [1, -1, true],
    [1, -9, true],
    [1, -70, false],
  ])('from page %i to %i count as a right answer: %s', (from, to, isCorrect) => {
    expect(jumptoIsCorrect(from, to, INDEX)).toBe(isCorrect);
  });

  const jump = (pageid: number, jumpto: number, calculatedjump: number) => ({
    [pageid]: { [jumpto]: { pageid, jumpto, calculatedjump } },
  });

  it.each([
    ['lead to the page that the site has calculated', 5, -60, jump(5, -60, 9), 9],
    ['stay', 5, 0, {}, 5],
    ['lead to the next page if the site has calculated none', 1, -60, {}, 2],
    ['lead to the next page if their target is deleted', 1, 99, {}, 2],
    ['lead through a cluster', 3, -1, jump(4, -80, 6), 6],
    ['end the lesson', 9, -1, {}, -9],
    ['leave a cluster that leads back into itself', 3, -1, { ...jump(4, -80, 7), ...jump(7, -80, 4) }, -9],
  ])('%s', (_name, from, to, jumps, shown) => {
    expect(findShownPage(from, to, jumps, INDEX)).toBe(shown);
  });

  it('don’t loop in a lesson that leads back into itself', () => {
    const loop = { ...INDEX, 9: { ...INDEX[9], nextpageid: 2 } };
    expect(jumptoIsCorrect(1, 99, loop)).toBe(false);
    expect(getSubpagesOf(loop, 4, [31]).map(({ id }) => id)).toEqual([5, 6]);
    expect(getSubpagesOf(loop, 9)).toHaveLength(7);
  });
});

it('a button of a content page leads on', () => {
  expect(judge(makePage({ id: 3, qtype: CONTENT }), { jumpto: '8' })).toMatchObject({
    newpageid: 8,
    buttons: [],
  });
});
