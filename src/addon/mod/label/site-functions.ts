import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** What the app and a site say to each other about labels. */

export const GET_LABELS = 'mod_label_get_labels_by_courses';

export interface AddonModLabelGetLabelsAnswer {
  labels: CoreCourseActivityRecord[];
}
