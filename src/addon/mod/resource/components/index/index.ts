import { Component, OnInit, inject } from '@angular/core';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { PAGE_PARTS } from '@components/page-parts';
import {
  CoreCourseDownloadedResourceComponent,
  showInFrame,
} from '@core/course/classes/downloaded-resource-component';
import { ACTIVITY_PARTS } from '@core/course/components/activity-parts';
import { isOn } from '@providers/utils/utils/flags';
import { AddonModResourceHelperProvider } from '../../providers/helper';
import { AddonModResourcePrefetchHandler } from '../../handlers/prefetch-handler';
import { AddonModResourceProvider } from '../../providers/resource';

/** The view of a file: web pages in a frame, pictures and media directly, and a button that opens other files. */
@Component({
  selector: 'addon-mod-resource-index',
  templateUrl: 'index.html',
  styleUrl: '../../../../../core/course/classes/framed-page.scss',
  imports: [ACTIVITY_PARTS, CoreIframeComponent, PAGE_PARTS],
})
export class AddonModResourceIndexComponent extends CoreCourseDownloadedResourceComponent implements OnInit {
  override component = AddonModResourceProvider.COMPONENT;

  canGetResource = false;
  /** Whether the description is shown above the file. */
  displayDescription = true;
  mode?: 'iframe' | 'embedded' | 'external';
  src = '';
  /** HTML. */
  contentText = '';

  protected override readonly service = inject(AddonModResourceProvider);
  protected override readonly prefetchHandler = inject(AddonModResourcePrefetchHandler);
  private readonly helper = inject(AddonModResourceHelperProvider);

  override get isWide(): boolean {
    return this.mode === 'iframe';
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.canGetResource = this.service.isGetResourceWSAvailable();
    void this.load({ fromStore: true });
  }

  async open(): Promise<void> {
    const module = this.module!;
    const canOpen =
      (await this.prefetchHandler.isDownloadable(module, this.courseId!)) &&
      (await this.helper.isMainFileDownloadable(module));
    if (canOpen) {
      await this.helper.openModuleFile(module, this.courseId!);
    } else {
      await this.sitesProvider.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(module.url!);
    }
  }

  protected override async fetchContent(refresh: boolean): Promise<void> {
    const module = this.module!;
    await this.loadModuleContents();
    if (!module.contents?.length) {
      throw this.translate.instant('core.filenotfound');
    }
    const display = await this.loadResource().catch(() => undefined);

    if (this.helper.isDisplayedInIframe(module)) {
      await this.downloadAndShow(refresh, async isNew => {
        showInFrame(this, await this.helper.getIframeSrc(module), isNew);
        this.mode = 'iframe';
      });
    } else if (this.helper.isDisplayedEmbedded(module, display)) {
      this.mode = 'embedded';
      this.contentText = await this.helper.getEmbeddedHtml(module, this.courseId!);
      this.mode = this.contentText ? 'embedded' : 'external';
    } else {
      this.mode = 'external';
    }
  }

  /** Reads the settings of the resource. Returns how to show the file. */
  private async loadResource(): Promise<number | undefined> {
    const { id } = this.module!;
    if (!this.canGetResource) {
      const module = await this.courseProvider.getModule(id, this.courseId);
      this.dataRetrieved.emit(module);

      return undefined;
    }

    const resource = await this.service.getResourceData(this.courseId!, id);
    const { printintro = true } = this.textUtils.unserialize(resource.displayoptions) ?? {};
    this.displayDescription = isOn(printintro);
    this.dataRetrieved.emit(resource);

    return resource.display;
  }
}
