import { LESSON_PAGE_CLUSTER, LESSON_PAGE_ENDOFBRANCH, LESSON_PAGE_ENDOFCLUSTER } from '../../constants';
import type { AddonModLessonPagesIndex } from '../../records';
import type { AddonModLessonPageRecord } from '../../site-functions';
import { getSubpagesOf } from './jumps';

/** How much of a lesson somebody has seen, from 0 to 100. @param seen Pages that were read, or answered correctly. */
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

/** The one that comes after no other. */
function findFirstPage(pages: AddonModLessonPagesIndex): AddonModLessonPageRecord | undefined {
  const all = Object.values(pages);
  const later = all.map(({ nextpageid }) => nextpageid);

  return all.find(({ id }) => !later.includes(id)) ?? all[0];
}

/** Counts a page, and gives the id of the next one. One page of a cluster counts for all of them. */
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
