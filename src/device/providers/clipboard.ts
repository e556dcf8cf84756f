import type { CoreDeviceClipboard } from '../devices/clipboard';

export class ClipboardMock implements CoreDeviceClipboard {
  copy(text: string): Promise<void> {
    return navigator.clipboard
      ? navigator.clipboard.writeText(text)
      : Promise.reject(new Error('No clipboard'));
  }
}
