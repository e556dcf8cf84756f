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

/** The position of the device. */
@Injectable({
  providedIn: 'root',
  useFactory: () => phoneBridge()?.geolocation ?? new GeolocationMock(),
})
export abstract class CoreDeviceGeolocation {
  /** If the user refuses, rejects with an error whose `code` equals its `PERMISSION_DENIED`. */
  abstract getCurrentPosition(options?: CoreGeolocationOptions): Promise<CoreGeoposition>;
}
