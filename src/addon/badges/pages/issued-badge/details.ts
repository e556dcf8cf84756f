import type { AddonBadgesBadgeRecord, AddonBadgesEndorsement } from '../../site-functions';
import { hasExpired } from '../../expiry';

/** A section of the page. Headings, labels and notes are translation keys. */
export interface Group {
  heading: string;
  rows: Row[];
}

/** A row without text and note isn't shown. */
export interface Row {
  label?: string;
  text?: string;
  /** Whether filters of the site may change the text. */
  isFiltered?: boolean;
  /** Makes the text a link to this address. */
  href?: string;
  /** Shown after the text, or instead of it. */
  note?: string;
}

/**
 * Returns the sections of the page about a badge, in their order.
 *
 * @param now Unix seconds.
 * @param writeDate Formats a time in Unix seconds.
 */
export function describeBadge(
  badge: AddonBadgesBadgeRecord,
  recipient: string | undefined,
  course: string | undefined,
  now: number,
  writeDate: (time: number) => string,
): Group[] {
  const { alignment, endorsement, relatedbadges } = badge;
  const date = (time?: number | null): string | undefined => (time ? writeDate(time) : undefined);

  const groups: Group[] = [
    { heading: 'addon.badges.recipientdetails', rows: [{ label: 'core.name', text: recipient }] },
    {
      heading: 'addon.badges.issuerdetails',
      rows: [
        { label: 'addon.badges.issuername', text: badge.issuername },
        mail('addon.badges.contact', badge.issuercontact),
      ],
    },
    {
      heading: 'addon.badges.badgedetails',
      rows: [
        { label: 'addon.badges.badgename', text: badge.name },
        { label: 'addon.badges.version', text: badge.version },
        { label: 'addon.badges.language', text: badge.language },
        { label: 'core.description', text: badge.description },
        { label: 'addon.badges.imageauthorname', text: badge.imageauthorname },
        mail('addon.badges.imageauthoremail', badge.imageauthoremail),
        link('addon.badges.imageauthorurl', badge.imageauthorurl),
        { label: 'addon.badges.imagecaption', text: badge.imagecaption },
        { label: 'core.course', text: course, isFiltered: true },
      ],
    },
    {
      heading: 'addon.badges.issuancedetails',
      rows: [
        { label: 'addon.badges.dateawarded', text: date(badge.dateissued) },
        {
          label: 'addon.badges.expirydate',
          text: date(badge.dateexpire),
          note: hasExpired(badge, now) ? 'addon.badges.warnexpired' : undefined,
        },
      ],
    },
    ...(endorsement
      ? [{ heading: 'addon.badges.bendorsement', rows: describeEndorsement(endorsement, date) }]
      : []),
    ...(relatedbadges
      ? [
          {
            heading: 'addon.badges.relatedbages',
            rows: orNote(
              relatedbadges.map(({ name }) => ({ text: name })),
              'addon.badges.norelated',
            ),
          },
        ]
      : []),
    ...(alignment
      ? [
          {
            heading: 'addon.badges.alignment',
            rows: orNote(
              alignment.map(({ targetname, targeturl }) => ({ text: targetname, href: targeturl })),
              'addon.badges.noalignment',
            ),
          },
        ]
      : []),
  ];

  return groups
    .map(({ heading, rows }) => ({ heading, rows: rows.filter(({ text, note }) => text || note) }))
    .filter(({ rows }) => rows.length);
}

function describeEndorsement(
  endorsement: AddonBadgesEndorsement,
  date: (time?: number) => string | undefined,
): Row[] {
  return [
    { label: 'addon.badges.issuername', text: endorsement.issuername },
    mail('addon.badges.issueremail', endorsement.issueremail),
    link('addon.badges.issuerurl', endorsement.issuerurl),
    { label: 'addon.badges.dateawarded', text: date(endorsement.dateissued) },
    link('addon.badges.claimid', endorsement.claimid),
    { label: 'addon.badges.claimcomment', text: endorsement.claimcomment },
  ];
}

function mail(label: string, address?: string): Row {
  return { label, text: address, href: `mailto:${address}` };
}

function link(label: string, address?: string): Row {
  return { label, text: address, href: address };
}

function orNote(rows: Row[], note: string): Row[] {
  return rows.length ? rows : [{ note }];
}
