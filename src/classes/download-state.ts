import { CoreConstants, CoreDownloadStatus } from '@constants';

/** The download status of a package or a course, and the one to return to if the download fails. */
export interface CoreDownloadStateRecord {
  status: string;
  previous: string | null;
  /** Milliseconds. */
  updated: number;
  /** Unix seconds. Later changes on the site make the download outdated. */
  downloadTime: number | null;
  /** Unix seconds. */
  previousDownloadTime: number | null;
}

/**
 * Returns the record with a new status. Setting the same status again changes nothing else: a download that starts again
 * after the app was closed in the middle still needs to know the earlier status.
 */
export function changeDownloadState(
  before: CoreDownloadStateRecord | undefined,
  status: CoreDownloadStatus,
): CoreDownloadStateRecord {
  const isSame = before?.status === status;
  const isStart = status === CoreConstants.DOWNLOADING && !isSame;
  const downloadTime = before?.downloadTime ?? null;

  return {
    status,
    previous: (isSame ? before.previous : before?.status) ?? null,
    updated: Date.now(),
    downloadTime: isStart ? Math.floor(Date.now() / 1000) : downloadTime,
    previousDownloadTime: isStart ? downloadTime : (before?.previousDownloadTime ?? null),
  };
}

/** Returns the changes after a download has failed. */
export function restoreDownloadState({
  status,
  previous,
  previousDownloadTime,
}: CoreDownloadStateRecord): Partial<CoreDownloadStateRecord> & { status: CoreDownloadStatus } {
  return {
    status: (previous as CoreDownloadStatus) || CoreConstants.NOT_DOWNLOADED,
    updated: Date.now(),
    ...(status === CoreConstants.DOWNLOADING && { downloadTime: previousDownloadTime }),
  };
}

/** The status of a group of downloads: the least complete one. Parts that can't be downloaded don't count. */
export function combineStatuses(statuses: readonly (CoreDownloadStatus | undefined)[]): CoreDownloadStatus {
  const inOrder: CoreDownloadStatus[] = [
    CoreConstants.DOWNLOADING,
    CoreConstants.NOT_DOWNLOADED,
    CoreConstants.OUTDATED,
    CoreConstants.DOWNLOADED,
  ];

  return inOrder.find(status => statuses.includes(status)) ?? CoreConstants.NOT_DOWNLOADABLE;
}
