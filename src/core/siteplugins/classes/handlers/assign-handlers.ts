import type { Type } from '@angular/core';
import type { TranslateService } from '@ngx-translate/core';
import type { CoreSitePluginsInitResult } from '../../types';
import { hasScriptFunctions, useScriptFunctions } from '../script-functions';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** What the script of a submission plugin may answer. The app's own answers stand for a plugin without any data. */
const SUBMISSION_OPERATIONS = [
  'canEditOffline',
  'clearTmpData',
  'copySubmissionData',
  'deleteOfflineData',
  'getPluginFiles',
  'getSizeForCopy',
  'getSizeForEdit',
  'hasDataChanged',
  'isEmpty',
  'prefetch',
  'prepareSubmissionData',
  'prepareSyncData',
];

/** The same for a feedback plugin. */
const FEEDBACK_OPERATIONS = [
  'discardDraft',
  'getDraft',
  'getPluginFiles',
  'hasDataChanged',
  'hasDraftData',
  'prefetch',
  'prepareFeedbackData',
  'saveDraft',
];

/** Without these, what teachers type would neither be kept nor sent. */
const FEEDBACK_EDIT_OPERATIONS = ['hasDataChanged', 'saveDraft', 'prepareFeedbackData'];

// What these handlers lack is answered by the default handler of their registry.

/** Shows one kind of submission that a plugin adds to assignments. */
export class CoreSitePluginsAssignSubmissionHandler extends CoreSitePluginsBaseHandler {
  /** @param prefix Of the plugin's texts. */
  constructor(
    protected readonly translate: TranslateService,
    name: string,
    readonly type: string,
    protected readonly prefix: string,
    protected readonly initResult: CoreSitePluginsInitResult = {},
  ) {
    super(name);
    useScriptFunctions(this, initResult, SUBMISSION_OPERATIONS);
  }

  async getComponent(): Promise<Type<unknown>> {
    return (await import('../../components/assign-submission/assign-submission'))
      .CoreSitePluginsAssignSubmissionComponent;
  }

  getPluginName(plugin: { name?: string }): string | undefined {
    return getPluginName(this.translate, this.prefix, plugin);
  }

  /** What is typed into a plugin whose script can't tell what to send, or whether it has changed, would be lost. */
  isEnabledForEdit(): boolean {
    return hasScriptFunctions(this.initResult, ['hasDataChanged', 'prepareSubmissionData']);
  }
}

/** Shows one kind of feedback that a plugin adds to assignments. */
export class CoreSitePluginsAssignFeedbackHandler extends CoreSitePluginsBaseHandler {
  /** @param prefix Of the plugin's texts. */
  constructor(
    protected readonly translate: TranslateService,
    name: string,
    readonly type: string,
    protected readonly prefix: string,
    initResult: CoreSitePluginsInitResult = {},
  ) {
    super(name);
    useScriptFunctions(this, initResult, FEEDBACK_OPERATIONS);
  }

  async getComponent(): Promise<Type<unknown>> {
    return (await import('../../components/assign-feedback/assign-feedback'))
      .CoreSitePluginsAssignFeedbackComponent;
  }

  getPluginName(plugin: { name?: string }): string | undefined {
    return getPluginName(this.translate, this.prefix, plugin);
  }
}

/** Whether what is typed into a feedback plugin reaches the site. */
export function canEditFeedback(initResult: CoreSitePluginsInitResult): boolean {
  return hasScriptFunctions(initResult, FEEDBACK_EDIT_OPERATIONS);
}

function getPluginName(
  translate: TranslateService,
  prefix: string,
  { name }: { name?: string },
): string | undefined {
  const key = `${prefix}pluginname`;
  const text: string = translate.instant(key);

  return text === key ? name || undefined : text;
}
