import type { CoreCameraOptions, CoreDeviceCamera } from '../devices/camera';
import type { CoreEmulatorCaptureHelperProvider } from './capture-helper';

export class CameraMock implements CoreDeviceCamera {
  constructor(private readonly captureHelper: CoreEmulatorCaptureHelperProvider) {}

  getPicture(options?: CoreCameraOptions): Promise<string> {
    return this.captureHelper.captureMedia('image', options);
  }
}
