import type { CoreDeviceGeolocation, CoreGeolocationOptions, CoreGeoposition } from '../devices/geolocation';

export class GeolocationMock implements CoreDeviceGeolocation {
  getCurrentPosition(options?: CoreGeolocationOptions): Promise<CoreGeoposition> {
    return new Promise((resolve, reject) =>
      navigator.geolocation.getCurrentPosition(resolve, reject, options),
    );
  }
}
