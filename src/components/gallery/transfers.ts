import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { CoreAttachmentsComponent } from '@components/attachments/attachments';
import { CoreFileComponent } from '@components/file/file';
import { CoreProgressBarComponent } from '@components/progress-bar/progress-bar';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/helper';
import type { CoreTransferProgress } from '@device/devices/file-transfer';
import { CONNECTION_TYPE_KEY } from '@device/providers/network';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSFile, CoreWSProvider } from '@providers/ws';

const COMPONENT = 'gallery';
const FILES = ['notes.txt', 'letter.wav', 'big-5.bin'];

/** Downloads and uploads with the current site, which is the development site. */
@Component({
  selector: 'core-gallery-transfers',
  template: `
    @if (!siteId) {
      <p class="ion-padding-horizontal">Log in, then open this page again: it works with the open site.</p>
    } @else {
      <h2>Downloads, {{ used }} bytes on this device</h2>
      @for (file of files; track file.filename) {
        <core-file [file]="file" [component]="component" canDelete="true" (onDelete)="remove(file)" />
      }
      @if (progress !== undefined) {
        <core-progress-bar [progress]="progress" />
      }
      <ion-button fill="clear" (click)="download()">Download all</ion-button>
      <ion-button fill="clear" (click)="load()">Look for newer files</ion-button>

      <h2>Uploads over {{ isMobileData ? 'mobile data' : 'Wi-Fi' }}</h2>
      <ion-button fill="clear" (click)="changeConnection()">Change the connection</ion-button>
      <ion-button fill="clear" (click)="upload()">Upload a file</ion-button>
      <core-attachments [files]="attachments" allowOffline="true" />
      <ion-button fill="clear" (click)="send()">Send the attachments</ion-button>
      @for (item of sent; track $index) {
        <p class="ion-padding-horizontal">Sent: {{ item }}</p>
      }
    }
  `,
  imports: [CoreAttachmentsComponent, CoreFileComponent, CoreProgressBarComponent, IonButton],
})
export class TransfersSection {
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly filepool = inject(CoreFilepoolProvider);
  private readonly sites = inject(CoreSitesProvider);
  private readonly uploader = inject(CoreFileUploaderProvider);
  private readonly uploaderHelper = inject(CoreFileUploaderHelperProvider);
  private readonly ws = inject(CoreWSProvider);

  protected readonly component = COMPONENT;
  protected siteId = '';
  protected files: CoreWSFile[] = [];
  protected used = 0;
  protected progress?: number;
  protected attachments: any[] = [];
  protected sent: string[] = [];
  protected isMobileData = !!sessionStorage.getItem(CONNECTION_TYPE_KEY);

  constructor() {
    void inject(CoreInitDelegate)
      .ready()
      .then(() => this.start());
  }

  /** Updates the state of the files from the site. Offline, nothing changes. */
  protected async load(): Promise<void> {
    this.files = await Promise.all(FILES.map(name => this.describe(name)));
    await this.measure();
  }

  protected async download(): Promise<void> {
    this.progress = 0;
    for (const file of this.files) {
      await this.tellFailure(
        this.filepool.downloadUrl(
          this.siteId,
          file.fileurl!,
          false,
          COMPONENT,
          undefined,
          file.timemodified,
          (event: CoreTransferProgress) => (this.progress = (event.loaded / event.total) * 100),
        ),
      );
    }
    this.progress = undefined;
    await this.measure();
  }

  protected async remove(file: CoreWSFile): Promise<void> {
    await this.filepool.removeFileByUrl(this.siteId, file.fileurl!);
    await this.measure();
  }

  protected changeConnection(): void {
    this.isMobileData = !this.isMobileData;
    if (this.isMobileData) {
      sessionStorage.setItem(CONNECTION_TYPE_KEY, 'cellular');
    } else {
      sessionStorage.removeItem(CONNECTION_TYPE_KEY);
    }
  }

  protected async upload(): Promise<void> {
    const answer = await this.tellFailure(this.uploaderHelper.selectAndUploadFile());
    if (answer) {
      this.sent.push(answer.filename);
    }
  }

  protected async send(): Promise<void> {
    const itemId = await this.tellFailure(this.uploader.uploadOrReuploadFiles(this.attachments, COMPONENT));
    if (itemId) {
      this.sent.push(`${this.attachments.length} files`);
      this.uploader.clearTmpFiles(this.attachments);
      this.attachments = [];
    }
  }

  private async start(): Promise<void> {
    this.siteId = this.sites.getCurrentSiteId();
    if (this.siteId) {
      await this.load();
    }
  }

  private async describe(filename: string): Promise<CoreWSFile> {
    const site = await this.sites.getSite(this.siteId);
    const fileurl = `${site.getURL()}/pluginfile.php/21/mod_resource/content/1/${filename}`;
    const known = this.files.find(file => file.filename === filename) ?? { filename, fileurl };
    try {
      const { headers } = await this.ws.performHead(await site.checkAndFixPluginfileURL(fileurl));

      return {
        ...known,
        filesize: Number(headers.get('Content-Length')),
        timemodified: Date.parse(headers.get('Last-Modified')!) / 1000,
      };
    } catch {
      return known;
    }
  }

  private async measure(): Promise<void> {
    this.used = await this.filepool.getFilesSizeByComponent(this.siteId, COMPONENT);
  }

  private async tellFailure<T>(work: Promise<T>): Promise<T | undefined> {
    try {
      return await work;
    } catch (error) {
      await this.domUtils.showErrorModalDefault(error, 'core.error', true);

      return undefined;
    }
  }
}
