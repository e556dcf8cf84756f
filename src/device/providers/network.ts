import { Observable, fromEvent, merge } from 'rxjs';
import type { CoreDeviceNetwork } from '../devices/network';

/** Key in the tab's session storage. Its value takes the place of the connection's kind, to try the app with. */
export const CONNECTION_TYPE_KEY = 'CoreConnectionType';

/** A browser tells whether it is online, not by what kind of connection. */
export class NetworkMock implements CoreDeviceNetwork {
  get type(): string | null {
    try {
      return sessionStorage.getItem(CONNECTION_TYPE_KEY);
    } catch {
      // The browser keeps nothing for this page.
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
