import { combineStatuses } from '@classes/download-state';
import { FRESH } from '@classes/site/presets';
import { CoreConstants } from '@constants';
import { allPromises } from '@providers/utils/async';
import type { CoreFileSizeSum } from '@providers/utils/utils';
import type { CoreCourseSectionData } from '../../site-functions';
import { CoreCourseProvider } from '../course';
import type { CoreCourseModulesProgress, CoreCourseModulesStatus } from '../module-prefetch-delegate';
import { CoreCourseModuleDownloads } from './modules';

interface SectionDownload {
  siteId: string;
  courseId: number;
  end: Promise<void>;
}

/** Downloads sections, and keeps the download fields of their records up to date. */
export abstract class CoreCourseSectionDownloads extends CoreCourseModuleDownloads {
  /** The sections whose running download is already observed. */
  private readonly followed = new WeakSet<CoreCourseSectionData>();
  private readonly sectionDownloads = new Set<SectionDownload>();

  getSectionDownloadId({ id }: CoreCourseSectionData): string {
    return `Section-${id}`;
  }

  /**
   * Computes the status of a section, and observes its download if one is running. Rejects without an error for the entry
   * of all sections.
   *
   * @param refresh Whether to ignore cached statuses.
   */
  calculateSectionStatus(
    section: CoreCourseSectionData,
    courseId: number,
    refresh?: boolean,
    checkUpdates = true,
  ): Promise<CoreCourseModulesStatus> {
    return this.calculate(section, courseId, refresh, checkUpdates, () => undefined);
  }

  /** The same for a list, including the entry for all sections if there is one. */
  async calculateSectionsStatus(
    sections: CoreCourseSectionData[],
    courseId: number,
    refresh?: boolean,
    checkUpdates = true,
  ): Promise<void> {
    const all = sections.find(({ id }) => id === CoreCourseProvider.ALL_SECTIONS_ID);
    const real = sections.filter(section => section !== all);
    const sumUp = (): void => {
      if (all) {
        sumUpSections(all, real);
      }
    };
    await Promise.all(real.map(section => this.calculate(section, courseId, refresh, checkUpdates, sumUp)));
    sumUp();
  }

  /**
   * Calls `onFailure` if a section fails that is already being downloaded: the page that started it may be closed. For
   * downloads of a whole course, use `followCourseDownload`.
   */
  async followSectionDownloads(courseId: number, onFailure: (error: unknown) => void): Promise<void> {
    const siteId = this.sites.getCurrentSiteId();
    const running = [...this.sectionDownloads].filter(
      download => download.siteId === siteId && download.courseId === courseId,
    );
    try {
      await allPromises(running.map(({ end }) => end));
    } catch (error) {
      if (!this.getCourseDownloadPromise(courseId, siteId)) {
        onFailure(error);
      }
    }
  }

  /** Downloads the missing parts of a section. Does nothing while it is already being downloaded. */
  async prefetchSingleSection(
    section: CoreCourseSectionData,
    result: CoreCourseModulesStatus,
    courseId: number,
  ): Promise<void> {
    const id = this.getSectionDownloadId(section);
    if (
      section.id === CoreCourseProvider.ALL_SECTIONS_ID ||
      (section.total && this.prefetchDelegate.isBeingDownloaded(id))
    ) {
      return;
    }
    section.isDownloading = true;
    const siteId = this.sites.getCurrentSiteId();
    const end = allPromises([
      this.prefetchDelegate.prefetchModules(
        id,
        [...result.outdated, ...result.notdownloaded, ...result.downloading],
        courseId,
        progress => showProgress(section, progress),
      ),
      this.filepool.downloadOrPrefetchFiles(
        siteId,
        this.filepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(section.summary ?? ''),
        true,
        false,
        CoreCourseProvider.COMPONENT,
        courseId,
      ),
    ]);
    const download = { siteId, courseId, end };
    this.sectionDownloads.add(download);
    try {
      await end;
    } finally {
      this.sectionDownloads.delete(download);
      endProgress(section);
    }
  }

  /**
   * Resolves when the download may start, after a question if it is large.
   *
   * @param section One section. If missing, all of `sections` are included.
   */
  async confirmDownloadSizeSection(
    courseId: number,
    section?: CoreCourseSectionData,
    sections: CoreCourseSectionData[] = [],
    alwaysConfirm?: boolean,
  ): Promise<void> {
    const isSingle = section && section.id !== CoreCourseProvider.ALL_SECTIONS_ID;
    const wanted = new Set((isSingle ? [section] : sections).map(({ id }) => id));
    const contents = await this.readSections(courseId);
    await this.confirmSize(
      await this.getSectionsSize(
        contents.filter(({ id }) => wanted.has(id)),
        courseId,
      ),
      alwaysConfirm,
    );
  }

  sectionHasContent(section: CoreCourseSectionData): boolean {
    return (
      !section.hiddenbynumsections &&
      (!!section.availabilityinfo || section.summary !== '' || !!section.modules?.length)
    );
  }

  /** Undefined if the whole course isn't being downloaded. */
  abstract getCourseDownloadPromise(courseId: number, siteId?: string): Promise<void> | undefined;

  /** With the contents of every module, which would otherwise be requested one by one. */
  protected readSections(
    courseId: number,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<CoreCourseSectionData[]> {
    return this.course.getSections(courseId, false, false, FRESH, siteId);
  }

  protected confirmSize(size: CoreFileSizeSum, alwaysConfirm?: boolean): Promise<void> {
    return this.domUtils.confirmDownloadSize(size, undefined, undefined, undefined, undefined, alwaysConfirm);
  }

  /** @param sections With the contents of their modules. */
  protected async getSectionsSize(
    sections: CoreCourseSectionData[],
    courseId: number,
  ): Promise<CoreFileSizeSum> {
    const real = sections.filter(({ id }) => id !== CoreCourseProvider.ALL_SECTIONS_ID);
    const size = await this.prefetchDelegate.getDownloadSize(
      real.flatMap(({ modules }) => modules ?? []),
      courseId,
    );
    // The sizes of files in summaries are unknown.
    const hasOtherFiles = real.some(
      ({ summary }) => summary && this.filepool.extractDownloadableFilesFromHtml(summary).length > 0,
    );

    return { size: size.size, total: size.total && !hasOtherFiles };
  }

  /** @param onProgress Called whenever the progress of the section's download has changed its record. */
  private async calculate(
    section: CoreCourseSectionData,
    courseId: number,
    refresh: boolean | undefined,
    checkUpdates: boolean,
    onProgress: () => void,
  ): Promise<CoreCourseModulesStatus> {
    if (section.id === CoreCourseProvider.ALL_SECTIONS_ID) {
      throw undefined;
    }
    const result = await this.prefetchDelegate.getModulesStatus(
      section.modules ?? [],
      courseId,
      section.id,
      refresh,
      true,
      checkUpdates,
    );
    const id = this.getSectionDownloadId(section);
    const isDownloading = this.prefetchDelegate.isBeingDownloaded(id);
    if (isDownloading) {
      result.status = CoreConstants.DOWNLOADING;
    }
    section.downloadStatus = result.status;
    section.canCheckUpdates = this.prefetchDelegate.canCheckUpdates();
    if (!isDownloading) {
      endProgress(section);
    } else if (!this.followed.has(section)) {
      section.isDownloading = true;
      this.followed.add(section);
      // Returns the running download. Its end must be observed too, otherwise the section would be shown as downloading
      // for ever.
      void this.prefetchDelegate
        .prefetchModules(id, [], courseId, progress => {
          showProgress(section, progress);
          onProgress();
        })
        // The error is reported by `followSectionDownloads`.
        .catch(() => undefined)
        .finally(() => this.followed.delete(section))
        .then(() => this.calculate(section, courseId, false, checkUpdates, onProgress))
        .then(onProgress, () => undefined);
    }

    return result;
  }
}

function showProgress(section: CoreCourseSectionData, { count, total }: CoreCourseModulesProgress): void {
  section.count = count;
  section.total = total;
}

function endProgress(section: CoreCourseSectionData): void {
  section.isDownloading = false;
  section.count = 0;
  section.total = 0;
}

function sumUpSections(all: CoreCourseSectionData, sections: CoreCourseSectionData[]): void {
  const statuses = sections.map(({ downloadStatus }) => downloadStatus);
  const add = (key: 'count' | 'total'): number =>
    sections.reduce((sum, section) => sum + (section[key] ?? 0), 0);

  all.downloadStatus = combineStatuses(statuses);
  all.canCheckUpdates = sections.every(({ canCheckUpdates }) => canCheckUpdates);
  all.isDownloading = sections.some(({ isDownloading }) => isDownloading);
  all.count = add('count');
  all.total = add('total');
}
