import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  DoCheck,
  EventEmitter,
  Input,
  NgZone,
  OnChanges,
  OnDestroy,
  Output,
  SimpleChanges,
  inject,
} from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { CoreDownloadRefreshComponent } from '@components/download-refresh/download-refresh';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreConstants, CoreDownloadStatus } from '@constants';
import { CoreDeviceNetwork } from '@device/devices/network';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreAppProvider } from '@providers/app';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import type { CorePackageStatusChangedData } from '@providers/filepool';
import { CoreNavStack } from '@providers/navigator';
import { whenPluginsHaveJoined } from '@providers/plugins-loaded';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { isTrueOrOne, toNumber } from '@providers/utils/utils/flags';
import type { CoreCourseModulePrefetchHandler } from '../../classes/module-prefetch-handler';
import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseHelperProvider } from '../../providers/helper';
import { CoreCourseModuleDelegate, CoreCourseModuleHandlerButton } from '../../providers/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '../../providers/module-prefetch-delegate';
import type {
  CoreCourseModuleCompletionData,
  CoreCourseModuleData,
  CoreCourseSectionData,
} from '../../site-functions';
import { CoreCourseModuleCompletionComponent } from '../module-completion/module-completion';

/** Data of the output `statusChanged`. */
export interface CoreCourseModuleStatusChangedData {
  sectionId?: number;
  moduleId: number;
  courseId: number;
}

/** One module in a list: its name and details, whether it is complete, and whether it is downloaded. */
@Component({
  selector: 'core-course-module',
  templateUrl: 'module.html',
  styleUrl: 'module.scss',
  imports: [
    CoreCourseModuleCompletionComponent,
    CoreDownloadRefreshComponent,
    CoreExternalContentDirective,
    IonSpinner,
    NgTemplateOutlet,
    PAGE_PARTS,
  ],
})
export class CoreCourseModuleComponent implements OnChanges, DoCheck, OnDestroy {
  @Input() module!: CoreCourseModuleData;
  @Input({ transform: toNumber }) courseId!: number;
  @Input() section?: CoreCourseSectionData;
  /** Whether to show download buttons. */
  @Input({ transform: isTrueOrOne })
  set downloadEnabled(value: boolean) {
    this.isDownloadEnabled = value;
    this.askStatus();
  }
  get downloadEnabled(): boolean {
    return this.isDownloadEnabled;
  }
  @Output() readonly completionChanged = new EventEmitter<CoreCourseModuleCompletionData>();
  /** Set when a download from this row has finished. */
  @Output() readonly statusChanged = new EventEmitter<CoreCourseModuleStatusChangedData>();

  protected downloadStatus?: CoreDownloadStatus;
  protected canCheckUpdates = false;
  protected spinner = false;

  private readonly app = inject(CoreAppProvider);
  private readonly course = inject(CoreCourseProvider);
  private readonly courseHelper = inject(CoreCourseHelperProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly events = inject(CoreEventsProvider);
  private readonly modules = inject(CoreCourseModuleDelegate);
  private readonly navCtrl = inject(CoreNavStack, { optional: true });
  private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
  private readonly sites = inject(CoreSitesProvider);
  private readonly zone = inject(NgZone);

  protected isOnline = this.app.isOnline();
  private readonly networkSubscription = inject(CoreDeviceNetwork)
    .onchange()
    .subscribe(() => this.zone.run(() => this.connectionChanged()));
  private isDownloadEnabled = false;
  private prefetchHandler?: CoreCourseModulePrefetchHandler;
  private statusObserver?: CoreEventObserver;
  private followsDownload = false;
  private statusCalculated = false;
  private isDestroyed = false;

  constructor() {
    whenPluginsHaveJoined(this.modules, () => this.isOutdated() && this.useHandlerData());
  }

  /** Whether a tap opens the module. */
  protected get isClickable(): boolean {
    return !!this.module.handlerData?.action && this.module.uservisible !== false;
  }

  /**
   * Offline, nothing can be downloaded, so the row only shows which modules can be opened, even with an outdated copy.
   */
  protected get shownStatus(): CoreDownloadStatus | undefined {
    const { DOWNLOADED, OUTDATED } = CoreConstants;
    if (this.isOnline) {
      return this.downloadStatus;
    }

    return this.downloadStatus === DOWNLOADED || this.downloadStatus === OUTDATED ? DOWNLOADED : undefined;
  }

  /**
   * Whether the row only contains a text of the course. In an `ion-label`, its headings would be smaller than the names
   * of activities.
   */
  protected get isText(): boolean {
    return !this.isClickable && !this.module.handlerData?.icon;
  }

  /** When the course is reloaded, the rows get new records. */
  ngOnChanges({ module: change }: SimpleChanges<CoreCourseModuleComponent>): void {
    if (!change) {
      return;
    }
    change.previousValue?.handlerData?.onDestroy?.();
    this.useHandlerData();
  }

  /** Handlers may add the download later: some have to ask the site first. */
  ngDoCheck(): void {
    if (!this.followsDownload && this.module?.handlerData?.showDownloadButton) {
      this.followsDownload = true;
      this.prefetchHandler = this.prefetchDelegate.getPrefetchHandlerFor(this.module);
      this.canCheckUpdates = this.prefetchDelegate.canCheckUpdates();
      this.statusObserver ??= this.events.on(
        CoreEventsProvider.PACKAGE_STATUS_CHANGED,
        (data: CorePackageStatusChangedData) => void this.packageChanged(data),
        this.sites.getCurrentSiteId(),
      );
      this.askStatus();
    }
  }

  ngOnDestroy(): void {
    this.isDestroyed = true;
    this.networkSubscription.unsubscribe();
    this.statusObserver?.off();
    this.module.handlerData?.onDestroy?.();
  }

  /** An element in the row may have handled the tap, such as a link in its description. */
  protected moduleClicked(event: Event): void {
    if (this.isClickable && this.navCtrl && !event.defaultPrevented) {
      this.module.handlerData!.action!(event, this.navCtrl, this.module, this.courseId);
    }
  }

  protected buttonClicked(event: Event, button: CoreCourseModuleHandlerButton): void {
    event.preventDefault();
    event.stopPropagation();
    if (this.navCtrl) {
      button.action(event, this.navCtrl, this.module, this.courseId);
    }
  }

  protected async download(refresh: boolean): Promise<void> {
    const { prefetchHandler: handler, module, courseId } = this;
    if (!handler) {
      return;
    }
    this.spinner = true;
    try {
      const size = await handler.getDownloadSize(module, courseId, true);
      await this.courseHelper.prefetchModule(handler, module, size, courseId, refresh);
      this.statusChanged.emit({ sectionId: this.section?.id, moduleId: module.id, courseId });
    } catch (error) {
      this.spinner = false;
      if (!this.isDestroyed) {
        void this.domUtils.showErrorModalDefault(error, 'core.errordownloading', true);
      }
    }
  }

  /** Whether a site plugin has added support for this type of module since the row got its data. */
  private isOutdated(): boolean {
    const { handlerData, modname } = this.module;

    return (
      handlerData?.handlerName !== undefined &&
      handlerData.handlerName !== this.modules.getHandlerName(modname)
    );
  }

  private useHandlerData(): void {
    const { courseId, module, section } = this;
    if (this.isOutdated()) {
      module.handlerData!.onDestroy?.();
      module.handlerData = this.modules.getModuleDataFor(module.modname, module, courseId, section?.id, true);
    }
    module.handlerData ??= { title: module.name };
    module.handlerData.a11yTitle ??= module.handlerData.title;
    module.modnametranslated = this.course.translateModuleName(module.modname) || '';
    this.followsDownload = false;
    this.statusCalculated = false;
  }

  private connectionChanged(): void {
    this.isOnline = this.app.isOnline();
    // The status must be checked again, since only the site knows whether the module is outdated.
    this.statusCalculated = false;
    this.askStatus();
  }

  /** Reads the status once for each record, if the row shows it. Later changes come as events. */
  private askStatus(): void {
    const isTold = this.isDownloadEnabled || !this.isOnline;
    if (isTold && !this.statusCalculated && this.module?.handlerData?.showDownloadButton) {
      this.statusCalculated = true;
      this.spinner ||= this.isDownloadEnabled && !this.downloadStatus;
      this.prefetchDelegate.getModuleStatus(this.module, this.courseId).then(
        status => this.showStatus(status),
        () => (this.spinner = false),
      );
    }
  }

  private async packageChanged({
    component,
    componentId,
    status,
  }: CorePackageStatusChangedData): Promise<void> {
    if (Number(componentId) !== this.module.id || component !== this.prefetchHandler?.component) {
      return;
    }
    this.showStatus(await this.prefetchDelegate.determineModuleStatus(this.module, status));
  }

  private showStatus(status?: CoreDownloadStatus): void {
    if (status) {
      this.spinner = false;
      this.downloadStatus = status;
      this.module.handlerData?.updateStatus?.(status);
    }
  }
}
