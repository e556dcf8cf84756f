import type { CoreSite } from '@classes/site';
import type { AddonModScormSnapshot, AddonModScormValues } from './records';
import type { AddonModScormRecord } from './site-functions';

/**
 * The playing of one attempt, with all that saving at once needs at hand: a package waits for the answer, and while a page closes
 * there is no time to look for anything. `startSession` of `AddonModScormProvider` makes it, and its player hands it over with
 * whatever it saves.
 */
export interface AddonModScormSession {
  /** That of the user who plays, whoever is logged in by now. */
  readonly site: CoreSite;
  readonly scorm: AddonModScormRecord;
  readonly attempt: number;
  /**
   * The player sets it while a page of the package closes. No browser asks a site then, and that is no lost connection: what is
   * saved for the site goes to the device, and to the site right afterwards.
   */
  isPageClosing: boolean;
  /** Whether it may have gone on elsewhere. Until it is clear what counts, only the device gets what is saved. */
  isHeld: boolean;
  /** Whether its user has left it for what the site has: whatever its pages still say is dropped. */
  isLeft: boolean;

  // The rest belongs to the provider.

  /** What the site has of the attempt. Absent for one that is played on the device from the beginning. */
  readonly known?: AddonModScormSnapshot;
  /** Whether the device has a copy of what the site has. */
  isOnDevice: boolean;
  /** When the site has last told how the attempt stands, in milliseconds. */
  heardAt: number;
  /** When it has last taken something, in milliseconds. */
  answeredAt: number;
  /** What parts of the attempt have come to elsewhere while their pages lay here, by the ids of the SCOs. */
  readonly elsewhere: Map<number, AddonModScormValues>;
  /** What only the device has for the moment, by the ids of the SCOs. */
  readonly kept: Map<number, AddonModScormValues>;
}
