import { Injectable } from '@angular/core';
import { GeolocationMock } from '../providers/geolocation';
import { phoneBridge } from '../shells';

export interface CoreGeolocationOptions {
  enableHighAccuracy?: boolean;
  /** Milliseconds. */
  timeout?: number;
}

export interface CoreGeoposition {
  coords: { latitude: number; longitude: number };
}

/** Where the device is. */
@Injectable({
  providedIn: 'root',
  useFactory: () => phoneBridge()?.geolocation ?? new GeolocationMock(),
})
export abstract class CoreDeviceGeolocation {
  /** Fails with an error whose `code` equals its `PERMISSION_DENIED` when the user refuses. */
  abstract getCurrentPosition(options?: CoreGeolocationOptions): Promise<CoreGeoposition>;
}
