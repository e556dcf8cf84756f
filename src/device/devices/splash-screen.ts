import { Injectable } from '@angular/core';
import { phoneBridge } from '../shells';

/** The picture that covers the app while it starts. Outside the phone there is none. */
@Injectable({
  providedIn: 'root',
  useFactory: () => phoneBridge()?.splashScreen ?? new CoreDeviceSplashScreen(),
})
export class CoreDeviceSplashScreen {
  show(): void {}

  hide(): void {}
}
