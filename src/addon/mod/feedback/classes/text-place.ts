import { CoreTextPlace, getActivityPlace } from '@directives/text-context';
import { AddonModFeedbackProvider } from '../providers/feedback';

/** Where the texts of a feedback belong. */
export function getTextPlace({ id }: { id: number }, courseId: number): CoreTextPlace {
  return getActivityPlace(AddonModFeedbackProvider.COMPONENT, id, courseId);
}
