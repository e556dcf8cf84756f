import { escapeHTML } from '@providers/utils/text/escape';
import { decodeHTMLEntities } from '@providers/utils/text/html';
import { MULTIANSWER_DELIMITER } from '../../constants';
import type { AddonModLessonJudgement, AddonModLessonPagesIndex } from '../../records';
import type { AddonModLessonPageData, AddonModLessonRecord } from '../../site-functions';
import { getUserResponseMatching } from './choices';
import { takeAnswer } from './result';

/**
 * The first answer of such a page has the jump for a correct result, and the second the jump for a wrong one. The others
 * are the items with their responses.
 */
export function checkAnswerMatching(
  _lesson: AddonModLessonRecord,
  { answers: [right, wrong, ...others] }: AddonModLessonPageData,
  data: Record<string, unknown>,
  _pageIndex: AddonModLessonPagesIndex,
  result: AddonModLessonJudgement,
): void {
  // Pairs that the teacher has left empty aren't part of the question.
  const items = others.filter(({ answer }) => answer !== '');
  const given = getUserResponseMatching(data);
  const responses = items.map(({ id }) => given[id] ?? '');
  if (responses.includes('')) {
    result.noanswer = true;

    return;
  }
  const isCorrect = items.every(({ response }, index) => getText(response) === getText(responses[index]));
  const deciding = isCorrect ? right : wrong;
  takeAnswer(result, { ...deciding, response: deciding.answer }, isCorrect);
  result.studentanswer = items
    .map(({ answer }, index) => `${answer} = ${escapeHTML(responses[index])}`)
    .join(MULTIANSWER_DELIMITER);
  result.userresponse = responses.join();
}

function getText(html: string): string {
  return decodeHTMLEntities(html).trim();
}
