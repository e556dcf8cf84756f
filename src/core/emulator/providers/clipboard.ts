import type { CoreAppProvider } from '@providers/app';
import type { CoreDeviceClipboard } from '../devices/clipboard';

export class ClipboardMock implements CoreDeviceClipboard {
  constructor(private readonly app: CoreAppProvider) {}

  copy(text: string): Promise<void> {
    return navigator.clipboard
      ? navigator.clipboard.writeText(text)
      : Promise.reject(new Error('No clipboard'));
  }
}
