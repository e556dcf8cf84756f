import { Observable, Subject, from } from 'rxjs';
import type { CoreDevicePush, CorePushChannel, CorePushMessage, CorePushObject } from '@device/devices/push';

/** A push service without a network: the test decides which messages arrive, and which ones the user opens. */
export class TestPush implements CoreDevicePush {
  /** The options of each initialisation. */
  readonly setups: { android?: object; ios?: object }[] = [];
  private readonly messages = new Subject<CorePushMessage>();
  /** Opened before there was a listener. */
  private waiting: CorePushMessage[] = [];

  /** @param clear Removes the notifications from the device. */
  constructor(
    public pushId = 'push-id',
    private readonly clear = (): void => {},
  ) {}

  init(options: { android?: object; ios?: object }): CorePushObject {
    this.setups.push(options);
    const events: Record<string, Observable<unknown>> = {
      registration: from(Promise.resolve({ registrationId: this.pushId })),
      notification: new Observable<CorePushMessage>(listener => {
        const subscription = this.messages.subscribe(listener);
        this.waiting.splice(0).forEach(message => listener.next(message));

        return subscription;
      }),
      error: new Subject(),
    };

    const service: Partial<CorePushObject> = {
      on: (name: string) => events[name] as Observable<any>,
      clearAllNotifications: async () => this.clear(),
    };

    return service as CorePushObject;
  }

  async createChannel(_channel: CorePushChannel): Promise<void> {}

  /** A message arrives while the app is in use. */
  arrive({ additionalData, ...message }: CorePushMessage): void {
    this.messages.next({ ...message, additionalData: { ...additionalData, foreground: true } });
  }

  /** The user opens a message that has arrived while the app wasn't in use. */
  open({ additionalData, ...message }: CorePushMessage): void {
    const opened = { ...message, additionalData: { ...additionalData, foreground: false } };
    if (this.messages.observed) {
      this.messages.next(opened);
    } else {
      this.waiting.push(opened);
    }
  }
}
