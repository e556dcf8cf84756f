import type { AddonModForumPost } from '../../providers/forum';

export type AddonModForumPostsOrder = 'flat-oldest' | 'flat-newest' | 'nested';

/** Replies stand further in with each level, up to this one: phones are narrow. */
const MAX_DEPTH = 5;

/** A post where it stands on the page. */
export interface AddonModForumPostRow {
  post: AddonModForumPost;
  depth: number;
}

/** The post with all the posts below it, each followed by the answers to it. */
export function flattenPostHierarchy(parent: AddonModForumPost): AddonModForumPost[] {
  return [parent, ...getChildren(parent).flatMap(flattenPostHierarchy)];
}

/** Hangs each post below the one that it answers, whatever their order. What answers a missing post stays at the top. */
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
