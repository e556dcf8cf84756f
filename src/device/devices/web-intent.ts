import { Injectable } from '@angular/core';
import { NEVER, Observable } from 'rxjs';
import { phoneBridge } from '../shells';

/** What another Android app asks of this one, or the other way round. */
export interface CoreIntent {
  action: string;
  url?: string;
  type?: string;
  extras?: Record<string, any>;
}

/** Requests between Android apps. Anywhere else there are none. */
@Injectable({ providedIn: 'root', useFactory: () => phoneBridge()?.webIntent ?? new CoreDeviceWebIntent() })
export class CoreDeviceWebIntent {
  readonly received: Observable<CoreIntent> = NEVER;

  start(_intent: CoreIntent): Promise<unknown> {
    return Promise.reject(new Error('start is only supported in mobile devices'));
  }
}
