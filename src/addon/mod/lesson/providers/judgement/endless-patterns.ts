import { LESSON_PAGE_SHORTANSWER } from '../../constants';
import type { AddonModLessonAnswerRecord, AddonModLessonPageData } from '../../site-functions';
import type { PatternTrial } from './pattern-trial';
import { readPattern } from './short-answer';

/** A pattern that matches no text. */
const NOTHING = '(?!)';
/**
 * Length of a tick in milliseconds. Waiting for ticks and not for a time means that the app's own work isn't counted as
 * the pattern's.
 */
const TICK = 100;
/** Number of ticks after which a pattern counts as endless. */
const PATIENCE = 10;
/** Number of ticks to wait for the worker to start. If it doesn't start, the patterns aren't checked. */
const START_PATIENCE = 50;

/**
 * With some texts, certain patterns would keep the browser busy for ever and block the app. This replaces such patterns
 * with one that matches nothing, before the answer is checked.
 */
export async function leaveOutEndless(
  pageData: AddonModLessonPageData,
  typed: unknown,
): Promise<AddonModLessonPageData> {
  const { page, answers } = pageData;
  if (page.qtype !== LESSON_PAGE_SHORTANSWER || !page.qoption || typeof typed !== 'string') {
    return pageData;
  }
  let rest = answers.flatMap(answer => {
    const pattern = readPattern(answer.answer, true)?.expression;

    return pattern ? { answer, pattern } : [];
  });
  const endless = new Set<AddonModLessonAnswerRecord>();
  while (rest.length) {
    const found = await findEndless({ text: typed.trim(), patterns: rest.map(({ pattern }) => pattern) });
    if (found === undefined) {
      break;
    }
    endless.add(rest[found].answer);
    rest = rest.slice(found + 1);
  }

  return {
    ...pageData,
    answers: answers.map(answer => (endless.has(answer) ? { ...answer, answer: NOTHING } : answer)),
  };
}

/** Returns the index of the first pattern that doesn't finish in time. */
function findEndless(trial: PatternTrial): Promise<number | undefined> {
  return new Promise(resolve => {
    const worker = new Worker(new URL('workers/patterns.js', document.baseURI));
    let current: number | undefined;
    let ticks = 0;
    const end = (found?: number): void => {
      clearInterval(timer);
      worker.terminate();
      resolve(found);
    };
    const timer = setInterval(() => {
      if (++ticks > (current === undefined ? START_PATIENCE : PATIENCE)) {
        end(current);
      }
    }, TICK);
    worker.addEventListener('message', ({ data }: MessageEvent<number>) => {
      current = data;
      ticks = 0;
      if (current === trial.patterns.length) {
        end();
      }
    });
    worker.addEventListener('error', () => end());
    worker.postMessage(trial);
  });
}
