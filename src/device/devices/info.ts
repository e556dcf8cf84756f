import { Injectable } from '@angular/core';
import { phoneBridge } from '../shells';

/** What the phone tells of itself. Off the phone every field is absent. */
@Injectable({ providedIn: 'root', useFactory: () => phoneBridge()?.info ?? new CoreDeviceInfo() })
export class CoreDeviceInfo {
  readonly manufacturer?: string;
  readonly model?: string;
  /** "Android", "iOS" … */
  readonly platform?: string;
  /** The version of the operating system. */
  readonly version?: string;
  readonly uuid?: string;
  readonly bridgeVersion?: string;
}
