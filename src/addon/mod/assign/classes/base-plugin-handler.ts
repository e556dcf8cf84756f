import type { TranslateService } from '@ngx-translate/core';
import type { CoreWSFile } from '@providers/ws';
import type {
  AddonModAssignAssignmentRecord,
  AddonModAssignPluginData,
  AddonModAssignSubmissionRecord,
} from '../site-functions';
import type { AddonModAssignPluginHandler } from './plugin-delegate';

/** Default implementation for a plugin without files, whose name comes from the app's texts or from the site. */
export abstract class AddonModAssignBasePluginHandler implements Required<AddonModAssignPluginHandler> {
  abstract name: string;
  type = 'base';

  protected abstract readonly kind: 'submission' | 'feedback';

  constructor(protected readonly translate: TranslateService) {}

  getPluginFiles(
    _assign: AddonModAssignAssignmentRecord,
    _submission: AddonModAssignSubmissionRecord,
    _plugin: AddonModAssignPluginData,
    _siteId?: string,
  ): CoreWSFile[] | Promise<CoreWSFile[]> {
    return [];
  }

  getPluginName({ type, name }: AddonModAssignPluginData): string | undefined {
    const { kind } = this;
    const key = `addon.mod_assign_${kind}_${type}.pluginname`;
    const text: string = this.translate.instant(key);

    return text === key ? name || undefined : text;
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
}
