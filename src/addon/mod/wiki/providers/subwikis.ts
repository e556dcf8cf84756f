import { decodeHTMLEntities } from '@providers/utils/text/html';
import type { AddonModWikiSubwikiRecord } from '../site-functions';

/** Names a subwiki. One without a page has no id yet, and is known by its wiki, user and group. */
export type AddonModWikiSubwiki = Pick<AddonModWikiSubwikiRecord, 'id' | 'wikiid' | 'userid' | 'groupid'>;

/** A subwiki in the list from which users choose. */
export interface AddonModWikiSubwikiEntry extends Pick<
  AddonModWikiSubwikiRecord,
  'id' | 'userid' | 'groupid'
> {
  /** Of its user or group. */
  name: string;
  groupLabel: string;
  canedit?: boolean;
}

export interface AddonModWikiSubwikiGrouping {
  /** Empty for none. */
  label: string;
  subwikis: AddonModWikiSubwikiEntry[];
}

/** Ids come as texts too, and as -1 or nothing for none. */
export function convertToPositiveNumber(value: unknown): number {
  return Math.max(0, parseInt(String(value), 10) || 0);
}

/** The subwiki of something that belongs to it. */
export function getSubwikiOf({
  subwikiid,
  ...place
}: Omit<AddonModWikiSubwiki, 'id'> & { subwikiid: number }): AddonModWikiSubwiki {
  return toSubwiki({ ...place, id: subwikiid });
}

export function toSubwiki({
  id,
  wikiid,
  userid,
  groupid,
}: Partial<AddonModWikiSubwiki>): AddonModWikiSubwiki {
  return {
    id: convertToPositiveNumber(id),
    wikiid: convertToPositiveNumber(wikiid),
    userid: convertToPositiveNumber(userid),
    groupid: convertToPositiveNumber(groupid),
  };
}

/** Whether a page has a title that somebody has typed. Sites send titles as HTML. */
export function hasTitle({ title = '' }: { title?: string }, typed: string): boolean {
  return title === typed || decodeHTMLEntities(title) === typed;
}

/** Whether two names mean the same subwiki of a wiki. One may be from before it had an id. */
export function isSameSubwiki(a: Partial<AddonModWikiSubwiki>, b: Partial<AddonModWikiSubwiki>): boolean {
  const [one, other] = [toSubwiki(a), toSubwiki(b)];

  return one.id && other.id
    ? one.id === other.id
    : one.userid === other.userid && one.groupid === other.groupid;
}

/**
 * Chooses the subwiki that is shown first: where the user writes, if possible one that has pages.
 *
 * @param entries In the order of the list.
 */
export function chooseSubwiki(
  entries: readonly AddonModWikiSubwikiEntry[],
  userId: number,
): AddonModWikiSubwikiEntry | undefined {
  const editable = entries.filter(({ canedit }) => canedit);
  const own = editable.filter(({ id, userid, groupid }) =>
    userid > 0 ? userid === userId : groupid > 0 || id > 0,
  );

  return own.find(({ id }) => id > 0) ?? own[0] ?? editable[0] ?? entries[0];
}

/** @param labels What the groups are called that the user is in, and the others. */
export function groupSubwikis(
  entries: readonly AddonModWikiSubwikiEntry[],
  labels: { own: string; others: string },
): AddonModWikiSubwikiGrouping[] {
  if (entries.some(({ userid, groupid }) => userid && groupid)) {
    return Array.from(new Set(entries.map(({ groupid }) => groupid)), id => {
      const subwikis = entries.filter(({ groupid }) => groupid === id);

      return { label: subwikis[0].groupLabel, subwikis };
    });
  }
  if (!entries.some(isOfGroup)) {
    return [{ label: '', subwikis: [...entries] }];
  }

  return [
    { label: '', subwikis: entries.filter(({ canedit }) => canedit === undefined) },
    { label: labels.own, subwikis: entries.filter(({ canedit }) => canedit) },
    { label: labels.others, subwikis: entries.filter(({ canedit }) => canedit === false) },
  ].filter(({ subwikis }) => subwikis.length);
}

/** Whether a group writes there together. */
export function isOfGroup({ userid, groupid }: AddonModWikiSubwikiEntry): boolean {
  return !userid && groupid > 0;
}
