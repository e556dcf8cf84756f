import type { Injector, Type } from '@angular/core';
import type { AddonModAssignFeedbackHandler } from '../providers/feedback-delegate';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignPluginData,
  AddonModAssignSavePluginData,
  AddonModAssignSubmissionRecord,
} from '../site-functions';
import { AddonModAssignBasePluginHandler } from './base-plugin-handler';

/**
 * Default implementation for a feedback plugin that can't be edited. Scripts of sites also derive from it, so it takes
 * its service as an argument.
 */
export class AddonModAssignBaseFeedbackHandler
  extends AddonModAssignBasePluginHandler
  implements Required<AddonModAssignFeedbackHandler>
{
  name = 'AddonModAssignBaseFeedbackHandler';
  protected readonly kind = 'feedback';

  discardDraft(_assignId: number, _userId: number, _siteId?: string): void | Promise<void> {}

  getComponent(
    _injector: Injector,
    _plugin: AddonModAssignPluginData,
  ): Type<unknown> | undefined | Promise<Type<unknown> | undefined> {
    return undefined;
  }

  getDraft(_assignId: number, _userId: number, _siteId?: string): unknown {
    return undefined;
  }

  hasDataChanged(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _inputData: Record<string, any>,
    _userId?: number,
  ): boolean | Promise<boolean> {
    return false;
  }

  hasDraftData(_assignId: number, _userId: number, _siteId?: string): boolean | Promise<boolean> {
    return false;
  }

  prepareFeedbackData(
    _assignId: number,
    _userId: number,
    _plugin: AddonModAssignPluginData,
    _pluginData: AddonModAssignSavePluginData,
    _siteId?: string,
  ): void | Promise<void> {}

  recoverDraft(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _siteId?: string,
  ): void | Promise<void> {}

  saveDraft(
    _assignId: number,
    _userId: number,
    _plugin: AddonModAssignPluginData,
    _data: Record<string, any>,
    _siteId?: string,
  ): void | Promise<void> {}

  setInOutbox(
    _assignId: number,
    _userId: number,
    _isThere: boolean,
    _siteId?: string,
  ): void | Promise<void> {}
}
