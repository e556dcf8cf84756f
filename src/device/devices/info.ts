import { Injectable } from '@angular/core';
import { phoneBridge } from '../shells';

/** Information about the phone. Outside the phone every field is missing. */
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
