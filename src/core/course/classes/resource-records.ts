import { inject } from '@angular/core';
import { CoreSite, CoreSiteRequestPreSets } from '@classes/site';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreWSFile } from '@providers/ws';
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

  logView(viewFunction: string, id: number, name: string, siteId?: string): Promise<void> {
    return this.logHelper.logSingle(
      viewFunction,
      { [`${this.type}id`]: id },
      this.component,
      id,
      name,
      this.type,
      {},
      siteId,
    );
  }
}
