import type { Injector, Type } from '@angular/core';
import type { AddonModAssignOfflineSubmissionRecord } from '../providers/offline';
import type { AddonModAssignSubmissionHandler } from '../providers/submission-delegate';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignPluginData,
  AddonModAssignSavePluginData,
  AddonModAssignSubmissionRecord,
} from '../site-functions';
import { AddonModAssignBasePluginHandler } from './base-plugin-handler';

/**
 * Default implementation for a submission plugin without data that can't be edited. Scripts of sites also derive from it,
 * so it takes its service as an argument.
 */
export class AddonModAssignBaseSubmissionHandler
  extends AddonModAssignBasePluginHandler
  implements Required<AddonModAssignSubmissionHandler>
{
  name = 'AddonModAssignBaseSubmissionHandler';
  protected readonly kind = 'submission';

  canEditOffline(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
  ): boolean | Promise<boolean> {
    return false;
  }

  isEmpty(_assign: AddonModAssignAssignmentRecord, _plugin: AddonModAssignPluginData): boolean {
    return true;
  }

  clearTmpData(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _inputData: Record<string, any>,
  ): void {}

  copySubmissionData(
    _assign: AddonModAssignAssignmentRecord,
    _plugin: AddonModAssignPluginData,
    _pluginData: AddonModAssignSavePluginData,
    _userId?: number,
    _siteId?: string,
  ): void | Promise<void> {}

  deleteOfflineData(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _offlineData: AddonModAssignOfflineSubmissionRecord,
    _siteId?: string,
  ): void | Promise<void> {}

  getComponent(
    _injector: Injector,
    _plugin: AddonModAssignPluginData,
    _edit?: boolean,
  ): Type<unknown> | undefined | Promise<Type<unknown> | undefined> {
    return undefined;
  }

  getSizeForCopy(
    _assign: AddonModAssignAssignmentRecord,
    _plugin: AddonModAssignPluginData,
  ): number | Promise<number> {
    return 0;
  }

  getSizeForEdit(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _inputData: Record<string, any>,
  ): number | Promise<number> {
    return 0;
  }

  hasDataChanged(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _inputData: Record<string, any>,
  ): boolean | Promise<boolean> {
    return false;
  }

  isEnabledForEdit(): boolean | Promise<boolean> {
    return false;
  }

  prepareSubmissionData(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _inputData: Record<string, any>,
    _pluginData: AddonModAssignSavePluginData,
    _offline?: boolean,
    _userId?: number,
    _siteId?: string,
  ): void | Promise<void> {}

  prepareSyncData(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _offlineData: AddonModAssignOfflineSubmissionRecord,
    _pluginData: AddonModAssignSavePluginData,
    _siteId?: string,
  ): void | Promise<void> {}
}
