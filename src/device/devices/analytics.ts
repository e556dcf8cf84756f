import { Injectable } from '@angular/core';
import { phoneBridge } from '../shells';

/** Counts how the app is used. Outside the phone it does nothing. */
@Injectable({ providedIn: 'root', useFactory: () => phoneBridge()?.analytics ?? new CoreDeviceAnalytics() })
export class CoreDeviceAnalytics {
  async logEvent(_name: string, _parameters: Record<string, string | number | boolean>): Promise<unknown> {
    return undefined;
  }

  /** Whether the device may count anything at all, including automatic events. */
  async setEnabled(_enabled: boolean): Promise<unknown> {
    return undefined;
  }
}
