import {
  LESSON_OTHER_ANSWERS,
  LESSON_PAGE_ESSAY,
  LESSON_PAGE_MATCHING,
  LESSON_PAGE_NUMERICAL,
  LESSON_PAGE_SHORTANSWER,
  LESSON_THISPAGE,
} from '../../src/addon/mod/lesson/constants';
import type { AddonModLessonAnswerRecord } from '../../src/addon/mod/lesson/site-functions';
import type { SchoolLesson, SchoolLessonPage } from '../school/lessons';

interface Verdict {
  /** The answer that decides which page is next. */
  answer?: AddonModLessonAnswerRecord;
  isCorrect: boolean;
  /** `undefined` if nothing was answered. */
  response?: string;
}

/** Judges the fields of a page's form. */
export function judge(
  { settings }: SchoolLesson,
  { qtype, qoption, answers }: SchoolLessonPage,
  fields: Record<string, string>,
): Verdict {
  const isRight = ({ score, jumpto }: AddonModLessonAnswerRecord): boolean =>
    settings.custom ? score > 0 : jumpto !== LESSON_THISPAGE;
  const decide = (answer?: AddonModLessonAnswerRecord): Verdict => ({
    answer,
    isCorrect: !!answer && isRight(answer),
    response: answer?.response ?? '',
  });
  const typed = (fields['answer'] ?? fields['answer[text]'] ?? '').trim();
  const others = answers.find(({ answer }) => answer.includes(LESSON_OTHER_ANSWERS));
  const nothing: Verdict = { isCorrect: false };
  switch (qtype) {
    case LESSON_PAGE_ESSAY:
      return typed ? { answer: answers[0], isCorrect: false, response: '' } : nothing;
    case LESSON_PAGE_SHORTANSWER:
      return typed ? decide(answers.find(({ answer }) => fits(answer, typed, !!qoption)) ?? others) : nothing;
    case LESSON_PAGE_NUMERICAL:
      return Number.isNaN(parseFloat(typed))
        ? nothing
        : decide(answers.find(({ answer }) => isInRange(answer, parseFloat(typed))) ?? others);
    case LESSON_PAGE_MATCHING: {
      const [right, wrong, ...items] = answers;
      const given = items.map(({ id }) => fields[`response[${id}]`]);
      const answer = items.every(({ response }, index) => response === given[index]) ? right : wrong;

      return given.every(Boolean)
        ? { answer, isCorrect: answer === right, response: answer.answer }
        : nothing;
    }
    default: {
      const chosen = answers.filter(({ id }) =>
        qoption ? fields[`answer[${id}]`] : Number(fields['answerid']) === id,
      );
      const isWhole = !qoption || answers.filter(isRight).length === chosen.length;

      return chosen.length
        ? decide(
            isWhole ? (chosen.find(one => !isRight(one)) ?? chosen[0]) : answers.find(one => !isRight(one)),
          )
        : nothing;
    }
  }
}

function fits(expected: string, typed: string, isPattern: boolean): boolean {
  const pattern = isPattern
    ? expected.replace(/\/i$/, '')
    : expected.replace(/[.+?^${}()|[\]\\]/g, '\\$&').replace('*', '.*');

  return new RegExp(`^${pattern}$`, 'i').test(typed);
}

function isInRange(range: string, number: number): boolean {
  const [from, to = from] = range.split(':').map(parseFloat);

  return from <= number && number <= to;
}
