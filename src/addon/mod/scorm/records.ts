import type { AddonModScormScoRecord } from './site-functions';

/** The records of SCORM packages in the app, with data from the site or from the device. */

export type AddonModScormValue = string | number;

/** Values by the names of their elements on the site, such as "cmi.objectives_1.id". */
export type AddonModScormValues = Record<string, AddonModScormValue | null>;

export interface AddonModScormScoData {
  /** The tracked values. */
  userdata: AddonModScormValues;
  /** The initial values when the SCO is opened. */
  defaultdata: AddonModScormValues;
}

/** The values of an attempt, by the ids of the SCOs. */
export type AddonModScormUserData = Record<number, AddonModScormScoData>;

/** The last known values of an attempt on the site, by the ids of the SCOs. */
export type AddonModScormSnapshot = Record<
  number,
  {
    userdata: AddonModScormValues;
    defaultdata?: AddonModScormValues;
    /** Values that were sent without an answer. */
    sent?: AddonModScormValues;
  }
>;

export interface AddonModScormLastAttempt {
  /** 0 if there is none. */
  number: number;
  offline: boolean;
}

export interface AddonModScormAttemptCount {
  /** The numbers of the attempts on the site, from 1. */
  online: number[];
  /** The numbers of the attempts on the device. Some may be on the site too. */
  offline: number[];
  /** The number of different attempts. */
  total: number;
  lastAttempt: AddonModScormLastAttempt;
}

export interface AddonModScormOrganization {
  identifier: string;
  title: string;
  sortorder: number;
}

/** An item of a package with its values in an attempt. */
export interface AddonModScormTocSco extends AddonModScormScoRecord {
  /** The status of the SCO; empty if it has none. */
  status: string;
  /** How the user has left it the last time, such as "suspend". */
  exitvalue: string;
  score_raw: AddonModScormValue;
  isvisible: boolean;
  /** Whether its prerequisites are fulfilled. */
  prereq: boolean;
  children?: AddonModScormTocSco[];
  /** Its level in the table of contents, from 0. */
  level?: number;
  incomplete?: boolean;
  /** Written by the views. */
  image?: AddonModScormStatusIcon;
}

export interface AddonModScormStatusIcon {
  icon: string;
  description: string;
}

/** How an attempt is opened. */
export interface AddonModScormEntryMode {
  mode: string;
  attempt: number;
  newAttempt: boolean;
}

/** Data of the events of a package that is being played, and of `DATA_SENT_EVENT`. */
export interface AddonModScormEventData {
  scormId: number;
  /** Undefined if the values of several SCOs were sent. */
  scoId?: number;
  attempt: number;
}
