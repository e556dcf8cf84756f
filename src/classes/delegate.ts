import { CoreEventsProvider } from '@providers/events';
import type { CoreLoggerInstance, CoreLoggerProvider } from '@providers/logger';
import type { CoreSitesProvider } from '@providers/sites';
import { promiseDefer } from '@providers/utils/async';
import type { CoreSite } from './site';

/** What every handler has; each registry adds its own operations. */
export interface CoreDelegateHandler {
  /** Unique within its registry. A site may disable the handler by this name. */
  name: string;
  /** Whether the handler serves the current site. */
  isEnabled(): boolean | Promise<boolean>;
}

/**
 * The base of every registry: keeps the handlers that features and site plugins contribute, knows which of them serve
 * the current site, and calls into them. Site scripts derive from it too, so it takes its collaborators as arguments.
 */
export class CoreDelegate<Handler extends CoreDelegateHandler = any> {
  protected readonly logger: CoreLoggerInstance;
  protected handlers: Record<string, Handler> = {};
  protected enabledHandlers: Record<string, Handler> = {};
  /** Serves the keys that no handler serves. */
  protected defaultHandler?: Handler;
  /** The handlers' property that is their key. */
  protected handlerNameProperty = 'name';
  /** Heads the names by which a site disables handlers. None: it cannot. */
  protected featurePrefix?: string;
  /** Whether the handlers have been decided at least once. */
  handlersInitialized = false;
  /** Completes when the update that is under way has ended; never fails. */
  handlersInitPromise: Promise<void>;

  constructor(
    delegateName: string,
    protected readonly loggerProvider: CoreLoggerProvider,
    protected readonly sitesProvider: CoreSitesProvider,
    protected readonly eventsProvider?: CoreEventsProvider,
  ) {
    this.logger = loggerProvider.getInstance(delegateName);
    this.handlersInitPromise = promiseDefer().promise;
  }

  registerHandler(_handler: Handler): boolean {
    throw new Error('Not built yet');
  }

  hasHandler(_name: string, _enabled = false): boolean {
    throw new Error('Not built yet');
  }

  hasFunction(_handlerName: string, _fnName: string, _onlyEnabled = true): boolean {
    throw new Error('Not built yet');
  }

  updateHandler(_handler: Handler, _time?: number): Promise<void> {
    throw new Error('Not built yet');
  }

  updateHandlers(): Promise<void> {
    throw new Error('Not built yet');
  }

  /** Runs after the handlers have been decided, for registries that publish a list of them. */
  updateData(): void {}

  protected executeFunctionOnEnabled<T = any>(
    _handlerName: string,
    _fnName: string,
    _params?: any[],
  ): T | undefined {
    throw new Error('Not built yet');
  }

  protected executeFunction<T = any>(_handlerName: string, _fnName: string, _params?: any[]): T | undefined {
    throw new Error('Not built yet');
  }

  protected getHandler(_handlerName: string, _enabled = false): Handler | undefined {
    throw new Error('Not built yet');
  }

  protected getHandlerName(_name: string): string {
    throw new Error('Not built yet');
  }

  protected isFeatureDisabled(_handler: Handler, _site: CoreSite): boolean {
    throw new Error('Not built yet');
  }
}
