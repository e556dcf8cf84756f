import { Injectable } from '@angular/core';
import { phoneBridge } from '../shells';

/** The phone's status bar. Outside the phone, the methods do nothing. */
@Injectable({ providedIn: 'root', useFactory: () => phoneBridge()?.statusBar ?? new CoreDeviceStatusBar() })
export class CoreDeviceStatusBar {
  /** Sets whether the bar covers the top of the app. */
  setOverlay(_over: boolean): void {}

  /** Takes a colour such as "#242368". */
  setBackgroundColor(_color: string): void {}

  useLightText(): void {}

  useDefaultText(): void {}
}
