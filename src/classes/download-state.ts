import { CoreConstants, CoreDownloadStatus } from '@constants';

/** How far the download of a package or a course has come, and what to go back to when it fails. */
export interface CoreDownloadStateRecord {
  status: string;
  previous: string | null;
  /** Milliseconds. */
  updated: number;
  /** Unix seconds. What changes on the site later than this is news. */
  downloadTime: number | null;
  /** Unix seconds. */
  previousDownloadTime: number | null;
}

/**
 * The record after a change of its status. A status that it already has changes nothing else: a download that starts
 * again after the app was closed in the middle must still know what came before it.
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

/** What changes when a download has come to nothing. */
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

/** The status of a whole: the least complete one of its parts. Parts that can't be downloaded don't count. */
export function combineStatuses(statuses: readonly (CoreDownloadStatus | undefined)[]): CoreDownloadStatus {
  const inOrder: CoreDownloadStatus[] = [
    CoreConstants.DOWNLOADING,
    CoreConstants.NOT_DOWNLOADED,
    CoreConstants.OUTDATED,
    CoreConstants.DOWNLOADED,
  ];

  return inOrder.find(status => statuses.includes(status)) ?? CoreConstants.NOT_DOWNLOADABLE;
}
