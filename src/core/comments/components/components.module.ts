import { CoreCommentsCommentsComponent } from './comments/comments';

// The compiler looks for the members of the list among the exports of this file.
export { CoreCommentsCommentsComponent };

/** What shows how many comments something has, and leads to them. */
export const CoreCommentsComponentsModule = [CoreCommentsCommentsComponent] as const;
