import { Injectable } from '@angular/core';
import { NEVER, Observable } from 'rxjs';
import { phoneBridge } from '../shells';

/** Outside the phone it does nothing. */
@Injectable({
  providedIn: 'root',
  useFactory: () => phoneBridge()?.screenOrientation ?? new CoreDeviceScreenOrientation(),
})
export class CoreDeviceScreenOrientation {
  /** "portrait-primary", "landscape-primary" … */
  get type(): string {
    return screen.orientation?.type ?? '';
  }

  readonly changes: Observable<unknown> = NEVER;

  lock(_orientation: string): Promise<unknown> {
    return Promise.resolve();
  }

  unlock(): void {}
}
