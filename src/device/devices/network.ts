import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';
import { NetworkMock } from '../providers/network';
import { phoneBridge } from '../shells';

/** The connection types that the app distinguishes; a device may report others ("wifi", "ethernet"). */
export const Connection = {
  /** The device doesn't know the type. */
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
  /** One of `Connection` or another type; null if unknown, as in a browser. */
  abstract readonly type: string | null;
  /** Emits at every change between online and offline. */
  abstract onchange(): Observable<unknown>;
  /** Emits each time the device is online again. */
  abstract onConnect(): Observable<unknown>;
}
