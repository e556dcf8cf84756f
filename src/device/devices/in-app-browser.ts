import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';
import { BrowserWindow } from '../classes/browser-window';
import { InAppBrowserMock } from '../providers/in-app-browser';
import { desktopShell, phoneBridge } from '../shells';

export type CoreInAppBrowserEventName = 'loadstart' | 'loadstop' | 'exit';

export interface CoreInAppBrowserEvent {
  type: CoreInAppBrowserEventName;
  /** The address that starts loading or has loaded. */
  url?: string;
}

export interface CoreInAppBrowserObject {
  on(eventName: CoreInAppBrowserEventName): Observable<CoreInAppBrowserEvent>;
  close(): void;
  show(): void;
  hide(): void;
}

/** Windows that show web pages inside the app. A plain browser opens its own windows instead. */
@Injectable({
  providedIn: 'root',
  useFactory: () => {
    const shell = desktopShell();

    return shell
      ? new InAppBrowserMock(shell)
      : (phoneBridge()?.inAppBrowser ?? new CoreDeviceInAppBrowser());
  },
})
export class CoreDeviceInAppBrowser {
  /** Options have the values "yes" or "no", as an object or as text ("location=yes,hidden=no"). */
  create(url: string, _target?: string, _options?: string | Record<string, string>): CoreInAppBrowserObject {
    return new BrowserWindow(url);
  }
}
