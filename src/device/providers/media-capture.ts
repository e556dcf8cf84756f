import type { CoreCapturedFile, CoreCaptureOptions, CoreDeviceMediaCapture } from '../devices/media-capture';
import type { CoreEmulatorCaptureHelperProvider } from './capture-helper';

export class MediaCaptureMock implements CoreDeviceMediaCapture {
  constructor(private readonly captureHelper: CoreEmulatorCaptureHelperProvider) {}

  captureAudio(options?: CoreCaptureOptions): Promise<CoreCapturedFile[]> {
    return this.captureHelper.captureMedia('audio', options);
  }

  captureVideo(options?: CoreCaptureOptions): Promise<CoreCapturedFile[]> {
    return this.captureHelper.captureMedia('video', options);
  }
}
