import { CoreTextPlace, getActivityPlace } from '@directives/text-context';
import { AddonModFeedbackProvider } from '../providers/feedback';

/** Returns the context for filters and links in the texts of a feedback. */
export function getTextPlace({ id }: { id: number }, courseId: number): CoreTextPlace {
  return getActivityPlace(AddonModFeedbackProvider.COMPONENT, id, courseId);
}
