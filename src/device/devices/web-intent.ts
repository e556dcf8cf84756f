import { Injectable } from '@angular/core';
import { NEVER, Observable } from 'rxjs';
import { phoneBridge } from '../shells';

/** A request from another Android app to this one, or the reverse. */
export interface CoreIntent {
  action: string;
  url?: string;
  type?: string;
  extras?: Record<string, any>;
}

/** Requests between Android apps. On other systems there are none. */
@Injectable({ providedIn: 'root', useFactory: () => phoneBridge()?.webIntent ?? new CoreDeviceWebIntent() })
export class CoreDeviceWebIntent {
  readonly received: Observable<CoreIntent> = NEVER;

  start(_intent: CoreIntent): Promise<unknown> {
    return Promise.reject(new Error('start is only supported in mobile devices'));
  }
}
