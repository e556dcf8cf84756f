import { LESSON_PAGE_SHORTANSWER } from '../../constants';
import type { AddonModLessonAnswerRecord, AddonModLessonPageData } from '../../site-functions';
import type { PatternTrial } from './pattern-trial';
import { readPattern } from './short-answer';

/** Fits no text. */
const NOTHING = '(?!)';
/** Time is counted in these, in milliseconds: while the app itself is busy, none of it is the pattern's. */
const TICK = 100;
/** How many ticks a pattern may take… */
const PATIENCE = 10;
/** …and the worker until it begins. Without it, the patterns are trusted. */
const START_PATIENCE = 50;

/**
 * Some patterns take a browser for ever with some texts, and the app would stand still. Takes them out of a page, before it
 * compares what was typed: they fit nothing.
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

/** Gives the number of the first pattern that doesn't come to an end. */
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
