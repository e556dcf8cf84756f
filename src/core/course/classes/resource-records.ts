import { inject } from '@angular/core';
import { CoreSite, CoreSiteRequestPreSets } from '@classes/site';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreSitesProvider } from '@providers/sites';
import { allPromises } from '@providers/utils/async';
import type { CoreWSFile } from '@providers/ws';
import { CoreCourseProvider } from '../providers/course';
import { CoreCourseLogHelperProvider } from '../providers/log-helper';

/** What sites tell of a resource, whatever its type. */
export interface CoreCourseResourceRecord {
  /** The id among the resources of its type. */
  id: number;
  /** The id of the course module. */
  coursemodule: number;
  name: string;
  /** HTML. */
  intro?: string;
  introfiles?: CoreWSFile[];
}

/** What the data services of resources have in common: a site gives all those of a course and of one type at once. */
export class CoreCourseResourceRecords<Resource extends CoreCourseResourceRecord> {
  private readonly course = inject(CoreCourseProvider);
  private readonly filepool = inject(CoreFilepoolProvider);
  private readonly logHelper = inject(CoreCourseLogHelperProvider);
  private readonly sites = inject(CoreSitesProvider);

  /** @param type The type of module, such as "folder". Its functions name their parameters and answers by it. */
  constructor(
    private readonly component: string,
    private readonly type: string,
    private readonly getFunction: string,
  ) {}

  isAvailable(site = this.sites.getCurrentSite()): boolean {
    return !!site?.wsAvailable(this.getFunction);
  }

  getCacheKey(courseId: number): string {
    return `${this.component}:${this.type}:${courseId}`;
  }

  /** Finds the first one with a value, be it a number or its text. Fails without a message when there is none. */
  async find(
    courseId: number,
    key: string,
    value: unknown,
    siteId?: string,
    preSets?: CoreSiteRequestPreSets,
  ): Promise<Resource> {
    const site = await this.sites.getSite(siteId);
    const answer = await site.read<Record<string, Resource[] | undefined> | undefined>(
      this.getFunction,
      { courseids: [courseId] },
      { cacheKey: this.getCacheKey(courseId), updateFrequency: CoreSite.FREQUENCY_RARELY, ...preSets },
    );
    const resource = answer?.[`${this.type}s`]?.find(
      record => String(record[key as keyof Resource]) === String(value),
    );
    if (!resource) {
      throw null;
    }

    return resource;
  }

  async invalidate(courseId: number, siteId?: string): Promise<void> {
    await (await this.sites.getSite(siteId)).invalidateWsCacheForKey(this.getCacheKey(courseId));
  }

  /** Has everything about one resource asked anew, and its files fetched again. */
  async invalidateContent(
    moduleId: number,
    courseId: number,
    siteId = this.sites.getCurrentSiteId(),
  ): Promise<void> {
    await allPromises([
      this.invalidate(courseId, siteId),
      this.filepool.invalidateFilesByComponent(siteId, this.component, moduleId),
      this.course.invalidateModule(moduleId, siteId, this.type),
    ]);
  }

  /** Whether the user may download files from a site. Resources that consist of files need that. */
  async canDownloadFiles(siteId?: string): Promise<boolean> {
    return (await this.sites.getSite(siteId)).canDownloadFiles();
  }

  /** @param details What the view function is told besides, such as the chapter. */
  logView(
    viewFunction: string,
    id: number,
    name: string,
    siteId?: string,
    details: Record<string, unknown> = {},
  ): Promise<void> {
    return this.logHelper.logSingle(
      viewFunction,
      { [`${this.type}id`]: id, ...details },
      this.component,
      id,
      name,
      this.type,
      details,
      siteId,
    );
  }
}
