import { SCORE, STATUS } from '../constants';
import type { AddonModScormScoData, AddonModScormValue, AddonModScormValues } from '../records';
import { CMI_INDEX, ELEMENTS, SCORE_CHILDREN } from './runtime-elements';

/** The initial values of a new entry in a list. */
const NEW_ENTRIES: Record<string, AddonModScormValues> = {
  objectives: { 'score._children': SCORE_CHILDREN, 'score.raw': '', 'score.min': '', 'score.max': '' },
  interactions: { 'objectives._count': 0, 'correct_responses._count': 0 },
};

/** These elements aren't sent: the session time is added to the total, and only the player needs the next page. */
const UNSENT = ['cmi.core.session_time', 'nav.event'];

/** The statuses of finished parts, from the lowest to the highest. */
const RESULTS = ['failed', 'completed', 'passed'];

/** The values of one part of a package (a SCO). Functions for packages return an error code; "0" if there is no error. */
export class AddonModScormScoValues {
  /** The values by the names that packages use, such as "cmi.objectives.1.id". */
  readonly values: AddonModScormValues = {};
  /** The stored values. */
  private readonly committed: AddonModScormValues;
  /** The result of a finished attempt. Only a better one replaces it. */
  private readonly result: AddonModScormValues = {};

  constructor(
    { defaultdata = {}, userdata = {} }: Partial<AddonModScormScoData>,
    mode: string,
    isFinished = false,
  ) {
    for (const [name, { defaultvalue, isFromSite }] of ELEMENTS) {
      const value = (isFromSite ? defaultdata[name] : defaultvalue) ?? undefined;
      if (!name.includes('.n.') && (value !== undefined || name in defaultdata)) {
        this.values[name] = value ?? userdata[name] ?? '';
      }
    }
    this.committed = { ...this.values };
    if (isFinished) {
      this.keepResult();
    }
    this.restoreLists(userdata);
    if (this.values[STATUS] === '') {
      this.values[STATUS] = 'not attempted';
    }
    this.values['cmi.core.credit'] = mode === 'normal' ? 'credit' : 'no-credit';
    this.values['cmi.core.lesson_mode'] = mode;
  }

  /** Call it when the attempt is finished, to keep its result. */
  keepResult(): void {
    for (const name of [STATUS, SCORE]) {
      this.result[name] ??= this.get(name);
    }
  }

  get(name: string): AddonModScormValue {
    return this.values[name] ?? '';
  }

  set(name: string, value: AddonModScormValue): void {
    this.values[name] = value;
  }

  getText(name: string): string {
    return String(this.get(name));
  }

  findReadError(name: string): string {
    const generic = getGenericName(name);
    const element = ELEMENTS.get(generic);
    if (element) {
      return element.mod === 'w' ? '404' : '0';
    }
    const [, parent, list] = /^(.*)\._(?:children|(count))$/.exec(generic) ?? [];

    return !parent || !ELEMENTS.has(parent) ? '201' : list ? '203' : '202';
  }

  findWriteError(name: string, text: string): string {
    const element = ELEMENTS.get(getGenericName(name));
    if (!element) {
      return '201';
    }
    if (element.mod === 'r' || !element.format!.test(text)) {
      return element.writeerror;
    }

    return this.makeRoom(name) ? '0' : '201';
  }

  /** Writes a value for which `findWriteError` has found no error. */
  write(name: string, text: string): string {
    const { range, writeerror } = ELEMENTS.get(getGenericName(name))!;
    // An empty score means "no score", and not 0.
    if (!range || text === '') {
      this.values[name] = name === 'cmi.comments' ? this.getText(name) + text : text;

      return '0';
    }
    const number = parseFloat(text);
    if (!(number >= range[0] && number <= range[1])) {
      return writeerror;
    }
    this.values[name] = number;

    return '0';
  }

  /** Returns the values with the best result, by the same names. */
  getStanding(): AddonModScormValues {
    return { ...this.values, ...this.result };
  }

  /** Returns the changed values that have to be stored. */
  findChanges(): AddonModScormValues {
    return Object.fromEntries(
      Object.entries(this.values).filter(([name, value]) => {
        const element = ELEMENTS.get(getGenericName(name));
        const isSent = element && element.mod !== 'r' && !UNSENT.includes(name);

        return (
          isSent &&
          value !== (this.committed[name] ?? element.defaultvalue) &&
          !isWorse(name, value, this.result)
        );
      }),
    );
  }

  markAsStored(changes: AddonModScormValues): void {
    Object.assign(this.committed, changes);
    for (const name of Object.keys(this.result)) {
      this.result[name] = changes[name] ?? this.result[name];
    }
  }

  /**
   * Marks all values as changed that differ from the site, so that the site gets a consistent set from this device. A better
   * result stays.
   */
  replace(userdata: AddonModScormValues): void {
    Object.keys(this.committed).forEach(name => delete this.committed[name]);
    for (const [storedName, value] of Object.entries(userdata)) {
      this.committed[storedName.replace(CMI_INDEX, '.$1.')] = value;
    }
    this.keepBetter(userdata);
  }

  /** Keeps the result from another device, unless this one is better. */
  keepBetter(userdata: AddonModScormValues): void {
    for (const [name, value] of Object.entries(pickResults(userdata))) {
      this.result[name] = isWorse(name, value, this.result) ? this.result[name] : value;
    }
  }

  private restoreLists(stored: AddonModScormValues): void {
    for (const [storedName, value] of Object.entries(stored)) {
      const name = storedName.replace(CMI_INDEX, '.$1.');
      if (name !== storedName) {
        this.values[name] = value;
        this.committed[name] = value;
        const list = findLists(name).at(-1);
        if (list && list.index >= Number(this.get(list.counter))) {
          this.values[list.counter] = list.index + 1;
        }
      }
    }
  }

  /** Adds an entry to a list if the element needs it. Returns false if its index isn't the next one. */
  private makeRoom(name: string): boolean {
    const [place, kind] = /^cmi\.(objectives|interactions)\.\d+(?=\.)/.exec(name) ?? [];
    for (const [part, value] of Object.entries(NEW_ENTRIES[kind ?? ''] ?? {})) {
      this.values[`${place}.${part}`] ??= value;
    }
    let isNext = true;
    for (const { counter, index } of findLists(name)) {
      const count = Number(this.get(counter));
      this.values[counter] = index === count ? count + 1 : count;
      isNext &&= index <= count;
    }

    return isNext;
  }
}

/** Returns the status, if it means that the part is finished, and the score. */
export function pickResults(values: AddonModScormValues = {}): AddonModScormValues {
  return Object.fromEntries(
    Object.entries(values).filter(
      ([name, value]) =>
        (name === STATUS && RESULTS.includes(String(value))) || (name === SCORE && (value ?? '') !== ''),
    ),
  );
}

/** Whether a value would replace a better one. Only the status and the score are compared. */
export function isWorse(
  name: string,
  value: AddonModScormValue | null,
  { [name]: result }: AddonModScormValues,
): boolean {
  if (name === STATUS) {
    return RESULTS.indexOf(String(value)) < RESULTS.indexOf(String(result));
  }

  return (result ?? '') !== '' && !(parseFloat(String(value)) >= parseFloat(String(result)));
}

/** Returns the name of an element on the site, which has an underscore before each index. */
export function getStoredName(name: string): string {
  return name.replace(CMI_INDEX, '_$1.');
}

function getGenericName(name: string): string {
  return name.replace(CMI_INDEX, '.n.');
}

/** Returns the lists that contain an element, the outermost first. */
function findLists(name: string): { counter: string; index: number }[] {
  return [...name.matchAll(/\.(\d+)(?=\.)/g)].map(({ index: end, 1: index }) => ({
    counter: `${name.slice(0, end)}._count`,
    index: Number(index),
  }));
}
