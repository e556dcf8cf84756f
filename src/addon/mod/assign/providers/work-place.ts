import type { CoreSiteRequestPreSets } from '@classes/site/presets';
import type { AddonModAssignAssignmentRecord } from '../site-functions';
import type { AddonModAssignProvider } from './assign';

/** Whose work, and for which assignment. */
export interface AddonModAssignWorkPlace {
  assignid: number;
  courseid: number;
  /** Whoever hands in, or is graded. */
  userid: number;
}

/**
 * The assignment that some work is for. Where it is gone from its course, an empty one: the site has the last word then, and
 * the author gets the work back.
 */
export async function findAssignment(
  assigns: AddonModAssignProvider,
  { assignid, courseid }: AddonModAssignWorkPlace,
  siteId: string,
  preSets: CoreSiteRequestPreSets = {},
): Promise<AddonModAssignAssignmentRecord> {
  try {
    return await assigns.records.find(courseid, 'id', assignid, siteId, preSets);
  } catch (error) {
    if (error) {
      throw error;
    }

    return { id: assignid, course: courseid, name: '' } as AddonModAssignAssignmentRecord;
  }
}
