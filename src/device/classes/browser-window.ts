import { EMPTY, Observable, filter, map, share, take, timer } from 'rxjs';
import type {
  CoreInAppBrowserEvent,
  CoreInAppBrowserEventName,
  CoreInAppBrowserObject,
} from '../devices/in-app-browser';

/** A window of a plain browser. What it loads stays hidden from the app; only its end can be seen. */
export class BrowserWindow implements CoreInAppBrowserObject {
  private readonly window: Window | null;
  private readonly exit: Observable<CoreInAppBrowserEvent>;

  constructor(url: string) {
    this.window = openWindow(url);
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

/** Opens a page that never finds the app in its opener. Gives nothing when the browser refuses. */
export function openWindow(url: string): Window | null {
  // A script would run as the app itself.
  if (URL.canParse(url, document.baseURI) && new URL(url, document.baseURI).protocol === 'javascript:') {
    return null;
  }
  const opened = window.open('', '_blank');
  if (opened) {
    opened.opener = null;
    opened.location.href = url;
  }

  return opened;
}
