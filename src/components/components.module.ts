import { CoreAttachmentsComponent } from './attachments/attachments';
import { CoreChartComponent } from './chart/chart';
import { CoreChronoComponent } from './chrono/chrono';
import { CoreContextMenuComponent } from './context-menu/context-menu';
import { CoreContextMenuItemComponent } from './context-menu/context-menu-item';
import { CoreDownloadRefreshComponent } from './download-refresh/download-refresh';
import { CoreEmptyBoxComponent } from './empty-box/empty-box';
import { CoreFileComponent } from './file/file';
import { CoreFilesComponent } from './files/files';
import { CoreIconComponent } from './icon/icon';
import { CoreInfiniteLoadingComponent } from './infinite-loading/infinite-loading';
import { CoreInputErrorsComponent } from './input-errors/input-errors';
import { CoreLoadingComponent } from './loading/loading';
import { CoreLocalFileComponent } from './local-file/local-file';
import { CoreMarkRequiredComponent } from './mark-required/mark-required';
import { CoreNavBarButtonsComponent } from './navbar-buttons/navbar-buttons';
import { CoreProgressBarComponent } from './progress-bar/progress-bar';
import { CoreRecaptchaComponent } from './recaptcha/recaptcha';
import { CoreSendMessageFormComponent } from './send-message-form/send-message-form';
import { CoreShowPasswordComponent } from './show-password/show-password';
import { CoreSitePickerComponent } from './site-picker/site-picker';
import { CoreTimerComponent } from './timer/timer';

/**
 * The screen parts that every template can use. Templates that sites send for their plugins use them too: their
 * element names, inputs and outputs stay as they are.
 */
export const CoreComponentsModule = [
  CoreLoadingComponent,
  CoreMarkRequiredComponent,
  CoreInputErrorsComponent,
  CoreShowPasswordComponent,
  CoreProgressBarComponent,
  CoreEmptyBoxComponent,
  CoreFileComponent,
  CoreFilesComponent,
  CoreIconComponent,
  CoreContextMenuComponent,
  CoreContextMenuItemComponent,
  CoreChartComponent,
  CoreChronoComponent,
  CoreDownloadRefreshComponent,
  CoreLocalFileComponent,
  CoreSitePickerComponent,
  CoreNavBarButtonsComponent,
  CoreSendMessageFormComponent,
  CoreTimerComponent,
  CoreRecaptchaComponent,
  CoreAttachmentsComponent,
  CoreInfiniteLoadingComponent,
] as const;
