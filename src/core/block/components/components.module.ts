import { CoreBlockComponent } from './block/block';
import { CoreBlockCourseBlocksComponent } from './course-blocks/course-blocks';
import { CoreBlockOnlyTitleComponent } from './only-title-block/only-title-block';
import { CoreBlockPreRenderedComponent } from './pre-rendered-block/pre-rendered-block';

// The compiler looks for the members of the list among the exports of this file.
export {
  CoreBlockComponent,
  CoreBlockCourseBlocksComponent,
  CoreBlockOnlyTitleComponent,
  CoreBlockPreRenderedComponent,
};

/** What the pages of site plugins can use of blocks. */
export const CoreBlockComponentsModule = [
  CoreBlockComponent,
  CoreBlockOnlyTitleComponent,
  CoreBlockPreRenderedComponent,
  CoreBlockCourseBlocksComponent,
] as const;
