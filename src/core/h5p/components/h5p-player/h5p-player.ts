import {
  Component,
  ElementRef,
  Input,
  NgZone,
  OnChanges,
  OnDestroy,
  SimpleChanges,
  inject,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDownloadRefreshComponent } from '@components/download-refresh/download-refresh';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import type { CoreDownloadStatus } from '@constants';
import { CoreLinkDirective } from '@directives/link';
import { CoreAboutPipe } from '@pipes/about';
import { CoreAppProvider } from '@providers/app';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreLoggerProvider } from '@providers/logger';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { decodeURIComponentSafely } from '@providers/utils/text/escape';
import { addParamsToUrl, extractUrlParams } from '@providers/utils/url/params';
import { CoreH5PProvider } from '../../providers/h5p';
import { CoreH5PInstallingData, INSTALLING_EVENT } from '../../providers/h5p/installation';

/**
 * An interactive content (H5P) in a text. It starts after a tap: from the device if its package is downloaded, otherwise
 * on the site's own page.
 */
@Component({
  selector: 'core-h5p-player',
  templateUrl: './h5p-player.html',
  styleUrl: './h5p-player.scss',
  imports: [
    CoreAboutPipe,
    CoreDownloadRefreshComponent,
    CoreIconComponent,
    CoreIframeComponent,
    CoreLinkDirective,
    CoreLoadFailureComponent,
    IonButton,
    IonSpinner,
    TranslatePipe,
  ],
})
export class CoreH5PPlayerComponent implements OnChanges, OnDestroy {
  /** The site's page that plays the package. Its parameter `url` is the address of the package. */
  @Input() src?: string;
  /** The component that the downloaded package belongs to. */
  @Input() component?: string;
  @Input() componentId?: string | number;

  protected name = '';
  protected playerSrc?: string;
  protected showPackage = false;
  /** An external page in full screen could look like the app. */
  protected mayFillScreen = false;
  protected loading = false;
  protected calculating = true;
  protected canDownload = false;
  protected state?: CoreDownloadStatus;
  /** The percentage of the package that is unpacked. */
  protected percentage?: number;
  /** Whether the package didn't start, because it is broken. */
  protected hasFailed = false;

  readonly elementRef: ElementRef<HTMLElement> = inject(ElementRef);
  private readonly app = inject(CoreAppProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly events = inject(CoreEventsProvider);
  private readonly fileHelper = inject(CoreFileHelperProvider);
  private readonly filepool = inject(CoreFilepoolProvider);
  private readonly h5p = inject(CoreH5PProvider);
  private readonly logger = inject(CoreLoggerProvider).getInstance('CoreH5PPlayerComponent');
  private readonly mimetypeUtils = inject(CoreMimetypeUtilsProvider);
  private readonly pluginFiles = inject(CorePluginFileDelegate);
  private readonly site = inject(CoreSitesProvider).getCurrentSite();
  private readonly siteId = this.site?.getId() ?? '';
  private readonly zone = inject(NgZone);

  private urlParams: Record<string, string> = {};
  private observers: CoreEventObserver[] = [];
  /** Whether to download a newer package after this one was closed: the download deletes the files of the older one. */
  private isDownloadDue = false;
  /** The latest check whether the package is on the device. */
  private stateKnown = Promise.resolve();

  ngOnChanges({ src }: SimpleChanges<CoreH5PPlayerComponent>): void {
    if (src && !this.showPackage) {
      this.urlParams = extractUrlParams(this.src);
      const fileName = this.urlParams['url']?.split(/[?#]/)[0].split('/').pop() ?? '';
      this.name = this.mimetypeUtils.removeExtension(decodeURIComponentSafely(fileName));
      void this.followState();
    }
  }

  ngOnDestroy(): void {
    this.observers.forEach(observer => observer.off());
    removeEventListener('message', this.hearFailure);
    this.src = undefined;
    if (this.isDownloadDue) {
      void this.attemptDownloadInBg();
    }
  }

  protected async play(event?: Event): Promise<void> {
    event?.preventDefault();
    event?.stopPropagation();
    if (this.loading) {
      return;
    }
    this.loading = true;
    this.showPackage = false;
    this.hasFailed = false;
    this.percentage = undefined;
    // Outside the zone: players send many messages, mostly about their size.
    this.zone.runOutsideAngular(() => addEventListener('message', this.hearFailure));
    // Offline, a downloaded package would otherwise not be found in time.
    await this.stateKnown;
    const localPage = await this.findLocalPage();
    this.playerSrc = localPage ?? (await this.getSitePage());
    this.mayFillScreen = !!localPage || !!this.site?.containsUrl(this.playerSrc);
    this.h5p.addResizerScript();
    this.loading = false;
    this.showPackage = true;
    if (this.canDownload && (this.state === 'outdated' || this.state === 'notdownloaded')) {
      this.isDownloadDue = !!localPage;
      if (!localPage) {
        void this.attemptDownloadInBg();
      }
    }
  }

  protected async download(): Promise<void> {
    if (!this.app.isOnline()) {
      void this.domUtils.showErrorModal('core.networkerrormsg', true);

      return;
    }
    try {
      const size = (await this.getSize()) ?? 0;
      await this.domUtils.confirmDownloadSize({ size, total: true });
      await this.addToQueue();
    } catch (error) {
      void this.domUtils.showErrorModalDefault(error, 'core.errordownloading', true);
      void this.updateState();
    }
  }

  /**
   * Cancels the installation. The package is then played on the site until it is downloaded again. A package that was on
   * the device before is kept: it may be the only version available.
   */
  protected async giveUp(): Promise<void> {
    const url = this.urlParams['url'];
    const isNew = this.state === 'downloading';
    this.percentage = undefined;
    await this.h5p.giveUpInstalling(url, this.siteId);
    if (isNew) {
      await this.filepool.removeFileByUrl(this.siteId, url);
    }
  }

  /** Some contents only adapt to their size after a "resize" event. */
  protected iframeLoaded(): void {
    window.dispatchEvent(new Event('resize'));
  }

  private readonly hearFailure = ({ data, source }: MessageEvent): void => {
    const frame = this.elementRef.nativeElement.querySelector('iframe');
    if (data?.context === 'orvane-h5p' && source && source === frame?.contentWindow) {
      this.zone.run(() => (this.hasFailed = true));
    }
  };

  private async followState(): Promise<void> {
    const { src, site } = this;
    const url = this.urlParams['url'];
    this.observers.forEach(observer => observer.off());
    const canDownload =
      !!url &&
      !!site?.canDownloadFiles() &&
      !this.h5p.isOfflineDisabledInSite(site) &&
      this.h5p.canGetTrustedH5PFileInSite(site) &&
      site.containsUrl(src!);
    if (!canDownload) {
      this.calculating = false;
      this.canDownload = false;

      return;
    }
    this.stateKnown = this.updateState();
    // If there is no event name, the package can't be downloaded, and its state never changes.
    const eventName = await this.filepool.getFileEventNameByUrl(this.siteId, url).catch(() => undefined);
    if (eventName && src === this.src) {
      const folder = await this.filepool.resolveFileId(this.siteId, url);
      this.observers = [
        this.events.on(eventName, () => void this.updateState()),
        this.events.on(
          INSTALLING_EVENT,
          ({ folderName, percentage }: CoreH5PInstallingData) =>
            folderName === folder && this.zone.run(() => (this.percentage = percentage)),
          this.siteId,
        ),
      ];
    }
  }

  private async updateState(): Promise<void> {
    const { src } = this;
    this.calculating = true;
    const state = await this.filepool
      .getFileStateByUrl(this.siteId, this.urlParams['url'])
      .catch(() => undefined);
    if (src === this.src) {
      this.state = state;
      this.percentage = state === 'downloading' ? this.percentage : undefined;
      this.canDownload = !!state;
      this.calculating = false;
    }
  }

  /** Returns undefined if the package isn't on the device or can't be played there. */
  private async findLocalPage(): Promise<string | undefined> {
    if (!this.canDownload || !this.fileHelper.isStateDownloaded(this.state!)) {
      return undefined;
    }
    try {
      return await this.h5p.getContentIndexFileUrl(this.urlParams['url'], this.urlParams, this.siteId);
    } catch (error) {
      this.logger.error('Error loading downloaded index:', error, this.src);

      return undefined;
    }
  }

  private async getSitePage(): Promise<string> {
    // The package can't be exported from the app.
    const page = (this.src ?? '').replace('export=1', 'export=0');
    const url = (await this.site?.getAutoLoginUrl(page, false)) ?? page;

    return addParamsToUrl(url, { preventredirect: false });
  }

  private async attemptDownloadInBg(): Promise<void> {
    try {
      if (this.app.isOnline() && this.filepool.shouldDownload(await this.getSize())) {
        await this.addToQueue();
      }
    } catch (error) {
      this.logger.error('Error downloading H5P in background', error);
    }
  }

  private getSize(): Promise<number | undefined> {
    return this.pluginFiles.getFileSize({ fileurl: this.urlParams['url'] }, this.siteId);
  }

  private addToQueue(): Promise<void> {
    return this.filepool.addToQueueByUrl(
      this.siteId,
      this.urlParams['url'],
      this.component,
      this.componentId,
    );
  }
}
