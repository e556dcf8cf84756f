import { CoreCommentsCommentsComponent } from './comments/comments';

// The compiler looks for the members of the list among the exports of this file.
export { CoreCommentsCommentsComponent };

/** What the pages of site plugins can use of comments. */
export const CoreCommentsComponentsModule = [CoreCommentsCommentsComponent] as const;
