import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreCronDelegate } from '@providers/cron';
import { CoreDbProvider } from '@providers/db';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFileSessionProvider } from '@providers/file-session';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreGroupsProvider } from '@providers/groups';
import { CoreInitDelegate } from '@providers/init';
import { CoreLangProvider } from '@providers/lang';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreLoggerProvider } from '@providers/logger';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesFactoryProvider } from '@providers/sites-factory';
import { CoreSyncProvider } from '@providers/sync';
import { CoreUpdateManagerProvider } from '@providers/update-manager';
import { CoreCustomURLSchemesProvider } from '@core/login/providers/urlschemes';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreIframeUtilsProvider } from '@providers/utils/iframe';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSProvider } from '@providers/ws';

/** The core services, by the names under which site scripts find them. */
export const CORE_PROVIDERS = {
  CoreLoggerProvider,
  CoreDbProvider,
  CoreAppProvider,
  CoreConfigProvider,
  CoreLangProvider,
  CoreTextUtilsProvider,
  CoreDomUtilsProvider,
  CoreIframeUtilsProvider,
  CoreTimeUtilsProvider,
  CoreUrlUtilsProvider,
  CoreUtilsProvider,
  CoreMimetypeUtilsProvider,
  CoreInitDelegate,
  CoreFileProvider,
  CoreWSProvider,
  CoreEventsProvider,
  CoreSitesFactoryProvider,
  CoreSitesProvider,
  CoreLocalNotificationsProvider,
  CoreGroupsProvider,
  CoreCronDelegate,
  CoreFileSessionProvider,
  CoreFilepoolProvider,
  CoreUpdateManagerProvider,
  CorePluginFileDelegate,
  CoreSyncProvider,
  CoreFileHelperProvider,
  CoreCustomURLSchemesProvider,
};
