/** How the keys of all stored answers about competencies begin. */
export const COMPETENCY_CACHE_ROOT = 'zqaCompetency:';
