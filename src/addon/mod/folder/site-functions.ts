/** The site's functions for folders, with their parameters and answers. */

export const GET_FOLDERS = 'mod_folder_get_folders_by_courses';
export const VIEW_FOLDER = 'mod_folder_view_folder';
