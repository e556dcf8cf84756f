import { LESSON_PAGE_CLUSTER, LESSON_PAGE_ENDOFBRANCH, LESSON_PAGE_ENDOFCLUSTER } from '../../constants';
import type { AddonModLessonPagesIndex } from '../../records';
import type { AddonModLessonPageRecord } from '../../site-functions';
import { getSubpagesOf } from './jumps';

/**
 * Calculates the progress in a lesson in percent. @param seen The ids of pages that were viewed, or answered correctly.
 */
export function computeProgress(pages: AddonModLessonPagesIndex, seen: readonly number[]): number {
  const validPages: Record<number, number> = {};
  const viewed = [...new Set(seen)];
  const passed: number[] = [];
  let id = findFirstPage(pages)?.id ?? 0;
  while (pages[id] && !passed.includes(id)) {
    passed.push(id);
    id = validPageAndView(pages, pages[id], validPages, viewed);
  }
  const total = Object.keys(validPages).length;

  return total ? Math.min(100, Math.round((100 * viewed.length) / total)) : 0;
}

/** Returns the page that doesn't follow any other. */
export function findFirstPage(pages: AddonModLessonPagesIndex): AddonModLessonPageRecord | undefined {
  const all = Object.values(pages);
  const later = all.map(({ nextpageid }) => nextpageid);

  return all.find(({ id }) => !later.includes(id)) ?? all[0];
}

/**
 * Adds a page to those that count, and returns the id of the next one. For a cluster, one viewed page counts for all of
 * them.
 */
export function validPageAndView(
  pages: AddonModLessonPagesIndex,
  { id, qtype, nextpageid }: AddonModLessonPageRecord,
  validPages: Record<number, number>,
  viewedPagesIds: number[],
): number {
  if (![LESSON_PAGE_ENDOFCLUSTER, LESSON_PAGE_ENDOFBRANCH].includes(qtype)) {
    validPages[id] = 1;
  }
  if (qtype === LESSON_PAGE_CLUSTER) {
    for (const subpage of getSubpagesOf(pages, id, [LESSON_PAGE_ENDOFCLUSTER])) {
      const place = viewedPagesIds.indexOf(subpage.id);
      if (place >= 0) {
        viewedPagesIds.splice(place, 1);
        if (!viewedPagesIds.includes(id)) {
          viewedPagesIds.push(id);
        }
      }
    }
  }

  return nextpageid;
}
