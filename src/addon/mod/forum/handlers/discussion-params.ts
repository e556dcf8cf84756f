import type { CorePageParams } from '@providers/navigator';

/**
 * Returns the parameters for the page of a discussion, as far as they are known.
 *
 * @param params The parameters of the discussion's address.
 * @param data Further data from a notification.
 */
export function getDiscussionParams(
  params: Record<string, string>,
  data: Record<string, any>,
  courseId?: number,
): CorePageParams {
  // The address has the post's id in its hash, as "#p34".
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
