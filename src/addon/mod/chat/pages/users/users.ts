import { Component, NgZone, OnInit, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreDeviceNetwork } from '@device/devices/network';
import { CoreAppProvider } from '@providers/app';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import { CoreSitesProvider } from '@providers/sites';
import { AddonModChatProvider } from '../../providers/chat';
import type { AddonModChatUser } from '../../site-functions';

/** The result of the modal. */
export interface AddonModChatUsersResult {
  users: AddonModChatUser[];
  /** The name of the person to talk to. */
  talkTo?: string;
  /** The id of the person to beep. */
  beepTo?: number;
}

/** The people in a chat. The user can choose one to talk to, or to beep. */
@Component({
  selector: 'page-addon-mod-chat-users',
  templateUrl: './users.html',
  imports: [CoreLoadFailureComponent, CoreModalHeaderComponent, CoreUserAvatarComponent, PAGE_PARTS],
})
export class AddonModChatUsersPage implements OnInit {
  private readonly app = inject(CoreAppProvider);
  private readonly modal = inject(CoreModalRef);
  private readonly provider = inject(AddonModChatProvider);
  private readonly sites = inject(CoreSitesProvider);
  private readonly sessionId: string = inject(CoreNavParams).get('sessionId');
  private readonly tellLoadFailure = injectLoadFailureTeller();

  readonly currentUserId = this.sites.getCurrentSiteUserId();
  users: AddonModChatUser[] = [];
  usersLoaded = false;
  protected hasFailed = false;
  isOnline = this.app.isOnline();

  constructor() {
    const zone = inject(NgZone);
    inject(CoreDeviceNetwork)
      .onchange()
      .pipe(takeUntilDestroyed())
      .subscribe(() => zone.run(() => (this.isOnline = this.app.isOnline())));
  }

  async ngOnInit(): Promise<void> {
    this.usersLoaded = false;
    try {
      this.users = (await this.provider.getChatUsers(this.sessionId)).users;
      this.hasFailed = false;
    } catch (error) {
      this.hasFailed = true;
      this.tellLoadFailure(error, 'addon.mod_chat.errorwhilegettingchatusers');
    }
    this.usersLoaded = true;
  }

  readonly closeModal = (): void => this.close();

  talkTo({ fullname }: AddonModChatUser): void {
    this.close({ talkTo: fullname });
  }

  beepTo({ id }: AddonModChatUser): void {
    this.close({ beepTo: id });
  }

  private close(choice: Omit<AddonModChatUsersResult, 'users'> = {}): void {
    const result: AddonModChatUsersResult = { users: this.users, ...choice };
    void this.modal.dismiss(result);
  }
}
