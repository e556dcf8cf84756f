import { CoreBlockComponent } from './block/block';
import { CoreBlockCourseBlocksComponent } from './course-blocks/course-blocks';
import { CoreBlockOnlyTitleComponent } from './only-title-block/only-title-block';
import { CoreBlockPreRenderedComponent } from './pre-rendered-block/pre-rendered-block';

// The compiler needs the members of the list as exports of this file.
export {
  CoreBlockComponent,
  CoreBlockCourseBlocksComponent,
  CoreBlockOnlyTitleComponent,
  CoreBlockPreRenderedComponent,
};

/** Components for blocks that the pages of site plugins can use. */
export const CoreBlockComponentsModule = [
  CoreBlockComponent,
  CoreBlockOnlyTitleComponent,
  CoreBlockPreRenderedComponent,
  CoreBlockCourseBlocksComponent,
] as const;
