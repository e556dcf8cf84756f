import { Directive, inject } from '@angular/core';
import { CoreConstants } from '@constants';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolProvider } from '@providers/filepool';
import { timeoutPromise } from '@providers/utils/async';
import { CoreCourseModuleMainResourceComponent } from './main-resource-component';
import type { CoreCourseResourcePrefetchHandlerBase } from './resource-prefetch-handler';

/** How long the renewal of a resource that lies on the device may keep its reader waiting, in milliseconds. */
const RENEWAL_PATIENCE = 2000;

/** Base of the views of resources that are downloaded whenever they are shown, so that they open offline too. */
@Directive()
export abstract class CoreCourseDownloadedResourceComponent extends CoreCourseModuleMainResourceComponent {
  protected abstract readonly prefetchHandler: CoreCourseResourcePrefetchHandlerBase;

  private readonly fileHelper = inject(CoreFileHelperProvider);
  private readonly filepool = inject(CoreFilepoolProvider);
  /** What the site said of the files when they were shown last. */
  private shownContents?: string;

  /**
   * Shows the module after its download. What was there before may be enough when that fails: the user is told after.
   *
   * @param refresh Whether the user has asked for what is new, and waits for it.
   * @param show Learns whether files may be new: otherwise its reader goes on with what is there.
   */
  protected async downloadAndShow(
    refresh: boolean,
    show: (isNew: boolean) => Promise<unknown>,
  ): Promise<void> {
    const module = this.module!;
    const courseId = this.courseId!;
    const mayWait = refresh || !(await this.isDownloaded());
    if (!mayWait) {
      // Later, this question would wait for the same one of the download.
      await this.courseProvider.loadModuleContents(module, courseId, undefined, true);
    }
    const download = this.prefetchHandler.download(module, courseId).then(
      () => undefined,
      error => ({ error }),
    );
    // A site that is silent for long brings it the next time.
    const failure = await (mayWait
      ? download
      : timeoutPromise(download, RENEWAL_PATIENCE).catch(() => undefined));
    await this.courseProvider.loadModuleContents(module, courseId);
    const contents = JSON.stringify(module.contents);
    const isNew = refresh || contents !== this.shownContents;
    this.shownContents = contents;
    await show(isNew);
    if (failure && this.appProvider.isOnline() && !(await this.hasAllFiles().catch(() => false))) {
      this.showErrorDownloadingSomeFiles(failure.error);
    }
  }

  private async isDownloaded(): Promise<boolean> {
    const siteId = this.sitesProvider.getCurrentSiteId();
    const stored = await this.filepool
      .getPackageData(siteId, this.component!, this.module!.id)
      .catch(() => undefined);

    return stored?.status === CoreConstants.DOWNLOADED;
  }

  /** Whether the device has every file of the module, as new as it is known to be. */
  private async hasAllFiles(): Promise<boolean> {
    const siteId = this.sitesProvider.getCurrentSiteId();
    const files = await this.prefetchHandler.getFiles(this.module!, this.courseId!);
    const states = await Promise.all(
      files.map(file =>
        this.filepool.getFileStateByUrl(siteId, this.fileHelper.getFileUrl(file)!, file.timemodified),
      ),
    );

    return states.every(state => state === CoreConstants.DOWNLOADED);
  }
}

/**
 * Loads a page into the frame of a view.
 *
 * @param isNew Whether it is also loaded when it stands there already, since its files may be new.
 */
export function showInFrame(view: { src: string }, url: string, isNew = true): void {
  if (view.src !== url || !isNew) {
    view.src = url;

    return;
  }
  view.src = '';
  // The frame has to see both.
  setTimeout(() => (view.src = url));
}
