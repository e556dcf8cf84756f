import { Observable } from 'rxjs';

/** The parameters a page is opened with: plain data, so that they can be compared and stored as JSON. */
export type CorePageParams = Record<string, any>;

/** A page that stands on a navigation stack. */
export interface CorePageEntry {
  /** The name it was opened by. */
  readonly name: string;
  readonly params: CorePageParams;
  /** The page's component. */
  readonly instance?: any;
  readonly element?: HTMLElement;
}

export interface CoreNavOptions {
  /** Whether the change is animated. A new root page isn't unless asked for, all other changes are. */
  animate?: boolean;
  direction?: 'forward' | 'back';
  /** Milliseconds. */
  duration?: number;
  easing?: string;
  /** Name of a registered page transition; none means the app's own. */
  animation?: string;
  /** Whether pages go without being asked, for instance after a logout. */
  force?: boolean;
}

/**
 * A stack of pages that are opened by name. A page injects the stack that it stands on.
 *
 * Every operation settles when its transition is over, and says whether it took place: a page may refuse to be
 * taken away. For that it has a method `ionViewCanLeave`, which answers false or fails to stay; a promise is waited
 * for. A page that only gets covered by another one isn't asked. Operations run one after the other.
 */
export abstract class CoreNavStack {
  /** The page that is shown. During a transition that is the old one, until the new one is told that it has entered. */
  abstract getActive(): CorePageEntry | undefined;
  abstract getPrevious(page?: CorePageEntry): CorePageEntry | undefined;
  /** All pages, the bottom one first. */
  abstract getViews(): readonly CorePageEntry[];
  abstract canGoBack(): boolean;
  /** Whether a page is being loaded, opened or closed. */
  abstract isTransitioning(): boolean;

  /** A page that is on top already, with the same parameters, isn't opened again. */
  abstract push(page: string, params?: CorePageParams, options?: CoreNavOptions): Promise<boolean>;
  abstract insert(
    index: number,
    page: string,
    params?: CorePageParams,
    options?: CoreNavOptions,
  ): Promise<boolean>;
  abstract setRoot(page: string, params?: CorePageParams, options?: CoreNavOptions): Promise<boolean>;
  /** Takes the shown page away. The last page of a stack stays. */
  abstract pop(options?: CoreNavOptions): Promise<boolean>;
  abstract popToRoot(options?: CoreNavOptions): Promise<boolean>;
  /** Takes pages out of the stack, wherever they stand. */
  abstract remove(index: number, count?: number, options?: CoreNavOptions): Promise<boolean>;

  /** Tells each page that has been entered. */
  abstract readonly viewDidEnter: Observable<CorePageEntry>;
}

/** The parameters of the page (or modal) that injects them. */
export class CoreNavParams {
  constructor(readonly data: CorePageParams = {}) {}

  get<T = any>(name: string): T {
    return this.data[name];
  }
}

export interface CoreModalOptions {
  cssClass?: string;
  /** Whether a tap beside the modal closes it. True when absent. */
  backdropDismiss?: boolean;
  /** Whether only its own page closes it: neither a tap beside it nor the way back does. */
  closedByPage?: boolean;
  /** Names of registered transitions. */
  enterAnimation?: string;
  leaveAnimation?: string;
}

export interface CorePopoverOptions {
  /** The click that asks for it: the popover opens beside the element clicked. */
  event?: Event;
  cssClass?: string;
  backdropDismiss?: boolean;
}

/** An open modal or popover. Its page injects it to close itself. */
export abstract class CoreModalRef<T = any> {
  /**
   * Closes it and returns data, or nothing, to the code that opened it. Returns whether it closed: its page may refuse, as
   * on a stack.
   */
  abstract dismiss(data?: T, role?: string): Promise<boolean>;
  /** Settles when it is closed. */
  abstract readonly dismissed: Promise<{ data?: T; role?: string }>;
}
