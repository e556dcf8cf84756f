import { AddonForumDiscussionOptionsMenuComponent } from './discussion-options-menu/discussion-options-menu';
import { AddonModForumIndexComponent } from './index/index';
import { AddonForumPostOptionsMenuComponent } from './post-options-menu/post-options-menu';
import { AddonModForumPostComponent } from './post/post';

/** What the pages of site plugins can use of forums. */
export const AddonModForumComponentsModule = [
  AddonModForumIndexComponent,
  AddonModForumPostComponent,
  AddonForumDiscussionOptionsMenuComponent,
  AddonForumPostOptionsMenuComponent,
];
