import type { AddonModScormScoRecord } from './site-functions';

/** What the app makes of SCORM packages, be it from the answers of a site or from what waits on the device. */

export type AddonModScormValue = string | number;

/** Values by the names of their elements, as sites write them: "cmi.objectives_1.id". */
export type AddonModScormValues = Record<string, AddonModScormValue | null>;

export interface AddonModScormScoData {
  /** What was tracked. */
  userdata: AddonModScormValues;
  /** What the elements begin with when the SCO is launched. */
  defaultdata: AddonModScormValues;
}

/** What is known of one attempt, by the ids of the SCOs. */
export type AddonModScormUserData = Record<number, AddonModScormScoData>;

/** What a site has of one attempt, by the ids of the SCOs, as this device knows it. */
export type AddonModScormSnapshot = Record<
  number,
  {
    userdata: AddonModScormValues;
    defaultdata?: AddonModScormValues;
    /** What this device has sent without hearing whether it got there. */
    sent?: AddonModScormValues;
  }
>;

export interface AddonModScormLastAttempt {
  /** 0 where there is none. */
  number: number;
  offline: boolean;
}

export interface AddonModScormAttemptCount {
  /** The numbers of those on the site, from 1 on. */
  online: number[];
  /** The numbers of those on the device. Some may be on the site too. */
  offline: number[];
  /** How many different ones there are. */
  total: number;
  lastAttempt: AddonModScormLastAttempt;
}

export interface AddonModScormOrganization {
  identifier: string;
  title: string;
  sortorder: number;
}

/** An item of a package, with what an attempt has made of it. */
export interface AddonModScormTocSco extends AddonModScormScoRecord {
  /** One of the statuses of a SCO; empty for none. */
  status: string;
  /** How it was left last, such as "suspend". */
  exitvalue: string;
  score_raw: AddonModScormValue;
  isvisible: boolean;
  /** Whether its prerequisites are fulfilled. */
  prereq: boolean;
  children?: AddonModScormTocSco[];
  /** How deep it stands in the table of contents, from 0 on. */
  level?: number;
  incomplete?: boolean;
  /** Written by the views. */
  image?: AddonModScormStatusIcon;
}

export interface AddonModScormStatusIcon {
  icon: string;
  description: string;
}

/** What an entry leads to. */
export interface AddonModScormEntryMode {
  mode: string;
  attempt: number;
  newAttempt: boolean;
}

/** Data of the events of a package that is being played, and of `DATA_SENT_EVENT`. */
export interface AddonModScormEventData {
  scormId: number;
  /** Absent where the data of several SCOs was sent. */
  scoId?: number;
  attempt: number;
}
