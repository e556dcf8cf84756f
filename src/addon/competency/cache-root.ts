/** Prefix of the keys of all cached answers about competencies. */
export const COMPETENCY_CACHE_ROOT = 'zqaCompetency:';
