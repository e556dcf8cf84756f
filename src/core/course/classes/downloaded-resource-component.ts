import { Directive, inject } from '@angular/core';
import { CoreAppProvider } from '@providers/app';
import { CoreCourseProvider } from '../providers/course';
import { CoreCourseModuleMainResourceComponent } from './main-resource-component';
import type { CoreCourseResourcePrefetchHandlerBase } from './resource-prefetch-handler';

/** Base of the views of resources that are downloaded whenever they are shown, so that they open offline too. */
@Directive()
export abstract class CoreCourseDownloadedResourceComponent extends CoreCourseModuleMainResourceComponent {
  protected abstract readonly prefetchHandler: CoreCourseResourcePrefetchHandlerBase;

  protected readonly app = inject(CoreAppProvider);
  protected readonly course = inject(CoreCourseProvider);

  /** Shows the module after its download. What was there before may be enough when that fails: the user is told after. */
  protected async downloadAndShow(show: () => Promise<unknown>): Promise<void> {
    const module = this.module!;
    const courseId = this.courseId!;
    const failure = await this.prefetchHandler.download(module, courseId).then(
      () => undefined,
      error => ({ error }),
    );
    await this.course.loadModuleContents(module, courseId);
    await show();
    if (failure && this.app.isOnline()) {
      this.showErrorDownloadingSomeFiles(failure.error);
    }
  }

  /** The site may count the activity as complete by a view. */
  protected checkCompletion(viewReport: Promise<unknown>): Promise<void> {
    return this.course.checkCompletionAfterView(viewReport, this.courseId!, this.module!.completiondata);
  }
}

/** Loads a page into the frame of a view, also when it stands there already: its files may be new. */
export function showInFrame(view: { src: string }, url: string): void {
  if (view.src !== url) {
    view.src = url;

    return;
  }
  view.src = '';
  // The frame has to see both.
  setTimeout(() => (view.src = url));
}
