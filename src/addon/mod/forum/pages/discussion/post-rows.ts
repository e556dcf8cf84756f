import type { AddonModForumPost } from '../../providers/forum';

export type AddonModForumPostsOrder = 'flat-oldest' | 'flat-newest' | 'nested';

/** Replies are indented up to this level, because phones are narrow. */
const MAX_DEPTH = 5;

/** A post and its level of indentation. */
export interface AddonModForumPostRow {
  post: AddonModForumPost;
  depth: number;
}

/** Returns the post and all replies below it, each followed by its own replies. */
export function flattenPostHierarchy(parent: AddonModForumPost): AddonModForumPost[] {
  return [parent, ...getChildren(parent).flatMap(flattenPostHierarchy)];
}

/**
 * Adds each post to the children of the one it answers; the posts may be in any order. Replies to a missing post stay at
 * the top level.
 */
export function nestPosts(posts: AddonModForumPost[], startingPostId?: number | false): AddonModForumPost[] {
  const byId = new Map(posts.map(post => [post.id, post]));
  posts.forEach(post => (post.children = []));

  return posts.filter(post => {
    const parent = post.parent === startingPostId ? undefined : byId.get(post.parent);
    (parent?.children as AddonModForumPost[] | undefined)?.push(post);

    return !parent;
  });
}

export function makeRows(posts: AddonModForumPost[], depth = 0): AddonModForumPostRow[] {
  return posts.flatMap(post => [
    { post, depth: Math.min(depth, MAX_DEPTH) },
    ...makeRows(getChildren(post), depth + 1),
  ]);
}

function getChildren({ children = [] }: AddonModForumPost): AddonModForumPost[] {
  return children as AddonModForumPost[];
}
