import { Observable, fromEvent, merge } from 'rxjs';
import type { CoreDeviceNetwork } from '../devices/network';

/** Key in the tab's session storage. Its value overrides the connection type, for testing the app. */
export const CONNECTION_TYPE_KEY = 'CoreConnectionType';

/** A browser knows whether it is online, but not the connection type. */
export class NetworkMock implements CoreDeviceNetwork {
  get type(): string | null {
    try {
      return sessionStorage.getItem(CONNECTION_TYPE_KEY);
    } catch {
      // The browser allows no session storage for this page.
      return null;
    }
  }

  onchange(): Observable<unknown> {
    return merge(this.onConnect(), fromEvent(window, 'offline'));
  }

  onConnect(): Observable<unknown> {
    return fromEvent(window, 'online');
  }
}
