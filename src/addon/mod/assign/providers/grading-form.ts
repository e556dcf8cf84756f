import { CoreInterceptor } from '@classes/interceptor';
import type { AddonModAssignSaveGradeParams } from '../site-functions';

/** The data that the site's own form for grades would send, as JSON. */
export function writeGradingForm(
  {
    assignmentid: _id,
    userid,
    plugindata,
    ...fields
  }: Omit<AddonModAssignSaveGradeParams, 'grade'> & { grade: number | '' },
  outcomes: Record<string, number>,
): string {
  const chosen = Object.entries(outcomes).map(([id, value]) => [`outcome_${id}`, { [userid]: value }]);

  return JSON.stringify(
    CoreInterceptor.serialize({ ...fields, ...plugindata, ...Object.fromEntries(chosen) }),
  );
}
