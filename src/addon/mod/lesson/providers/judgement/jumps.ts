import {
  LESSON_CLUSTERJUMP,
  LESSON_EOL,
  LESSON_NEXTPAGE,
  LESSON_PAGE_CLUSTER,
  LESSON_PAGE_ENDOFBRANCH,
  LESSON_PAGE_ENDOFCLUSTER,
  LESSON_RANDOMPAGE,
  LESSON_UNSEENBRANCHPAGE,
} from '../../constants';
import type { AddonModLessonJumpsIndex, AddonModLessonPagesIndex } from '../../records';
import type {
  AddonModLessonAnswerRecord,
  AddonModLessonPageItem,
  AddonModLessonPageRecord,
  AddonModLessonRecord,
} from '../../site-functions';

/** Jumps that count as correct. */
const CORRECT_JUMPS = [
  LESSON_NEXTPAGE,
  LESSON_UNSEENBRANCHPAGE,
  LESSON_RANDOMPAGE,
  LESSON_CLUSTERJUMP,
  LESSON_EOL,
];

/** These pages are never shown: they lead to another one. */
const PASSED_PAGES = [LESSON_PAGE_ENDOFBRANCH, LESSON_PAGE_CLUSTER, LESSON_PAGE_ENDOFCLUSTER];

export function createPagesIndex(pageList: readonly AddonModLessonPageItem[]): AddonModLessonPagesIndex {
  return Object.fromEntries(pageList.map(({ page }) => [page.id, page]));
}

/** Returns the pages after the given one, up to the first whose type is in `ends`. */
export function getSubpagesOf(
  pages: AddonModLessonPagesIndex,
  pageId: number,
  ends: readonly number[] = [],
): AddonModLessonPageRecord[] {
  const after = getIdsAfter(pages, pageId).flatMap(id => pages[id] ?? []);
  const end = after.findIndex(({ qtype }) => ends.includes(qtype));

  return end < 0 ? after : after.slice(0, end);
}

/** Returns the page to which a jump leads. The site returns the targets of most jumps with the lesson. */
export function getNewPageId(pageId: number, jumpTo: number, jumps: AddonModLessonJumpsIndex): number {
  return jumps[pageId]?.[jumpTo]?.calculatedjump ?? (jumpTo || pageId);
}

/**
 * Returns the page that is shown after a jump. Clusters and the ends of branches are skipped. If the page is missing, the
 * next one is shown, so that a faulty lesson can be finished.
 */
export function findShownPage(
  pageId: number,
  jumpTo: number,
  jumps: AddonModLessonJumpsIndex,
  pageIndex: AddonModLessonPagesIndex,
): number {
  const lead = (from: number, jump: number): number => {
    const next = pageIndex[from]?.nextpageid;
    const id = getNewPageId(from, jump, jumps);

    return [id, next].find(one => one === LESSON_EOL || one in pageIndex) ?? LESSON_EOL;
  };
  const passed: number[] = [];
  let id = lead(pageId, jumpTo);
  while (PASSED_PAGES.includes(pageIndex[id]?.qtype)) {
    if (passed.includes(id)) {
      return LESSON_EOL;
    }
    passed.push(id);
    id = lead(id, Number(Object.keys(jumps[id] ?? {})[0] ?? LESSON_NEXTPAGE));
  }

  return id;
}

export function isAnswerCorrect(
  { custom }: AddonModLessonRecord,
  pageId: number,
  { score, jumpto }: AddonModLessonAnswerRecord,
  pageIndex: AddonModLessonPagesIndex,
): boolean {
  return custom ? score > 0 : jumptoIsCorrect(pageId, jumpto, pageIndex);
}

/** Returns whether a jump leads forward in the lesson, which counts as a correct answer. */
export function jumptoIsCorrect(
  pageId: number,
  jumpTo: number,
  pageIndex: AddonModLessonPagesIndex,
): boolean {
  return !!jumpTo && (CORRECT_JUMPS.includes(jumpTo) || getIdsAfter(pageIndex, pageId).includes(jumpTo));
}

/**
 * Returns the ids of the later pages in the order of the lesson. Stops at a missing page, or if a page leads back to an
 * earlier one.
 */
function getIdsAfter(pages: AddonModLessonPagesIndex, pageId: number): number[] {
  const ids = new Set<number>();
  let next = pages[pageId]?.nextpageid;
  while (next && next !== pageId && !ids.has(next)) {
    ids.add(next);
    next = pages[next]?.nextpageid;
  }

  return [...ids];
}
