import { Observable, filter, map, share, take, timer } from 'rxjs';
import type {
  CoreInAppBrowserEvent,
  CoreInAppBrowserEventName,
  CoreInAppBrowserObject,
} from '../devices/in-app-browser';
import { EMPTY } from 'rxjs';

/** A window of a plain browser. What it loads stays hidden from the app; only its end can be seen. */
export class BrowserWindow implements CoreInAppBrowserObject {
  private readonly window: Window | null;
  private readonly exit: Observable<CoreInAppBrowserEvent>;

  constructor(url: string) {
    // Opened blank, so that the page never finds the app in its opener. A script address would run as the app itself.
    this.window = isScriptUrl(url) ? null : window.open('', '_blank');
    if (this.window) {
      this.window.opener = null;
      this.window.location.href = url;
    }
    this.exit = timer(500, 500).pipe(
      filter(() => !this.window || this.window.closed),
      take(1),
      map(() => ({ type: 'exit' as const })),
      share(),
    );
  }

  on(eventName: CoreInAppBrowserEventName): Observable<CoreInAppBrowserEvent> {
    return eventName === 'exit' ? this.exit : EMPTY;
  }

  close(): void {
    this.window?.close();
  }

  show(): void {
    this.window?.focus();
  }

  hide(): void {}
}

function isScriptUrl(url: string): boolean {
  return URL.canParse(url, document.baseURI) && new URL(url, document.baseURI).protocol === 'javascript:';
}
