import { inject } from '@angular/core';
import type { CoreSite } from '@classes/site';
import { CoreIgnoredAnswers, getPreSetsWithout } from '@classes/site/presets';
import { CoreCourseStoredAnswers } from '@core/course/classes/stored-answers';
import { CoreEventsProvider } from '@providers/events';
import { timeoutPromise } from '@providers/utils/async';
import { clone } from '@providers/utils/utils/clone';
import { RESULTS, isWorse } from '../classes/sco-values';
import { COMPONENT, DATA_SENT_EVENT, SCORE, STATUS } from '../constants';
import type { AddonModScormSession } from '../session';
import type {
  AddonModScormEventData,
  AddonModScormScoData,
  AddonModScormSnapshot,
  AddonModScormUserData,
  AddonModScormValue,
  AddonModScormValues,
} from '../records';
import {
  AddonModScormDataEntry,
  AddonModScormRecord,
  AddonModScormScoRecord,
  AddonModScormTracksParams,
  AddonModScormUserDataAnswer,
  AddonModScormUserDataParams,
  GET_USER_DATA,
  SAVE_TRACKS,
} from '../site-functions';
import { AddonModScormOfflineProvider } from './offline';
import { isUntouched } from './snapshots';
import { addTracking, isIncomplete } from './toc';

/** Milliseconds in which nobody finishes an attempt on another device. */
const ALONE = 120_000;
/** Milliseconds in which a line that has just carried something doesn't die. */
const LIVELY = 5000;
/** Milliseconds that a silent site gets before a part begins with what is known of it. */
const PATIENCE = 5000;

/** What is tracked of attempts: how it is read, and how it gets to the site or onto the device. */
export abstract class AddonModScormTracks extends CoreCourseStoredAnswers {
  private readonly events = inject(CoreEventsProvider);
  protected readonly offline = inject(AddonModScormOfflineProvider);

  protected abstract getAllScos(scormId: number, siteId?: string): Promise<AddonModScormScoRecord[]>;

  /** Begins the key of whatever is stored of a package's attempts. */
  getScormUserDataCommonCacheKey(scormId: number): string {
    return `${COMPONENT}:userdata:${scormId}`;
  }

  getScormUserDataCacheKey(scormId: number, attempt: number): string {
    return `${this.getScormUserDataCommonCacheKey(scormId)}:${attempt}`;
  }

  /** @param scos Those of the package, where they are known. Only an attempt on the device needs them. */
  async getScormUserData(
    scormId: number,
    attempt: number,
    scos?: readonly AddonModScormScoRecord[],
    offline = false,
    ignoreCache?: CoreIgnoredAnswers,
    siteId?: string,
  ): Promise<AddonModScormUserData> {
    if (!offline) {
      return this.getScormUserDataOnline(scormId, attempt, ignoreCache, siteId);
    }
    const items = scos ?? (await this.getAllScos(scormId, siteId));

    return this.offline.getScormUserData(scormId, attempt, items, siteId);
  }

  async getScormUserDataOnline(
    scormId: number,
    attempt: number,
    ignoreCache: CoreIgnoredAnswers = false,
    siteId?: string,
  ): Promise<AddonModScormUserData> {
    const site = await this.sites.getSite(siteId);
    const params: AddonModScormUserDataParams = { scormid: scormId, attempt };
    const { data } = await site.read<AddonModScormUserDataAnswer>(GET_USER_DATA, params, {
      cacheKey: this.getScormUserDataCacheKey(scormId, attempt),
      ...getPreSetsWithout(ignoreCache),
    });

    return Object.fromEntries(
      data.map(({ scoid, userdata, defaultdata }) => [
        scoid,
        { userdata: toValues(userdata), defaultdata: toValues(defaultdata) },
      ]),
    );
  }

  /**
   * Begins to play an attempt. Everything that is saved in it gets the result.
   *
   * @param userData What the runtime begins with.
   * @param offline Whether the attempt is one on the device.
   */
  async startSession(
    scorm: AddonModScormRecord,
    attempt: number,
    userData: AddonModScormUserData,
    offline = false,
    siteId?: string,
  ): Promise<AddonModScormSession> {
    const site = await this.sites.getSite(siteId);

    return makeSession(site, scorm, attempt, offline ? undefined : this.offline.removeDefaultData(userData));
  }

  /**
   * Saves what was tracked of a SCO. Fails when that hasn't been done.
   *
   * @param offline Whether it goes into the attempt on the device.
   * @param session That in which it was tracked. Without it, the current site is meant.
   */
  async saveTracks(
    scoId: number,
    attempt: number,
    tracks: readonly AddonModScormDataEntry[],
    scorm: AddonModScormRecord,
    offline = false,
    session?: AddonModScormSession,
  ): Promise<void> {
    const place = session ?? makeSession(await this.sites.getSite(), scorm, attempt);
    if (offline) {
      place.kept.clear();
      await Promise.all([
        this.offline.keepAttempt(place),
        ...tracks.map(({ element, value }) =>
          this.offline.insertTrack(
            scorm.id,
            scoId,
            attempt,
            element,
            value,
            !!scorm.forcecompleted,
            undefined,
            place.site.getId(),
          ),
        ),
      ]);
    } else {
      const values = toValues(tracks);
      noteSent(place, scoId, values);
      await this.sendTracks(scorm.id, scoId, attempt, values, place.site);
      noteTaken(place, scoId, values);
    }
  }

  /**
   * The same for a package, which goes on when it has the answer. While a page of it closes, no browser asks a site: then the
   * device keeps it, and the site gets it right afterwards.
   *
   * @param userData What all SCOs hold at the moment, by their ids.
   * @returns Whether it is saved.
   */
  saveTracksSync(
    scoId: number,
    attempt: number,
    tracks: readonly AddonModScormDataEntry[],
    scorm: AddonModScormRecord,
    offline = false,
    userData: Record<number, AddonModScormValues> = {},
    session?: AddonModScormSession,
  ): boolean {
    const site = session?.site ?? this.sites.getCurrentSite();
    if (!site) {
      return false;
    }
    const place = session ?? makeSession(site, scorm, attempt);
    if (place.isLeft) {
      return true;
    }
    const values = leaveOutWorse(toValues(tracks), place.elsewhere.get(scoId));
    if (!offline && !place.isPageClosing && !place.isHeld) {
      if (place.known && Date.now() - place.answeredAt > LIVELY) {
        noteSent(place, scoId, values);
        this.offline.keepWhileSending(place, scoId, values);
      }
      const isSent = this.sendAtOnce(place, scoId, values);
      if (isSent) {
        this.removeCopy(place);
      }

      return isSent;
    }
    if (offline) {
      // The whole attempt waits there from now on. Sent by itself, a part of it would take the rest along.
      place.kept.clear();
    } else {
      place.kept.set(scoId, { ...place.kept.get(scoId), ...values });
      // The app may be ended before it hears that the site has it.
      noteSent(place, scoId, values);
      // By then, the page has closed. Where the whole app does, the next synchronisation sends it.
      setTimeout(() => this.sendKept(place));
    }
    // It tells the user itself when the device can't store it.
    void this.offline.keepAttempt(place).catch(() => undefined);

    return Object.entries(values).every(([element, value]) =>
      this.offline.insertTrackSync(
        scorm.id,
        scoId,
        attempt,
        element,
        value ?? undefined,
        !!scorm.forcecompleted,
        { userdata: userData[scoId] },
        site.getUserId(),
        site,
      ),
    );
  }

  /**
   * Whether a part has gone on elsewhere while its page lay here for a while. Then the session is held until its user has decided
   * what counts. Nobody needs to know of an attempt that was finished there: its result stays.
   */
  async hasGoneOnElsewhere(session: AddonModScormSession, scoId: number): Promise<boolean> {
    const { site, scorm, heardAt } = session;
    if (Date.now() - heardAt <= ALONE) {
      return false;
    }
    // What the page saves meanwhile would take the place of that.
    session.isHeld = true;
    try {
      const userData = await this.readElsewhere(session, scoId);
      if (userData && isIncomplete(addTracking(await this.getAllScos(scorm.id, site.getId()), userData))) {
        return true;
      }
    } catch (error) {
      session.isHeld = false;
      throw error;
    }
    if (session.isHeld) {
      session.isHeld = false;
      this.sendKept(session);
    }

    return false;
  }

  /**
   * Gives a part as it is on the site, where it has gone on elsewhere since its attempt was opened here: it goes on from there. A
   * better result stays, whatever is done now. What only the device has of a part isn't given up for that.
   */
  async takeOver(session: AddonModScormSession, scoId: number): Promise<AddonModScormScoData | undefined> {
    const userData = await timeoutPromise(this.readElsewhere(session, scoId), PATIENCE);
    const sco = session.kept.has(scoId) ? undefined : userData?.[scoId];
    if (sco) {
      noteResult(session, scoId, sco.userdata);
      session.known![scoId] = { userdata: { ...sco.userdata } };
    }

    return sco;
  }

  /**
   * Has an attempt go on from what the site has of it, whatever its pages still say.
   *
   * @param scoId The part that has gone on elsewhere. What only the device has of the others is sent first.
   */
  async leaveSession(session: AddonModScormSession, scoId: number): Promise<void> {
    const { kept, scorm, attempt, site } = session;
    session.isLeft = true;
    kept.delete(scoId);
    const [next] = kept.keys();
    if (next === undefined || this.sendAtOnce(session, next, {})) {
      await this.offline.removeAttempt(scorm.id, attempt, site);
    }
  }

  /** Asks a site to take what was tracked, and tells that it has. */
  async sendTracks(
    scormId: number,
    scoid: number,
    attempt: number,
    values: AddonModScormValues,
    site: CoreSite,
  ): Promise<void> {
    const params: AddonModScormTracksParams = { scoid, attempt, tracks: toEntries(values) };
    await site.write(SAVE_TRACKS, params);
    this.tellSent({ scormId, scoId: scoid, attempt }, site);
  }

  /** Gives what the site has of an attempt, where somebody has changed a part of it elsewhere. */
  private async readElsewhere(
    { site, scorm, attempt, known }: AddonModScormSession,
    scoId: number,
  ): Promise<AddonModScormUserData | undefined> {
    if (!known) {
      return undefined;
    }
    const before = clone(known);
    const userData = await this.getScormUserDataOnline(scorm.id, attempt, true, site.getId());
    // The page may have saved something meanwhile.
    const isOwn = [before, known].some(own => isUntouched(own, userData, { [scoId]: true }));

    return isOwn ? undefined : userData;
  }

  private sendKept(session: AddonModScormSession): void {
    const [next] = session.kept.keys();
    const canSend = next !== undefined && !session.isPageClosing && !session.isHeld;
    const isSent = canSend && this.sendAtOnce(session, next, {});
    const { scorm, attempt, site } = session;
    if (isSent && document.hidden) {
      // The app may be ended at any moment. Without a connection, the attempt goes on from its copy then.
      void this.offline.keepCopy(scorm.id, attempt, site).catch(() => undefined);
    } else if (isSent) {
      this.removeCopy(session);
      void this.getScormUserDataOnline(scorm.id, attempt, true, site.getId()).catch(() => undefined);
    }
  }

  /** Also sends what only the device has by now: it is older. */
  private sendAtOnce(session: AddonModScormSession, scoId: number, values: AddonModScormValues): boolean {
    const { site, scorm, attempt, kept, known } = session;
    const all = new Map(kept).set(scoId, { ...kept.get(scoId), ...values });
    for (const [scoid, changes] of all) {
      let unsent: AddonModScormValues;
      try {
        if (STATUS in changes || SCORE in changes) {
          this.lookElsewhere(session);
        }
        unsent = leaveOutWorse(changes, session.elsewhere.get(scoid));
        noteSent(session, scoid, unsent);
        const params: AddonModScormTracksParams = { scoid, attempt, tracks: toEntries(unsent) };
        if (params.tracks.length) {
          site.writeAtOnce(SAVE_TRACKS, params);
        }
      } catch {
        if (session.isOnDevice && known) {
          // The site may have got it all the same, and what waits there has to know that.
          void this.offline
            .setAttemptSnapshot(scorm.id, attempt, known, site.getId(), site.getUserId())
            .catch(() => undefined);
        }

        return false;
      }
      session.answeredAt = Date.now();
      noteTaken(session, scoid, unsent);
      kept.delete(scoid);
      this.tellSent({ scormId: scorm.id, scoId: scoid, attempt }, site);
    }

    return true;
  }

  /**
   * A page may have lain here for hours while its user has finished the attempt on another device. What it has sent by itself
   * meanwhile, such as the place in a film, says nothing of that.
   */
  private lookElsewhere(session: AddonModScormSession): void {
    const { site, scorm, attempt, known } = session;
    if (known && Date.now() - session.heardAt > ALONE) {
      const params: AddonModScormUserDataParams = { scormid: scorm.id, attempt };
      const { data } = site.writeAtOnce<AddonModScormUserDataAnswer>(GET_USER_DATA, params);
      for (const { scoid, userdata } of data) {
        noteResult(session, scoid, toValues(userdata));
      }
      session.heardAt = Date.now();
    }
  }

  /** For an attempt of which the site has everything: what stays would only be sent once more. */
  private removeCopy(session: AddonModScormSession): void {
    if (session.isOnDevice) {
      session.isOnDevice = false;
      const { scorm, attempt, site } = session;
      void this.offline.removeAttempt(scorm.id, attempt, site).catch(() => undefined);
    }
  }

  private tellSent(data: AddonModScormEventData, site: CoreSite): void {
    this.events.trigger(DATA_SENT_EVENT, data, site.getId());
  }
}

function makeSession(
  site: CoreSite,
  scorm: AddonModScormRecord,
  attempt: number,
  known?: AddonModScormSnapshot,
): AddonModScormSession {
  return {
    site,
    scorm,
    attempt,
    known,
    isPageClosing: false,
    isHeld: false,
    isLeft: false,
    isOnDevice: false,
    heardAt: Date.now(),
    answeredAt: Date.now(),
    elsewhere: new Map(),
    kept: new Map(),
  };
}

function noteSent({ known }: AddonModScormSession, scoId: number, values: AddonModScormValues): void {
  if (known) {
    const { userdata = {}, sent } = known[scoId] ?? {};
    known[scoId] = { userdata, sent: { ...sent, ...values } };
  }
}

function noteTaken({ known, scorm }: AddonModScormSession, scoId: number, values: AddonModScormValues): void {
  if (known) {
    const { userdata } = known[scoId];
    for (const [element, value] of Object.entries(values)) {
      // A site has them as texts.
      userdata[element] = String(value ?? '');
    }
    // The site itself may have made that of a SCO with a score.
    known[scoId] = { userdata, ...(scorm.forcecompleted && { sent: { [STATUS]: 'completed' } }) };
  }
}

/** Remembers what a part has come to on the site, unless that is from here. */
function noteResult(
  { known = {}, elsewhere }: AddonModScormSession,
  scoId: number,
  { [STATUS]: status, [SCORE]: score = null }: AddonModScormValues,
): void {
  const { userdata: own, sent } = known[scoId] ?? {};
  const isOwn = (name: string, value: AddonModScormValue | null): boolean =>
    [own, sent].some(values => String(values?.[name] ?? '') === String(value ?? ''));
  if (RESULTS.includes(String(status)) && !(isOwn(STATUS, status) && isOwn(SCORE, score))) {
    elsewhere.set(scoId, { [STATUS]: status, [SCORE]: score });
  }
}

function leaveOutWorse(values: AddonModScormValues, result: AddonModScormValues = {}): AddonModScormValues {
  return Object.fromEntries(Object.entries(values).filter(([name, value]) => !isWorse(name, value, result)));
}

function toValues(entries: readonly AddonModScormDataEntry[]): AddonModScormValues {
  return Object.fromEntries(entries.map(({ element, value }) => [element, value]));
}

function toEntries(values: AddonModScormValues): AddonModScormDataEntry[] {
  return Object.entries(values).map(([element, value]) => ({ element, value: value ?? '' }));
}
