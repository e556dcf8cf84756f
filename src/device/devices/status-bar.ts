import { Injectable } from '@angular/core';
import { phoneBridge } from '../shells';

/** The phone's status bar. Off the phone there is none, and nothing happens. */
@Injectable({ providedIn: 'root', useFactory: () => phoneBridge()?.statusBar ?? new CoreDeviceStatusBar() })
export class CoreDeviceStatusBar {
  /** Sets whether the bar lies over the app's page. */
  setOverlay(_over: boolean): void {}

  /** Takes a colour such as "#242368". */
  setBackgroundColor(_color: string): void {}

  useLightText(): void {}

  useDefaultText(): void {}
}
