import {
  LESSON_CLUSTERJUMP,
  LESSON_EOL,
  LESSON_NEXTPAGE,
  LESSON_PAGE_BRANCHTABLE,
  LESSON_PAGE_CLUSTER,
  LESSON_PAGE_ENDOFBRANCH,
  LESSON_PAGE_ENDOFCLUSTER,
  LESSON_THISPAGE,
  TYPE_QUESTION,
  getPageKind,
} from '../../src/addon/mod/lesson/constants';
import type { SchoolModule } from '../school/courses';
import { SchoolLesson, SchoolLessonPage, makeLesson } from '../school/lessons';
import { SiteState, featureState } from '../state';
import { judge } from './judge';
import type { SchoolPageAttempt, SchoolRetake } from './retake';

/** All retakes of the school, the oldest first. */
export const getRetakes = featureState(state =>
  state
    .listModules('lesson')
    .filter(({ cmid }) => cmid === 110)
    .flatMap(module => [5, 9].map(userId => makeDone(state, module, userId))),
);

export function findOwnRetakes(state: SiteState, cmid: number, userId: number): SchoolRetake[] {
  return getRetakes(state).filter(retake => retake.cmid === cmid && retake.userId === userId);
}

export function beginRetake(state: SiteState, cmid: number, userId: number): SchoolRetake {
  const now = state.now();
  const retake: SchoolRetake = {
    cmid,
    userId,
    number: findOwnRetakes(state, cmid, userId).length,
    timeStart: now,
    timeSeen: now,
    timeFinish: 0,
    attempts: [],
  };
  getRetakes(state).push(retake);

  return retake;
}

/** Deletes all retakes of a user, as a teacher does. The next one is counted from 0 again. */
export function deleteRetakes(state: SiteState, cmid: number, userId: number): void {
  const all = getRetakes(state);
  all.splice(0, all.length, ...all.filter(retake => retake.cmid !== cmid || retake.userId !== userId));
}

/** Stores an answer to a page. Returns `undefined` if nothing was answered. */
export function takeAttempt(
  state: SiteState,
  retake: SchoolRetake,
  page: SchoolLessonPage,
  fields: Record<string, string>,
): SchoolPageAttempt | undefined {
  const lesson = makeLesson(retake.cmid);
  const isQuestion = getPageKind(page.qtype) === TYPE_QUESTION;
  const { answer, isCorrect, response } = judge(lesson, page, fields);
  if (isQuestion && response === undefined) {
    return undefined;
  }
  const attempt: SchoolPageAttempt = {
    id: state.newId(),
    pageId: page.id,
    isQuestion,
    isCorrect,
    answerId: answer?.id ?? 0,
    newPageId: 0,
    fields,
    response: response ?? '',
    time: state.now(),
  };
  retake.attempts.push(attempt);
  retake.timeSeen = attempt.time;
  const jumpTo = isQuestion ? (answer?.jumpto ?? LESSON_THISPAGE) : Number(fields['jumpto']);
  attempt.newPageId = follow(lesson, page, jumpTo, retake);

  return attempt;
}

/** Resolves a jump: to a page that is shown, or to the end. */
export function follow(
  lesson: SchoolLesson,
  page: SchoolLessonPage,
  jumpTo: number,
  retake?: SchoolRetake,
): number {
  const { pages } = lesson;
  const find = (id: number): SchoolLessonPage | undefined => pages.find(one => one.id === id);
  const target =
    jumpTo === LESSON_THISPAGE
      ? page
      : jumpTo === LESSON_NEXTPAGE
        ? find(page.nextpageid)
        : jumpTo === LESSON_CLUSTERJUMP
          ? findInCluster(pages, page, retake)
          : find(jumpTo);
  if (!target) {
    return LESSON_EOL;
  }

  return [LESSON_PAGE_CLUSTER, LESSON_PAGE_ENDOFCLUSTER, LESSON_PAGE_ENDOFBRANCH].includes(target.qtype)
    ? follow(lesson, target, target.answers[0].jumpto, retake)
    : target.id;
}

/** Points if answers have scores, otherwise the number of right answers. */
export function getScore(retake: SchoolRetake): { earned: number; total: number; answered: number } {
  const { settings, pages } = makeLesson(retake.cmid);
  const answers = retake.attempts.filter(({ isQuestion }) => isQuestion);
  if (!settings.custom) {
    const earned = answers.filter(({ isCorrect }) => isCorrect).length;

    return { earned, total: answers.length, answered: answers.length };
  }
  const answered = pages.filter(({ id }) => answers.some(({ pageId }) => pageId === id));
  const scores = answered.map(page => {
    const last = answers.findLast(({ pageId }) => pageId === page.id)!;

    return page.answers.find(({ id }) => id === last.answerId)?.score ?? 0;
  });

  return {
    earned: scores.reduce((sum, score) => sum + score, 0),
    total: answered.length,
    answered: answers.length,
  };
}

/** A percentage; null if no question was seen. */
export function getGrade(retake: SchoolRetake): number | null {
  const { earned, total } = getScore(retake);

  return total ? Math.round((1000 * earned) / total) / 10 : null;
}

/** How much of a lesson was seen, as a percentage. One page of a cluster counts for the whole cluster. */
export function getProgress({ cmid, attempts }: SchoolRetake): number {
  const { pages } = makeLesson(cmid);
  const seen = new Set(
    attempts
      .filter(({ isQuestion, isCorrect }) => !isQuestion || isCorrect)
      .map(({ pageId }) => findClusterOf(pages, pageId) ?? pageId),
  );
  const counted = pages.filter(
    ({ qtype }) => ![LESSON_PAGE_ENDOFBRANCH, LESSON_PAGE_ENDOFCLUSTER].includes(qtype),
  );

  return Math.round((100 * seen.size) / counted.length);
}

function findInCluster(
  pages: SchoolLessonPage[],
  { id }: SchoolLessonPage,
  retake?: SchoolRetake,
): SchoolLessonPage | undefined {
  const later = pages.slice(pages.findIndex(page => page.id === id) + 1);
  const end = later.findIndex(({ qtype }) => qtype === LESSON_PAGE_ENDOFCLUSTER);

  return (
    later.slice(0, end).find(page => !retake?.attempts.some(({ pageId }) => pageId === page.id)) ?? later[end]
  );
}

function findClusterOf(pages: SchoolLessonPage[], pageId: number): number | undefined {
  const before = pages.slice(
    0,
    pages.findIndex(({ id }) => id === pageId),
  );
  const edge = before.findLast(({ qtype }) =>
    [LESSON_PAGE_CLUSTER, LESSON_PAGE_ENDOFCLUSTER].includes(qtype),
  );

  return edge?.qtype === LESSON_PAGE_CLUSTER ? edge.id : undefined;
}

/** A retake that was finished yesterday, with one mistake. */
function makeDone(state: SiteState, { cmid }: SchoolModule, userId: number): SchoolRetake {
  const timeStart = state.now() - 86400;
  const attempts = makeLesson(cmid)
    .pages.filter(({ qtype }) => qtype < LESSON_PAGE_BRANCHTABLE)
    .slice(0, 2)
    .map((page, index): SchoolPageAttempt => {
      const answer = page.answers[index && userId === 5 ? 1 : 0];

      return {
        id: state.newId(),
        pageId: page.id,
        isQuestion: true,
        isCorrect: answer.jumpto !== LESSON_THISPAGE,
        answerId: answer.id,
        newPageId: page.nextpageid,
        fields: { answerid: String(answer.id) },
        response: answer.response,
        time: timeStart + 60,
      };
    });

  return {
    cmid,
    userId,
    number: 0,
    timeStart,
    timeSeen: timeStart + 240,
    timeFinish: timeStart + 240,
    attempts,
  };
}
