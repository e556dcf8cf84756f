import { CoreCommentsCommentsComponent } from './comments/comments';

// The compiler needs the members of the list as exports of this file.
export { CoreCommentsCommentsComponent };

/** The component that shows the number of comments and opens them. */
export const CoreCommentsComponentsModule = [CoreCommentsCommentsComponent] as const;
