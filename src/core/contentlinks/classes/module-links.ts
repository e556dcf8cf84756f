import { escapeForRegex } from '@providers/utils/text/escape';

/** The addresses of a page of one type of module, with one of some parameters that hold an id. */
export function getModulePagePattern(modName: string, page: string, params: string[]): RegExp {
  const names = params.map(escapeForRegex).join('|');

  return new RegExp(`/mod/${escapeForRegex(modName)}/${page}\\.php.*[?&](${names})=\\d+`);
}

/** The course that a link was found in, or else the one that it names. */
export function findCourseId(params: Record<string, string>, courseId?: number): number | undefined {
  return courseId || Number(params['courseid'] || params['cid']) || undefined;
}
