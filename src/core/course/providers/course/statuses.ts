import { inject } from '@angular/core';
import { changeDownloadState, CoreDownloadStateRecord, restoreDownloadState } from '@classes/download-state';
import { CoreConstants, CoreDownloadStatus } from '@constants';
import { CoreEventsProvider } from '@providers/events';
import type { CoreSiteSchema } from '@providers/sites';
import { CoreCourseReads } from './reads';

/** Data of the event "course_status_changed". */
export interface CoreCourseStatusChangedData {
  /** `ALL_COURSES_CLEARED` for all courses of the site. */
  courseId: number;
  status: CoreDownloadStatus;
}

interface CoreCourseStatusRecord extends CoreDownloadStateRecord {
  id: number;
}

const COURSE_STATUS_TABLE = 'course_status';

const SITE_SCHEMA: CoreSiteSchema = {
  name: 'CoreCourseProvider',
  version: 1,
  tables: [
    {
      name: COURSE_STATUS_TABLE,
      columns: [
        { name: 'id', type: 'INTEGER', primaryKey: true },
        { name: 'status', type: 'TEXT', notNull: true },
        { name: 'previous', type: 'TEXT' },
        { name: 'updated', type: 'INTEGER' },
        { name: 'downloadTime', type: 'INTEGER' },
        { name: 'previousDownloadTime', type: 'INTEGER' },
      ],
    },
  ],
};

/** The download status of each course. */
export abstract class CoreCourseStatuses extends CoreCourseReads {
  static readonly ALL_COURSES_CLEARED = -1;

  protected readonly events = inject(CoreEventsProvider);

  constructor() {
    super();
    this.sites.registerSiteSchema(SITE_SCHEMA);
  }

  async getCourseStatus(courseId: number, siteId?: string): Promise<CoreDownloadStatus> {
    const record = await this.findStatus(courseId, siteId);

    return (record?.status as CoreDownloadStatus) ?? CoreConstants.NOT_DOWNLOADED;
  }

  async setCourseStatus(courseId: number, status: CoreDownloadStatus, siteId?: string): Promise<void> {
    const db = await this.sites.getSiteDb(siteId);
    const before = await this.findStatus(courseId, siteId);
    await db.insertRecord(COURSE_STATUS_TABLE, { id: courseId, ...changeDownloadState(before, status) });
    this.triggerCourseStatusChanged(courseId, status, siteId);
  }

  /** Restores the previous status, and returns it. */
  async setCoursePreviousStatus(courseId: number, siteId?: string): Promise<CoreDownloadStatus> {
    const db = await this.sites.getSiteDb(siteId);
    const restored = restoreDownloadState(
      await db.getRecord<CoreCourseStatusRecord>(COURSE_STATUS_TABLE, { id: courseId }),
    );
    await db.updateRecords(COURSE_STATUS_TABLE, restored, { id: courseId });
    this.triggerCourseStatusChanged(courseId, restored.status, siteId);

    return restored.status;
  }

  /** Called when all downloaded data is deleted. */
  async resetAllCourseStatuses(siteId?: string): Promise<void> {
    await (await this.sites.getSiteDb(siteId)).deleteRecords(COURSE_STATUS_TABLE);
    this.triggerCourseStatusChanged(
      CoreCourseStatuses.ALL_COURSES_CLEARED,
      CoreConstants.NOT_DOWNLOADED,
      siteId,
    );
  }

  triggerCourseStatusChanged(
    courseId: number,
    status: CoreDownloadStatus,
    siteId = this.sites.getCurrentSiteId(),
  ): void {
    const data: CoreCourseStatusChangedData = { courseId, status };
    this.events.trigger(CoreEventsProvider.COURSE_STATUS_CHANGED, data, siteId);
  }

  private async findStatus(courseId: number, siteId?: string): Promise<CoreCourseStatusRecord | undefined> {
    return (await this.sites.getSiteDb(siteId)).findRecord(COURSE_STATUS_TABLE, { id: courseId });
  }
}
