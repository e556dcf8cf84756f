import type { TranslateService } from '@ngx-translate/core';
import type { AddonModAssignPluginData } from '../site-functions';

/** What the app calls a plugin, else what the site calls it. */
export function getPluginName(
  translate: TranslateService,
  kind: 'submission' | 'feedback',
  { type, name }: AddonModAssignPluginData,
): string | undefined {
  const key = `addon.mod_assign_${kind}_${type}.pluginname`;
  const text: string = translate.instant(key);

  return text === key ? name || undefined : text;
}
