import { QUESTIONS } from './bank';
import { drawQuestion } from './draw';
import { judge } from './judge';
import type { DrawnQuestion, QuestionStep, SchoolAnswers } from './question';

/** One question in one state, for the gallery. */
export interface QuestionSample {
  name: string;
  question: DrawnQuestion;
}

/** Wrong choices that replace right ones. */
const SPOILT: Record<string, string> = { 1: '2', 2: '3', 3: '2' };

type Step = Partial<QuestionStep> & { isOver?: boolean };

/** Every question of the school in every possible state, except for types that only this site has. */
export function drawSamples(root: string): QuestionSample[] {
  let slot = 0;

  const known = Object.entries(QUESTIONS).filter(([, { type }]) => type !== 'unknown');

  return known.flatMap(([name, question]) => {
    const { right, type, invalid, sample } = question;
    const answers: SchoolAnswers = right ?? (sample ? { answer: sample } : {});
    const steps: Step[] = [
      {},
      ...(type === 'multichoice' ? [{ behaviour: 'deferredcbm' }] : []),
      ...(invalid ? [invalid] : []),
      ...(type === 'description' ? [] : [{ answers }, { answers, isOver: true }]),
      ...(right
        ? [
            { answers, behaviour: 'interactive' },
            { answers: makeWrong(answers), behaviour: 'interactive', isChecked: true },
            { answers: makeWrong(answers), isOver: true, comment: '<p>Look again.</p>' },
          ]
        : []),
    ];

    return steps.map(({ isOver = false, ...step }) => ({
      name,
      question: drawQuestion(question, {
        root,
        usageId: 42,
        slot: ++slot,
        ...(type !== 'description' && { number: slot }),
        sequence: 1,
        behaviour: 'deferredfeedback',
        state: judge(question, step.answers ?? {}, isOver),
        answers: {},
        ...step,
      }),
    }));
  });
}

/** Keeps the first answer right and makes the others wrong. */
function makeWrong(answers: SchoolAnswers): SchoolAnswers {
  const [[name, value], ...others] = Object.entries(answers);
  if (!others.length) {
    return { [name]: value === '1' ? '0' : '1' };
  }
  const spoil = (right: string): string => (right.includes(',') ? '60,50' : (SPOILT[right] ?? '1'));

  return {
    [name]: value,
    ...Object.fromEntries(others.map(([other, right]) => [other, spoil(right)])),
  };
}
