import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';
import { NetworkMock } from '../providers/network';
import { phoneBridge } from '../shells';

/** The kinds of connection that the app tells apart; a device may report others ("wifi", "ethernet"). */
export const Connection = {
  /** The device can't tell what it is. */
  UNKNOWN: 'unknown',
  NONE: 'none',
  CELL_2G: '2g',
  CELL_3G: '3g',
  CELL_4G: '4g',
  CELL: 'cellular',
} as const;

/** The device's connection. */
@Injectable({ providedIn: 'root', useFactory: () => phoneBridge()?.network ?? new NetworkMock() })
export abstract class CoreDeviceNetwork {
  /** One of `Connection` or another kind; null when it can't be told, as in a browser. */
  abstract readonly type: string | null;
  /** Tells every change between online and offline. */
  abstract onchange(): Observable<unknown>;
  /** Tells each time that the connection has come back. */
  abstract onConnect(): Observable<unknown>;
}
