import { CoreDirectivesModule } from '@directives/directives.module';
import { CoreComponentsModule } from './components.module';

/** Selector, inputs and outputs. Templates that sites send for their plugins use all these names. */
const PUBLIC_NAMES: [selector: string, inputs: string, outputs?: string][] = [
  ['core-loading', 'hideUntil message'],
  ['[core-mark-required]', 'core-mark-required'],
  ['core-input-errors', 'control errorMessages errorText'],
  ['core-show-password', 'name initialShown'],
  ['core-split-view', 'when'],
  ['core-iframe', 'src iframeWidth iframeHeight allowFullscreen', 'loaded'],
  ['core-progress-bar', 'progress text'],
  ['core-empty-box', 'message icon image inline'],
  [
    'core-file',
    'file component componentId canDelete alwaysDownload canDownload showSize showTime',
    'onDelete',
  ],
  ['core-files', 'files component componentId alwaysDownload canDownload showSize showTime showInline'],
  ['core-icon', 'name color slash isActive md ios fixed-width label'],
  ['core-context-menu', 'icon title aria-label'],
  [
    'core-context-menu-item',
    'content iconDescription iconAction iconSlash ariaDescription ariaAction href captureLink autoLogin closeOnClick priority badge badgeClass hidden',
    'action onClosed',
  ],
  [
    'core-chart',
    'data labels type legend height filter contextLevel contextInstanceId courseId wsNotFiltered',
  ],
  ['core-chrono', 'running startTime endTime reset', 'onEnd'],
  ['core-download-refresh', 'status enabled loading canTrustDownload', 'action'],
  ['core-local-file', 'file manage overrideClick', 'onDelete onRename onClick'],
  ['core-site-picker', 'initialSite', 'siteSelected'],
  ['core-tabs', 'selectedIndex hideUntil parentScrollable', 'ionChange'],
  ['core-tab', 'title icon badge badgeStyle enabled show id', 'ionSelect'],
  ['core-navbar-buttons', 'hidden'],
  ['core-dynamic-component', 'component data'],
  ['core-send-message-form', 'message placeholder showKeyboard sendDisabled', 'onSubmit onResize'],
  ['core-timer', 'endTime timerText timeLeftClass align', 'finished'],
  ['core-recaptcha', 'model publicKey modelValueName siteUrl'],
  [
    'core-navigation-bar',
    'previous previousTitle next nextTitle info title component componentId contextLevel contextInstanceId courseId',
    'action',
  ],
  [
    'core-attachments',
    'files maxSize maxSubmissions component componentId allowOffline acceptedTypes required',
  ],
  ['core-ion-tabs', 'loaded selectedDisabled'],
  ['core-ion-tab', ''],
  ['core-infinite-loading', 'enabled error position', 'action'],
  ['[core-user-avatar]', 'user profileUrl linkProfile fullname userId courseId checkOnline extraIcon'],
  ['core-style', 'css prefix'],
  ['core-bs-tooltip', ''],
  ['[core-auto-focus]', 'core-auto-focus'],
  ['[core-download-file]', 'core-download-file component componentId'],
  ['[core-external-content]', 'siteId component componentId src href target-src poster', 'onLoad'],
  ['[core-fab]', ''],
  [
    'core-format-text',
    'text siteId component componentId adaptImg clean singleLine maxHeight fullOnClick fullTitle highlight filter contextLevel contextInstanceId courseId wsNotFiltered',
    'afterRender',
  ],
  ['[core-keep-keyboard]', 'core-keep-keyboard inButton'],
  ['[core-link]', 'capture inApp autoLogin'],
  ['[core-user-link]', 'userId courseId'],
  ['textarea[core-auto-rows]', '', 'onResize'],
  ['ion-textarea[core-auto-rows]', '', 'onResize'],
  ['[longPress]', '', 'longPress'],
  ['[core-back-button]', ''],
  ['[core-suppress-events]', 'core-suppress-events', 'onClick'],
];

describe('the list of components for templates of sites', () => {
  const parts = [...CoreComponentsModule, ...CoreDirectivesModule].map(
    part => (part as any).ɵcmp ?? (part as any).ɵdir,
  );
  const selectors = parts.map(({ selectors }) =>
    selectors.map(([element, attribute]: string[]) => element + (attribute ? `[${attribute}]` : '')),
  );

  it.each(PUBLIC_NAMES)('has the names of %s', (selector, inputs, outputs = '') => {
    const part = parts[selectors.findIndex(names => names.includes(selector))];
    const names = (text: string) => text.split(' ').filter(name => name);

    expect(Object.keys(part.inputs)).toEqual(expect.arrayContaining(names(inputs)));
    expect(Object.values(part.outputs)).toEqual(expect.arrayContaining(names(outputs)));
  });
});
