import type { Injector, Type } from '@angular/core';
import type { TranslateService } from '@ngx-translate/core';
import type { CoreWSFile } from '@providers/ws';
import type { AddonModAssignFeedbackHandler } from '../providers/feedback-delegate';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignPluginData,
  AddonModAssignSavePluginData,
  AddonModAssignSubmissionRecord,
} from '../site-functions';
import { getPluginName } from './plugin-name';

/**
 * Answers for a feedback plugin that can't be edited. Scripts of sites derive from it too, so it takes its collaborator as
 * an argument.
 */
export class AddonModAssignBaseFeedbackHandler implements Required<AddonModAssignFeedbackHandler> {
  name = 'AddonModAssignBaseFeedbackHandler';
  type = 'base';

  constructor(protected readonly translate: TranslateService) {}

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

  getPluginFiles(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _siteId?: string,
  ): CoreWSFile[] | Promise<CoreWSFile[]> {
    return [];
  }

  getPluginName(plugin: AddonModAssignPluginData): string | undefined {
    return getPluginName(this.translate, 'feedback', plugin);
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

  isEnabled(): boolean | Promise<boolean> {
    return true;
  }

  prefetch(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _siteId?: string,
  ): void | Promise<void> {}

  prepareFeedbackData(
    _assignId: number,
    _userId: number,
    _plugin: AddonModAssignPluginData,
    _pluginData: AddonModAssignSavePluginData,
    _siteId?: string,
  ): void | Promise<void> {}

  saveDraft(
    _assignId: number,
    _userId: number,
    _plugin: AddonModAssignPluginData,
    _data: Record<string, any>,
    _siteId?: string,
  ): void | Promise<void> {}
}
