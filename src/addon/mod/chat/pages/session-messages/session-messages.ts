import { Component, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreTextContextDirective } from '@directives/text-context';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { AddonModChatMessagesComponent } from '../../components/messages/messages';
import { AddonModChatProvider } from '../../providers/chat';
import { AddonModChatHelperProvider } from '../../providers/helper';
import { AddonModChatMessageBlock, AddonModChatMessageList } from '../../providers/message-list';

/** The messages of a past session. */
@Component({
  selector: 'page-addon-mod-chat-session-messages',
  templateUrl: './session-messages.html',
  imports: [AddonModChatMessagesComponent, CoreLoadFailureComponent, CoreTextContextDirective, PAGE_PARTS],
})
export class AddonModChatSessionMessagesPage implements OnInit {
  private readonly params = inject(CoreNavParams);
  private readonly helper = inject(AddonModChatHelperProvider);
  private readonly provider = inject(AddonModChatProvider);
  private readonly sites = inject(CoreSitesProvider);
  private readonly tellLoadFailure = injectLoadFailureTeller();

  readonly courseId: number = this.params.get('courseId');
  readonly cmId: number = this.params.get('cmId');
  readonly currentUserId = this.sites.getCurrentSiteUserId();
  blocks: readonly AddonModChatMessageBlock[] = [];
  loaded = false;
  hasFailed = false;

  private readonly chatId: number = this.params.get('chatId');
  private readonly groupId: number = this.params.get('groupId');
  private readonly sessionStart: number = this.params.get('sessionStart');
  private readonly sessionEnd: number = this.params.get('sessionEnd');
  private readonly siteId = this.sites.getCurrentSiteId();

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshMessages());
  }

  ngOnInit(): void {
    void this.fetchMessages();
  }

  async fetchMessages(): Promise<void> {
    const { chatId, courseId, currentUserId, groupId, provider, sessionEnd, sessionStart, siteId } = this;
    const list = new AddonModChatMessageList(provider, this.helper, currentUserId, courseId, siteId);
    try {
      list.add(await provider.getSessionMessages(chatId, sessionStart, sessionEnd, groupId, false, siteId));
      this.blocks = list.blocks;
      this.hasFailed = false;
    } catch (error) {
      this.hasFailed = !this.blocks.length;
      this.tellLoadFailure(error, 'addon.mod_chat.errorwhileretrievingmessages');
    }
    this.loaded = true;
  }

  async refreshMessages(refresher?: IonRefresher): Promise<void> {
    await this.provider
      .invalidateSessionMessages(this.chatId, this.sessionStart, this.groupId, this.siteId)
      .catch(() => undefined);
    await this.fetchMessages();
    void refresher?.complete();
  }
}
