import type { CoreCommentsList } from '../site-functions';

/** Identifies the comments on one item, like `CoreCommentsList`. The area may be empty. */
export type CoreCommentsTarget = [
  contextLevel: string,
  instanceId: number,
  component: string,
  itemId: number,
  area: string,
];

export function toList([
  contextlevel,
  instanceid,
  component,
  itemid,
  area,
]: CoreCommentsTarget): CoreCommentsList {
  // Parameters of pages may be strings.
  return {
    contextlevel,
    instanceid: Number(instanceid),
    component,
    itemid: Number(itemid),
    area: area || '',
  };
}

export function toTarget({
  contextlevel,
  instanceid,
  component,
  itemid,
  area,
}: CoreCommentsList): CoreCommentsTarget {
  return [contextlevel, instanceid, component, itemid, area];
}
