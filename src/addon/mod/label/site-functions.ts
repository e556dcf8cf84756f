/** The site's functions for labels. */

export const GET_LABELS = 'mod_label_get_labels_by_courses';
