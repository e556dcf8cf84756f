import type { CoreWSWarning } from '@providers/site-functions';

// The name of the function, its parameters and the structure of its answer are assumptions that haven't been checked with
// a real site.

export const GET_USER_BADGES = 'core_badges_get_user_badges';

export interface AddonBadgesGetParams {
  userid: number;
  /** 0 for the badges of the site. */
  courseid: number;
}

export interface AddonBadgesAnswer {
  badges: AddonBadgesBadgeRecord[];
  warnings: CoreWSWarning[];
}

/** A badge that a user has earned. Times are in Unix seconds. */
export interface AddonBadgesBadgeRecord {
  name: string;
  /** Identifies this award. Other users with the same badge have other hashes. */
  uniquehash: string;
  /** Address of its picture. */
  badgeurl?: string;
  dateissued?: number;
  /** If it is missing or 0, the badge never expires. */
  dateexpire?: number | null;
  issuername?: string;
  /** An email address. */
  issuercontact?: string;
  version?: string;
  language?: string;
  description?: string;
  imageauthorname?: string;
  imageauthoremail?: string;
  imageauthorurl?: string;
  imagecaption?: string;
  endorsement?: AddonBadgesEndorsement;
  relatedbadges?: { name: string }[];
  alignment?: { targetname: string; targeturl: string }[];
}

/** The endorsement of a badge by another organisation. */
export interface AddonBadgesEndorsement {
  issuername?: string;
  issueremail?: string;
  issuerurl?: string;
  dateissued?: number;
  /** An address. */
  claimid?: string;
  claimcomment?: string;
}
