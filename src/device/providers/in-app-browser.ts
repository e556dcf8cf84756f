import { Observable, Subject, filter } from 'rxjs';
import type {
  CoreInAppBrowserEvent,
  CoreInAppBrowserEventName,
  CoreInAppBrowserObject,
} from '../devices/in-app-browser';
import type { CoreDesktopShell, CoreDesktopWindow } from '../shells';

/** Shared by all these windows, so that their cookies can be cleared without those of the app. */
const SESSION = 'inappbrowsersession';

/** The page of a site that starts a login in the browser. */
const LOGIN_PAGE = /\/launch\.php\?service=[^&#]+.*&passport=/;

/**
 * With this user agent, sites treat the window as an app on a tablet, and end a login with an address of the app's own
 * scheme. Linux can't open such addresses, but the window reports them.
 */
const TABLET = 'Mozilla/5.0 (iPad) AppleWebKit/603.3.8 (KHTML, like Gecko) Mobile/14G60';

/** Shows web pages in windows of the desktop program. */
export class InAppBrowserMock {
  constructor(private readonly shell: CoreDesktopShell) {}

  /** @param options Values are "yes" or "no", as an object or as text ("location=yes,hidden=no"). */
  create(url: string, _target?: string, options?: string | Record<string, string>): CoreInAppBrowserObject {
    const text =
      typeof options === 'object'
        ? Object.entries(options)
            .map(([name, value]) => `${name}=${value}`)
            .join()
        : options;

    return new InAppBrowserObjectMock(this.shell, url, text);
  }
}

class InAppBrowserObjectMock implements CoreInAppBrowserObject {
  /** Whether the window is used for a login. */
  readonly isSSO: boolean;
  private readonly window: CoreDesktopWindow;
  private readonly events = new Subject<CoreInAppBrowserEvent>();

  constructor(
    shell: CoreDesktopShell,
    readonly url: string,
    options = 'location=yes',
  ) {
    this.isSSO = LOGIN_PAGE.test(url);
    const { width, height } = shell.getWorkArea() ?? {};
    this.window = shell.openWindow({
      width: width || 800,
      height: height || 600,
      isShown: !options.includes('hidden=yes'),
      hasFrame: !options.includes('location=no'),
      isFullScreen: options.includes('fullscreen=yes'),
      userAgent: this.isSSO ? TABLET : undefined,
      content: { session: SESSION, hasModules: false, isSandboxed: true },
    });
    this.window.on('loadstart', address => this.events.next({ type: 'loadstart', url: address }));
    this.window.on('loadstop', address => this.events.next({ type: 'loadstop', url: address }));
    this.window.on('closed', () => {
      this.events.next({ type: 'exit' });
      this.events.complete();
    });
    void this.load(options.includes('clearsessioncache=yes') ? shell.clearCookies(SESSION) : undefined);
  }

  on(eventName: CoreInAppBrowserEventName): Observable<CoreInAppBrowserEvent> {
    return this.events.pipe(filter(({ type }) => type === eventName));
  }

  close(): void {
    this.window.close();
  }

  show(): void {
    this.window.show();
  }

  hide(): void {
    this.window.hide();
  }

  /** Waits until the cookies are cleared: with those of an earlier user, the site would log in as that user. */
  private async load(cookiesCleared?: Promise<void>): Promise<void> {
    await cookiesCleared?.catch(() => undefined);
    this.window.load(this.url);
  }
}
