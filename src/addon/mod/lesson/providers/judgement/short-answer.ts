import { escapeForRegex, escapeHTML } from '@providers/utils/text/escape';
import type { AddonModLessonJudgement, AddonModLessonPagesIndex } from '../../records';
import type { AddonModLessonPageData, AddonModLessonRecord } from '../../site-functions';
import { checkOtherAnswers, takeAnswer } from './result';
import { isAnswerCorrect } from './jumps';

/** A part of the text that the user has typed. */
interface Piece {
  text: string;
  /** Whether this part makes the answer wrong. */
  isWrong?: boolean;
}

/** Compares a typed text with the expected answers, which may have a wildcard or be patterns. The first match counts. */
export function checkAnswerShort(
  lesson: AddonModLessonRecord,
  pageData: AddonModLessonPageData,
  data: Record<string, unknown>,
  pageIndex: AddonModLessonPagesIndex,
  result: AddonModLessonJudgement,
): void {
  const typed = typeof data.answer === 'string' ? data.answer.trim() : '';
  if (!typed) {
    result.noanswer = true;

    return;
  }
  const { page, answers } = pageData;
  let pieces: Piece[] = [{ text: typed }];
  for (const answer of answers) {
    const isCorrect = isAnswerCorrect(lesson, page.id, answer, pageIndex);
    const found = page.qoption
      ? matchPattern(typed, answer.answer, !isCorrect)
      : matchText(typed, answer.answer) && pieces;
    if (found) {
      pieces = found;
      takeAnswer(result, answer, isCorrect);
      break;
    }
  }
  checkOtherAnswers(lesson, pageData, result);
  result.userresponse = write(pieces, text => text);
  result.studentanswer = write(pieces, escapeHTML);
}

/** The first asterisk matches any text. Case is ignored. */
function matchText(typed: string, expected: string): boolean {
  const pattern = expected
    .split(/\*(.*)/s, 2)
    .map(escapeForRegex)
    .join('.*');

  return !!expected && new RegExp(`^${pattern}$`, 'i').test(typed);
}

/**
 * Returns the typed text in parts if it matches, otherwise `undefined`.
 *
 * @param isWrong Whether the pattern belongs to a wrong answer.
 */
function matchPattern(typed: string, expected: string, isWrong: boolean): Piece[] | undefined {
  const pattern = readPattern(expected, isWrong);
  if (!pattern) {
    return undefined;
  }
  const { sign, expression } = pattern;
  if (sign === '++') {
    return findPieces(typed, expression);
  }

  return expression.test(typed) === (sign === '--') ? undefined : [{ text: typed }];
}

/**
 * Parses a pattern. With "/i" at its end, case is ignored. In wrong answers, "--" at the beginning means that the text
 * doesn't match, and "++" that it appears anywhere in the answer. Returns `undefined` for an invalid pattern, so that the
 * user can still continue.
 */
export function readPattern(
  expected: string,
  isWrong: boolean,
): { sign?: string; expression: RegExp } | undefined {
  const flags = expected.endsWith('/i') ? 'i' : '';
  const whole = flags ? expected.slice(0, -2) : expected;
  const sign = isWrong ? /^(--|\+\+)/.exec(whole)?.[0] : undefined;
  const pattern = whole.slice(sign?.length);
  try {
    return {
      sign,
      expression: sign === '++' ? new RegExp(pattern, `g${flags}`) : new RegExp(`^${pattern}$`, flags),
    };
  } catch {
    return undefined;
  }
}

function findPieces(typed: string, pattern: RegExp): Piece[] | undefined {
  const pieces: Piece[] = [];
  let end = 0;
  let isFound = false;
  for (const { 0: text, index } of typed.matchAll(pattern)) {
    isFound = true;
    if (text) {
      pieces.push({ text: typed.slice(end, index) }, { text, isWrong: true });
      end = index + text.length;
    }
  }

  return isFound ? [...pieces, { text: typed.slice(end) }] : undefined;
}

function write(pieces: readonly Piece[], writeText: (text: string) => string): string {
  return pieces
    .map(({ text, isWrong }) =>
      isWrong ? `<span class="incorrect matches">${writeText(text)}</span>` : writeText(text),
    )
    .join('');
}
