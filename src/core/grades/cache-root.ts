/** Prefix of the keys of all cached answers about grades. */
export const GRADES_CACHE_ROOT = 'zqGrades:';
