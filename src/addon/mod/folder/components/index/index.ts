import { Component, Injector, Input, OnInit, inject } from '@angular/core';
import { CoreFileComponent } from '@components/file/file';
import { PAGE_PARTS } from '@components/page-parts';
import { ACTIVITY_PARTS } from '@core/course/components/activity-parts';
import { CoreCourseModuleMainResourceComponent } from '@core/course/classes/main-resource-component';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseModuleData } from '@core/course/site-functions';
import { CoreAppProvider } from '@providers/app';
import { toNumber } from '@providers/utils/utils/flags';
import { AddonModFolderProvider } from '../../providers/folder';
import {
  AddonModFolderEntry,
  AddonModFolderHelperProvider,
  AddonModFolderSubfolder,
  isSubfolder,
} from '../../providers/helper';

/** A folder, or one of its sub-folders: its description and what lies in it. */
@Component({
  selector: 'addon-mod-folder-index',
  templateUrl: 'index.html',
  imports: [ACTIVITY_PARTS, CoreFileComponent, PAGE_PARTS],
})
export class AddonModFolderIndexComponent extends CoreCourseModuleMainResourceComponent implements OnInit {
  /** Where a sub-folder lies. Empty for the folder itself. */
  @Input() path = '';
  /** The module that a sub-folder belongs to: its files are counted and removed with it. */
  @Input({ transform: toNumber }) moduleId?: number;

  override component = AddonModFolderProvider.COMPONENT;
  contents: AddonModFolderEntry[] = [];
  canGetFolder = false;

  protected readonly isSubfolder = isSubfolder;
  private readonly app = inject(CoreAppProvider);
  private readonly course = inject(CoreCourseProvider);
  private readonly folders = inject(AddonModFolderProvider);
  private readonly helper = inject(AddonModFolderHelperProvider);

  constructor() {
    super(inject(Injector), 'AddonModFolderIndexComponent');
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.canGetFolder = this.folders.isGetFolderWSAvailable();
    if (this.path) {
      this.componentId = this.moduleId;
      this.contents = (this.module as unknown as AddonModFolderSubfolder).contents;
      this.loaded = true;
      this.refreshIcon = 'refresh';
    } else {
      void this.open();
    }
  }

  protected openFolder(folder: AddonModFolderSubfolder): void {
    void this.navCtrl?.push('AddonModFolderIndexPage', {
      path: folder.filepath,
      courseId: this.courseId,
      module: folder,
      moduleId: this.componentId,
    });
  }

  protected override async fetchContent(refresh = false): Promise<void> {
    const module = this.module!;
    const courseId = this.courseId!;
    try {
      if (this.canGetFolder) {
        const folder = await this.folders.getFolder(courseId, module.id);
        await this.course.loadModuleContents(module, courseId, undefined, false, refresh);
        this.showModuleData(folder, module);
      } else {
        const current = await this.course.getModule(module.id, courseId);
        if (!current.contents?.length && !this.app.isOnline()) {
          // What is stored may lack them.
          current.contents = module.contents;
        }
        this.module = current;
        this.showModuleData(current, current);
      }
    } finally {
      void this.fillContextMenu(refresh).catch(() => undefined);
    }
  }

  protected override invalidateContent(): Promise<void> {
    return this.folders.invalidateContent(this.module!.id, this.courseId!);
  }

  private async open(): Promise<void> {
    await this.loadContent();
    const { instance, name, completiondata } = this.module!;
    await this.course.checkCompletionAfterView(
      this.folders.logView(instance!, name),
      this.courseId!,
      completiondata,
    );
  }

  private showModuleData(
    folder: { name: string; intro?: string; description?: string },
    { contents }: CoreCourseModuleData,
  ): void {
    this.description = folder.intro || folder.description;
    this.dataRetrieved.emit(folder);
    this.contents = this.helper.formatContents(contents);
  }
}
