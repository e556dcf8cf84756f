import type { CoreEventsProvider } from '@providers/events';
import {
  EXIT,
  LAUNCH_NEXT_SCO_EVENT,
  LAUNCH_PREV_SCO_EVENT,
  MODEBROWSE,
  SCORE,
  STATUS,
  TOTAL_TIME,
  UPDATE_TOC_EVENT,
} from '../constants';
import type { AddonModScormProvider } from '../providers/scorm';
import type {
  AddonModScormEventData,
  AddonModScormScoData,
  AddonModScormUserData,
  AddonModScormValue,
} from '../records';
import type { AddonModScormSession } from '../session';
import type { AddonModScormDataEntry, AddonModScormRecord } from '../site-functions';
import { ERROR_STRINGS } from './runtime-elements';
import { AddonModScormScoValues, getStoredName } from './sco-values';
import { addTime, writeTimespan } from './session-time';

const NAVIGATION = 'nav.event';
const SESSION_TIME = 'cmi.core.session_time';
const NO_TIME = '00:00:00';
const ENTRY = 'cmi.core.entry';

/**
 * The runtime of SCORM 1.2, for one attempt at a package. It has the values of all parts (SCOs), and the functions with which
 * the current part reads and writes them. Every function returns at once.
 */
export class AddonModScormDataModel12 {
  /** Milliseconds after which values are saved, even if the package doesn't ask for it. */
  static readonly AUTOCOMMIT_DELAY = 60_000;

  private readonly scos = new Map<number, AddonModScormScoValues>();
  private initialized = false;
  private isPageNew = false;
  private errorCode = '0';
  private timeout?: ReturnType<typeof setTimeout>;
  /** In milliseconds, by the clock of the browser. */
  private startTime = 0;

  constructor(
    private readonly eventsProvider: CoreEventsProvider,
    private readonly scormProvider: Pick<AddonModScormProvider, 'saveTracksSync'>,
    private readonly siteId: string,
    private readonly scorm: AddonModScormRecord,
    private scoId: number,
    private readonly attempt: number,
    userData: AddonModScormUserData,
    private readonly mode = 'normal',
    private readonly offline = false,
    private readonly session?: AddonModScormSession,
    /** Whether the attempt was already finished. Then its result can only become better. */
    private readonly isFinished = false,
  ) {
    for (const [id, data] of Object.entries(userData)) {
      this.scos.set(Number(id), new AddonModScormScoValues(data, mode, isFinished));
    }
  }

  /**
   * Changes to another part. The values of the others are kept.
   *
   * @param isFinished Whether the attempt is finished, maybe only since a moment ago.
   */
  loadSco(scoId: number, isFinished = false): void {
    this.scoId = scoId;
    if (isFinished) {
      this.sco.keepResult();
    }
  }

  /** Continues a part with the values from another device. */
  renew(scoId: number, data: AddonModScormScoData): void {
    const sco = new AddonModScormScoValues(data, this.mode, this.isFinished);
    sco.keepBetter(data.userdata);
    this.scos.set(scoId, sco);
  }

  /** Saves all values and the time so far, because the app may be closed at any moment. */
  keep(): void {
    if (this.initialized) {
      this.storeData(this.measureTotalTime());
    }
  }

  /** Overwrites the values from another device with those of this one. */
  replace(scoId: number, { userdata }: AddonModScormScoData): void {
    this.getSco(scoId).replace(userdata);
    this.storeData(undefined, scoId);
  }

  /**
   * Call it when another page has replaced the one that has started. Some packages continue there, and others initialise the
   * runtime again, without having finished.
   */
  turnPage(): void {
    this.isPageNew = true;
  }

  /** Finishes a part after its page was closed, even if the page hasn't done that itself. */
  close(): void {
    clearTimeout(this.timeout);
    this.timeout = undefined;
    if (this.initialized) {
      this.initialized = false;
      this.endSession(this.measureTotalTime());
      this.triggerEvent(UPDATE_TOC_EVENT);
    }
  }

  LMSInitialize(param: string): string {
    if (param === '' && this.isPageNew) {
      this.close();
    }
    if (param !== '' || this.initialized) {
      return this.answer(param === '' ? '101' : '201');
    }
    this.initialized = true;
    this.isPageNew = false;
    this.startTime = performance.now();

    return this.answer('0');
  }

  LMSFinish(param: string): string {
    const refusal = this.findRefusal(param);
    if (refusal) {
      return this.answer(refusal);
    }
    this.initialized = false;
    this.judge();
    const isStored = this.endSession(addTime(this.sco.getText(TOTAL_TIME), this.sco.getText(SESSION_TIME)));
    this.navigate();
    this.triggerEvent(UPDATE_TOC_EVENT);

    return this.answer(isStored ? '0' : '101');
  }

  LMSGetValue(name: string): AddonModScormValue {
    this.errorCode = this.initialized ? this.sco.findReadError(name) : '301';

    return this.errorCode === '0' ? this.sco.get(name) : '';
  }

  LMSSetValue(name: string, value: string): string {
    const error = this.initialized ? this.sco.findWriteError(name, value) : '301';
    if (error !== '0') {
      return this.answer(error);
    }
    if (this.scorm.autocommit) {
      this.timeout ??= setTimeout(() => this.LMSCommit(''), AddonModScormDataModel12.AUTOCOMMIT_DELAY);
    }

    return this.answer(this.sco.write(name, value));
  }

  LMSCommit(param: string): string {
    clearTimeout(this.timeout);
    this.timeout = undefined;
    const refusal = this.findRefusal(param);
    if (refusal) {
      return this.answer(refusal);
    }
    const isStored = this.storeData();
    this.triggerEvent(UPDATE_TOC_EVENT);

    return this.answer(isStored ? '0' : '101');
  }

  LMSGetLastError(): string {
    return this.errorCode;
  }

  LMSGetErrorString(code: string): string {
    return ERROR_STRINGS.get(code) ?? '';
  }

  LMSGetDiagnostic(param: string): string {
    return param || this.errorCode;
  }

  private get sco(): AddonModScormScoValues {
    return this.getSco(this.scoId);
  }

  private getSco(scoId: number): AddonModScormScoValues {
    const sco = this.scos.get(scoId) ?? new AddonModScormScoValues({}, this.mode);
    this.scos.set(scoId, sco);

    return sco;
  }

  private answer(error: string): string {
    this.errorCode = error;

    return String(error === '0');
  }

  private findRefusal(param: string): string | undefined {
    return param !== '' ? '201' : this.initialized ? undefined : '301';
  }

  /** Sets the status of a part if the package leaves that to the app. */
  private judge(): void {
    const { sco } = this;
    if (sco.get(STATUS) === 'not attempted') {
      sco.set(STATUS, 'completed');
    }
    const score = sco.getText(SCORE);
    const masteryScore = sco.getText('cmi.student_data.mastery_score');
    if (this.mode === 'normal' && score && masteryScore) {
      sco.set(STATUS, parseFloat(score) >= parseFloat(masteryScore) ? 'passed' : 'failed');
    }
  }

  private navigate(): void {
    const wish = this.sco.get(NAVIGATION);
    // Clear it, so that it isn't followed again the next time.
    this.sco.set(NAVIGATION, '');
    if (wish === 'continue' || (!wish && Number(this.scorm.auto) === 1)) {
      this.triggerEvent(LAUNCH_NEXT_SCO_EVENT);
    } else if (wish) {
      this.triggerEvent(LAUNCH_PREV_SCO_EVENT);
    }
  }

  /** Returns the total time until now. Measures the current session if the package hasn't reported its time. */
  private measureTotalTime(): string {
    const told = this.sco.getText(SESSION_TIME);
    const time = told === NO_TIME ? writeTimespan(performance.now() - this.startTime) : told;

    return addTime(this.sco.getText(TOTAL_TIME), time);
  }

  private endSession(totalTime: string): boolean {
    const isStored = this.storeData(totalTime);
    // Packages only look for their bookmark if this says "resume".
    this.sco.set(ENTRY, this.sco.get(EXIT) === 'suspend' ? 'resume' : '');
    if (isStored) {
      // If the part is opened again, its time is added to the total.
      this.sco.set(TOTAL_TIME, totalTime);
      this.sco.set(SESSION_TIME, NO_TIME);
    }

    return isStored;
  }

  private storeData(totalTime?: string, scoId = this.scoId): boolean {
    const sco = this.getSco(scoId);
    const changes = sco.findChanges();
    const tracks = Object.entries(changes).map(([name, value]) => ({
      element: getStoredName(name),
      value: value ?? '',
    }));
    if (totalTime) {
      tracks.push({ element: TOTAL_TIME, value: totalTime });
    }
    // Browsing a finished attempt doesn't change it.
    const isReadOnly = this.isFinished && this.mode === MODEBROWSE;
    const isStored = isReadOnly || !tracks.length || this.save(scoId, tracks);
    if (isStored) {
      sco.markAsStored(changes);
    }

    return isStored;
  }

  private save(scoId: number, tracks: AddonModScormDataEntry[]): boolean {
    const userData = Object.fromEntries([...this.scos].map(([id, sco]) => [id, sco.getStanding()]));

    return this.scormProvider.saveTracksSync(
      scoId,
      this.attempt,
      tracks,
      this.scorm,
      this.offline,
      userData,
      this.session,
    );
  }

  private triggerEvent(name: string): void {
    const { scorm, scoId, attempt } = this;
    const data: AddonModScormEventData = { scormId: scorm.id, scoId, attempt };
    this.eventsProvider.trigger(name, data, this.siteId);
  }
}

const CALLS = [
  'LMSInitialize',
  'LMSFinish',
  'LMSGetValue',
  'LMSSetValue',
  'LMSCommit',
  'LMSGetLastError',
  'LMSGetErrorString',
  'LMSGetDiagnostic',
] as const;

export type AddonModScormApi = Record<(typeof CALLS)[number], (...values: unknown[]) => string>;

/** Returns the API object for packages. They may pass any type, and expect texts. */
export function offerApi(runtime: AddonModScormDataModel12): AddonModScormApi {
  const calls = CALLS.map(name => [
    name,
    (...values: unknown[]) =>
      String((runtime[name] as (...texts: string[]) => unknown)(...values.map(String))),
  ]);

  return Object.fromEntries(calls);
}
