import { Component, OnDestroy, OnInit, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreLoginAccountListComponent } from '@core/login/components/account-list/account-list';
import { CoreFileFileEntry, CoreFileProvider } from '@providers/file';
import { CoreNavParams, CoreNavStack } from '@providers/navigator';
import { CoreSiteListEntry, CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreSharedFilesHelperProvider } from '../../providers/helper';
import { CoreSharedFilesProvider } from '../../providers/sharedfiles';

/** Asks in which site to store a file from another app. */
@Component({
  selector: 'page-core-shared-files-choose-site',
  templateUrl: 'choose-site.html',
  imports: [PAGE_PARTS, CoreLoginAccountListComponent],
})
export class CoreSharedFilesChooseSitePage implements OnInit, OnDestroy {
  private readonly params = inject(CoreNavParams);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly file = inject(CoreFileProvider);
  private readonly helper = inject(CoreSharedFilesHelperProvider);
  private readonly nav = inject(CoreNavStack);
  private readonly sharedFiles = inject(CoreSharedFilesProvider);
  private readonly sitesProvider = inject(CoreSitesProvider);

  private readonly isInbox = !!this.params.get('isInbox');
  private fileEntry?: CoreFileFileEntry;
  private isStored = false;

  fileName = '';
  sites: CoreSiteListEntry[] = [];
  loaded = false;

  async ngOnInit(): Promise<void> {
    try {
      [this.fileEntry, this.sites] = await Promise.all([
        this.file.getExternalFile(this.params.get('filePath')),
        this.sitesProvider.getSortedSites(),
      ]);
      this.fileName = this.fileEntry.name;
      this.loaded = true;
    } catch (error) {
      void this.domUtils.showErrorModalDefault(error, 'core.fileuploader.errorreadingfile', true);
      void this.nav.pop();
    }
  }

  ngOnDestroy(): void {
    void this.finish();
  }

  async storeInSite(siteId: string): Promise<void> {
    this.loaded = false;
    try {
      const name = await this.chooseName(siteId);
      await this.sharedFiles.storeFileInSite(this.fileEntry, name, siteId);
      this.isStored = true;
      // Another file may arrive with the same name.
      await this.sharedFiles.unmarkAsTreated(this.sharedFiles.getFileId(this.fileEntry!));
      void this.domUtils.showAlertTranslated('core.success', 'core.sharedfiles.successstorefile');
      await this.nav.pop();
    } catch (error) {
      if (error) {
        void this.domUtils.showErrorModalDefault(error, 'core.error', true);
      }
    } finally {
      this.loaded = true;
    }
  }

  private async finish(): Promise<void> {
    if (!this.isStored && this.fileEntry) {
      await this.helper.removeSharedFile(this.fileEntry, this.isInbox).catch(() => undefined);
    }
    // Other files may have arrived together with this one, or meanwhile.
    await this.helper.searchIOSNewSharedFiles().catch(() => undefined);
  }

  /** Asks for a name if the site already has a file with this one. */
  private async chooseName(siteId: string): Promise<string> {
    const folder = this.sharedFiles.getSiteSharedFilesDirPath(siteId);
    const freeName = await this.file.getUniqueNameInFolder(folder, this.fileName);
    const isTaken = (await this.sharedFiles.getSiteSharedFiles(siteId)).some(
      ({ name }) => name.toLowerCase() === this.fileName.toLowerCase(),
    );

    return isTaken ? this.helper.askRenameReplace(this.fileName, freeName) : this.fileName;
  }
}
