import type { CorePageParams } from '@providers/navigator';

/**
 * What the page of a discussion is told, as far as it is known.
 *
 * @param params Those of the discussion's address.
 * @param data What a notification tells besides.
 */
export function getDiscussionParams(
  params: Record<string, string>,
  data: Record<string, any>,
  courseId?: number,
): CorePageParams {
  // The address names a post as "#p34".
  const postId = readId(data['postid']) ?? readId(params['urlHash']?.replace('p', ''));

  return {
    courseId,
    discussionId: readId(params['d']) ?? readId(data['discussionid']),
    cmId: readId(data['cmid']),
    forumId: readId(data['instance']),
    ...(postId && { postId }),
  };
}

function readId(value: unknown): number | undefined {
  return parseInt(String(value), 10) || undefined;
}
