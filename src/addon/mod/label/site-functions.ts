/** What the app and a site say to each other about labels. */

export const GET_LABELS = 'mod_label_get_labels_by_courses';
