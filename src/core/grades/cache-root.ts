/** How the keys of all stored answers about grades begin. */
export const GRADES_CACHE_ROOT = 'zqGrades:';
