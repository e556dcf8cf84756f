/** What the app and a site say to each other about folders. */

export const GET_FOLDERS = 'mod_folder_get_folders_by_courses';
export const VIEW_FOLDER = 'mod_folder_view_folder';
