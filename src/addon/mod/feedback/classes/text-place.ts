import type { CoreTextPlace } from '@directives/text-context';
import { AddonModFeedbackProvider } from '../providers/feedback';

/** Where the texts of a feedback belong. */
export function getTextPlace({ id }: { id: number }, courseId: number): CoreTextPlace {
  const component = AddonModFeedbackProvider.COMPONENT;

  return { contextLevel: 'module', contextInstanceId: id, courseId, component, componentId: id };
}
