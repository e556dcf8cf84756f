import { Injectable } from '@angular/core';
import { NEVER, Observable } from 'rxjs';
import { phoneBridge } from '../shells';

/** The on-screen keyboard. Outside the phone it is never shown or hidden. */
@Injectable({ providedIn: 'root', useFactory: () => phoneBridge()?.keyboard ?? new CoreDeviceKeyboard() })
export class CoreDeviceKeyboard {
  readonly shown: Observable<{ keyboardHeight: number }> = NEVER;
  readonly hidden: Observable<unknown> = NEVER;

  show(): void {}

  hide(): void {}
}
