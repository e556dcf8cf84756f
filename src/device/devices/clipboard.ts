import { Injectable } from '@angular/core';
import { ClipboardMock } from '../providers/clipboard';
import { phoneBridge } from '../shells';

@Injectable({
  providedIn: 'root',
  useFactory: () => phoneBridge()?.clipboard ?? new ClipboardMock(),
})
export abstract class CoreDeviceClipboard {
  abstract copy(text: string): Promise<unknown>;
}
