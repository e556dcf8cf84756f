import { decodeHTMLEntities } from '@providers/utils/text/html';
import type { AddonModWikiSubwikiRecord } from '../site-functions';

/** Identifies a subwiki. One without pages has no id, so the wiki, user and group identify it. */
export type AddonModWikiSubwiki = Pick<AddonModWikiSubwikiRecord, 'id' | 'wikiid' | 'userid' | 'groupid'>;

/** An entry in the list of subwikis. */
export interface AddonModWikiSubwikiEntry extends Pick<
  AddonModWikiSubwikiRecord,
  'id' | 'userid' | 'groupid'
> {
  /** The name of its user or group. */
  name: string;
  groupLabel: string;
  canedit?: boolean;
}

export interface AddonModWikiSubwikiGrouping {
  /** Empty if the entries need no heading. */
  label: string;
  subwikis: AddonModWikiSubwikiEntry[];
}

/** Converts an id, which may be a text. Returns 0 for -1 and missing ids. */
export function convertToPositiveNumber(value: unknown): number {
  return Math.max(0, parseInt(String(value), 10) || 0);
}

/** Returns the subwiki of a page or a row. */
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

/** Whether a page has a title. Sites return titles as HTML, but the given one is plain text. */
export function hasTitle({ title = '' }: { title?: string }, typed: string): boolean {
  return title === typed || decodeHTMLEntities(title) === typed;
}

/** Whether two records describe the same subwiki. One of them may be older than its id. */
export function isSameSubwiki(a: Partial<AddonModWikiSubwiki>, b: Partial<AddonModWikiSubwiki>): boolean {
  const [one, other] = [toSubwiki(a), toSubwiki(b)];

  return one.id && other.id
    ? one.id === other.id
    : one.userid === other.userid && one.groupid === other.groupid;
}

/**
 * Returns the subwiki that is shown first: one in which the user can write, and preferably with pages.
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

/** @param labels The headings for groups of the user, and for other groups. */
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

/** Whether the subwiki belongs to a whole group. */
export function isOfGroup({ userid, groupid }: AddonModWikiSubwikiEntry): boolean {
  return !userid && groupid > 0;
}
