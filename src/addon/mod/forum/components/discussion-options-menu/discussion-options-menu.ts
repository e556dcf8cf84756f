import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import {
  AddonModForumDiscussionFlags,
  AddonModForumDiscussionStateProvider,
} from '../../providers/discussion-state';
import type { AddonModForumDiscussion } from '../../providers/forum';

/** Locks, pins and stars a discussion of the list. */
@Component({
  selector: 'addon-forum-discussion-options-menu',
  templateUrl: './discussion-options-menu.html',
  imports: [PAGE_PARTS],
})
export class AddonForumDiscussionOptionsMenuComponent {
  private readonly params = inject(CoreNavParams);
  private readonly overlay = inject(CoreModalRef);
  private readonly states = inject(AddonModForumDiscussionStateProvider);

  readonly discussion: AddonModForumDiscussion = this.params.get('discussion');
  readonly canPin: boolean = this.params.get('canPin');

  setLockState(locked: boolean): Promise<void> {
    return this.change({ locked });
  }

  setPinState(pinned: boolean): Promise<void> {
    return this.change({ pinned });
  }

  toggleFavouriteState(starred: boolean): Promise<void> {
    return this.change({ starred });
  }

  private async change(flags: AddonModForumDiscussionFlags): Promise<void> {
    const place = {
      forumId: this.params.get<number>('forumId'),
      cmId: this.params.get<number>('cmId'),
      courseId: this.params.get<number>('courseId'),
    };
    if (await this.states.change(this.discussion.discussion, flags, place)) {
      await this.overlay.dismiss();
    }
  }
}
