import { Injectable } from '@angular/core';
import { ignoreMissing } from '@device/classes/file-error';
import { allPromises } from '../utils/async';
import { CoreComponentId } from './records';
import { CoreFilepoolFileRecord, CoreFilepoolLinkRecord, FILES_TABLE, LINKS_TABLE } from './tables';
import { CoreFilepoolTransfers } from './transfers';

/** Looks after the copies that the pool holds: tells which are old, how large they are, and removes them. */
@Injectable()
export abstract class CoreFilepoolCopies extends CoreFilepoolTransfers {
  async invalidateFileByUrl(siteId: string, fileUrl: string): Promise<void> {
    await this.markStale(siteId, [await this.resolveFileId(siteId, fileUrl)]);
  }

  /** @param onlyUnknown Whether to leave out the files whose changes are noticed anyway. */
  async invalidateFilesByComponent(
    siteId: string,
    component: string,
    componentId?: CoreComponentId,
    onlyUnknown?: boolean,
  ): Promise<void> {
    const records = await this.getRecordsByComponent(siteId, component, componentId);
    const outdated = onlyUnknown ? records.filter(record => this.isFileUpdateUnknown(record)) : records;
    await this.markStale(
      siteId,
      outdated.map(record => record.fileId),
    );
  }

  async invalidateAllFiles(siteId: string): Promise<void> {
    const db = await this.sites.getSiteDb(siteId);
    const records = await db.getRecords<CoreFilepoolFileRecord>(FILES_TABLE, { stale: 0 });
    await db.updateRecords(FILES_TABLE, { stale: 1 }, { stale: 0 });
    records.forEach(record => this.notifyFileOutdated(siteId, record.fileId));
  }

  async removeFileByUrl(siteId: string, fileUrl: string): Promise<void> {
    await this.removeFileById(siteId, await this.resolveFileId(siteId, fileUrl));
  }

  /** Removes what one instance uses. A copy that another one uses too stays. */
  async removeFilesByComponent(
    siteId: string,
    component: string,
    componentId?: CoreComponentId,
  ): Promise<void> {
    const db = await this.sites.getSiteDb(siteId);
    const links = await this.getComponentFiles(db, component, componentId);
    await allPromises(links.map(link => this.removeFileById(siteId, link.fileId, link)));
  }

  /** Bytes. */
  async getFilesSizeByComponent(
    siteId: string,
    component: string,
    componentId?: CoreComponentId,
  ): Promise<number> {
    const records = await this.getRecordsByComponent(siteId, component, componentId);
    const sizes = await Promise.all(
      records.map(record =>
        this.file.getFileSize(this.pathOfRecord(siteId, record.fileId, record)).catch(() => 0),
      ),
    );

    return sizes.reduce((sum, size) => sum + size, 0);
  }

  /** @param link The use that ends. A copy with other uses stays. Without it, all uses end. */
  protected async removeFileById(
    siteId: string,
    fileId: string,
    link?: CoreFilepoolLinkRecord,
  ): Promise<void> {
    const db = await this.sites.getSiteDb(siteId);
    const removed = await this.takeTurn(siteId, fileId, async () => {
      if (link && (await this.getFileLinks(siteId, fileId)).length > 1) {
        await db.deleteRecords(LINKS_TABLE, { ...link });

        return undefined;
      }
      const record = await this.findInPool(siteId, fileId);
      const path = this.pathOfRecord(siteId, fileId, record);
      // A file that is gone already leaves only its rows behind.
      await this.file.removeFile(path).catch(ignoreMissing);
      await db.deleteRecords(FILES_TABLE, { fileId });
      await db.deleteRecords(LINKS_TABLE, { fileId });

      return { url: record?.url, path };
    });
    if (!removed) {
      return;
    }
    this.notifyFileDeleted(siteId, fileId);
    if (removed.url) {
      await this.pluginFile.fileDeleted(removed.url, removed.path, siteId);
    }
  }

  private async getRecordsByComponent(
    siteId: string,
    component: string,
    componentId?: CoreComponentId,
  ): Promise<CoreFilepoolFileRecord[]> {
    const db = await this.sites.getSiteDb(siteId);
    const links = await this.getComponentFiles(db, component, componentId);

    return links.length
      ? db.getRecordsList<CoreFilepoolFileRecord>(
          FILES_TABLE,
          'fileId',
          links.map(link => link.fileId),
        )
      : [];
  }

  private async markStale(siteId: string, fileIds: string[]): Promise<void> {
    const db = await this.sites.getSiteDb(siteId);
    for (const fileId of fileIds) {
      await db.updateRecords(FILES_TABLE, { stale: 1 }, { fileId });
      this.notifyFileOutdated(siteId, fileId);
    }
  }
}
