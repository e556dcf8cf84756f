import { CoreAttachmentsComponent } from './attachments/attachments';
import { CoreBSTooltipComponent } from './bs-tooltip/bs-tooltip';
import { CoreChartComponent } from './chart/chart';
import { CoreChronoComponent } from './chrono/chrono';
import { CoreContextMenuComponent } from './context-menu/context-menu';
import { CoreContextMenuItemComponent } from './context-menu/context-menu-item';
import { CoreDownloadRefreshComponent } from './download-refresh/download-refresh';
import { CoreDynamicComponent } from './dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from './empty-box/empty-box';
import { CoreFileComponent } from './file/file';
import { CoreFilesComponent } from './files/files';
import { CoreIconComponent } from './icon/icon';
import { CoreIframeComponent } from './iframe/iframe';
import { CoreInfiniteLoadingComponent } from './infinite-loading/infinite-loading';
import { CoreInputErrorsComponent } from './input-errors/input-errors';
import { CoreIonTabComponent } from './ion-tabs/ion-tab';
import { CoreIonTabsComponent } from './ion-tabs/ion-tabs';
import { CoreLoadingComponent } from './loading/loading';
import { CoreLocalFileComponent } from './local-file/local-file';
import { CoreMarkRequiredComponent } from './mark-required/mark-required';
import { CoreNavBarButtonsComponent } from './navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from './navigation-bar/navigation-bar';
import { CoreProgressBarComponent } from './progress-bar/progress-bar';
import { CoreRecaptchaComponent } from './recaptcha/recaptcha';
import { CoreSendMessageFormComponent } from './send-message-form/send-message-form';
import { CoreShowPasswordComponent } from './show-password/show-password';
import { CoreSitePickerComponent } from './site-picker/site-picker';
import { CoreSplitViewComponent } from './split-view/split-view';
import { CoreStyleComponent } from './style/style';
import { CoreTabComponent } from './tabs/tab';
import { CoreTabsComponent } from './tabs/tabs';
import { CoreTimerComponent } from './timer/timer';
import { CoreUserAvatarComponent } from './user-avatar/user-avatar';

// The compiler needs the members of the list as exports of this file.
export {
  CoreLoadingComponent,
  CoreMarkRequiredComponent,
  CoreInputErrorsComponent,
  CoreShowPasswordComponent,
  CoreSplitViewComponent,
  CoreIframeComponent,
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
  CoreTabsComponent,
  CoreTabComponent,
  CoreNavBarButtonsComponent,
  CoreDynamicComponent,
  CoreSendMessageFormComponent,
  CoreTimerComponent,
  CoreRecaptchaComponent,
  CoreNavigationBarComponent,
  CoreAttachmentsComponent,
  CoreIonTabsComponent,
  CoreIonTabComponent,
  CoreInfiniteLoadingComponent,
  CoreUserAvatarComponent,
  CoreStyleComponent,
  CoreBSTooltipComponent,
};

/**
 * The components that every template can use. Templates that sites send for their plugins use them too, so their element
 * names, inputs and outputs must not change. Those are compiled at run time and need the list, which the production build
 * would remove from an Angular module. So it is an array.
 */
export const CoreComponentsModule = [
  CoreLoadingComponent,
  CoreMarkRequiredComponent,
  CoreInputErrorsComponent,
  CoreShowPasswordComponent,
  CoreSplitViewComponent,
  CoreIframeComponent,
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
  CoreTabsComponent,
  CoreTabComponent,
  CoreNavBarButtonsComponent,
  CoreDynamicComponent,
  CoreSendMessageFormComponent,
  CoreTimerComponent,
  CoreRecaptchaComponent,
  CoreNavigationBarComponent,
  CoreAttachmentsComponent,
  CoreIonTabsComponent,
  CoreIonTabComponent,
  CoreInfiniteLoadingComponent,
  CoreUserAvatarComponent,
  CoreStyleComponent,
  CoreBSTooltipComponent,
] as const;
