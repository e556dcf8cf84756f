import { escapeForRegex } from '@providers/utils/text/escape';

/** Matches the addresses of a page for one type of module, if they have one of the given id parameters. */
export function getModulePagePattern(modName: string, page: string, params: string[]): RegExp {
  const names = params.map(escapeForRegex).join('|');

  return new RegExp(`/mod/${escapeForRegex(modName)}/${page}\\.php.*[?&](${names})=\\d+`);
}

/** The course in which the link was found, or the one in its parameters. */
export function findCourseId(params: Record<string, string>, courseId?: number): number | undefined {
  return courseId || Number(params['courseid'] || params['cid']) || undefined;
}
