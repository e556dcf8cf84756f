import type { CoreDeviceAnalytics } from './devices/analytics';
import type { CoreDeviceBadge } from './devices/badge';
import type { CoreDeviceCamera } from './devices/camera';
import type { CoreDeviceClipboard } from './devices/clipboard';
import type { CoreDeviceFile, CoreFileResolver } from './devices/file';
import type { CoreDeviceFileOpener } from './devices/file-opener';
import type { CoreDeviceFileTransfer } from './devices/file-transfer';
import type { CoreDeviceGeolocation } from './devices/geolocation';
import type { CoreDeviceGlobalization } from './devices/globalization';
import type { CoreDeviceInAppBrowser } from './devices/in-app-browser';
import type { CoreDeviceInfo } from './devices/info';
import type { CoreDeviceKeyboard } from './devices/keyboard';
import type { CoreDeviceLocalNotifications } from './devices/local-notifications';
import type { CoreDeviceMediaCapture } from './devices/media-capture';
import type { CoreDeviceNetwork } from './devices/network';
import type { CoreDevicePush } from './devices/push';
import type { CoreDeviceScreenOrientation } from './devices/screen-orientation';
import type { CoreDeviceSplashScreen } from './devices/splash-screen';
import type { CoreDeviceSQLite } from './devices/sqlite';
import type { CoreDeviceStatusBar } from './devices/status-bar';
import type { CoreDeviceWebIntent } from './devices/web-intent';
import type { CoreDeviceZip } from './devices/zip';

/**
 * What the app expects of the program that it runs in. A phone app's web view provides `orvanePhone`, a desktop
 * program provides `orvaneDesktop`, both before the app's first script runs; a plain browser provides neither.
 */
declare global {
  interface Window {
    orvanePhone?: CorePhoneBridge;
    orvaneDesktop?: CoreDesktopShell;
    /** Turns the address of a local file or folder into its entry. Off the phone, the file service installs it. */
    resolveLocalFileSystemURL?: CoreFileResolver;
    /** Takes an address that opened the app. */
    handleOpenURL?: (url: string) => void;
  }
}

/**
 * The phone's own device services. The phone also fires `backbutton` on the document, and addresses of local files in a
 * scheme of its own begin with "orvanefile:".
 */
export interface CorePhoneBridge {
  /** Leaves the app, as Android's back button does on the first page. iOS has no such thing. */
  closeApp?(): void;
  /** Only where an edition counts how it is used. */
  analytics?: CoreDeviceAnalytics;
  badge: CoreDeviceBadge;
  camera: CoreDeviceCamera;
  clipboard: CoreDeviceClipboard;
  info: CoreDeviceInfo;
  file: CoreDeviceFile;
  fileOpener: CoreDeviceFileOpener;
  fileTransfer: CoreDeviceFileTransfer;
  geolocation: CoreDeviceGeolocation;
  globalization: CoreDeviceGlobalization;
  inAppBrowser: CoreDeviceInAppBrowser;
  keyboard: CoreDeviceKeyboard;
  localNotifications: CoreDeviceLocalNotifications;
  mediaCapture: CoreDeviceMediaCapture;
  network: CoreDeviceNetwork;
  push: CoreDevicePush;
  screenOrientation: CoreDeviceScreenOrientation;
  splashScreen: CoreDeviceSplashScreen;
  statusBar: CoreDeviceStatusBar;
  sqlite: CoreDeviceSQLite;
  webIntent: CoreDeviceWebIntent;
  zip: CoreDeviceZip;
}

/** What a desktop program offers to the app. Its operations may throw. */
export interface CoreDesktopShell {
  /** The versions of the program's components, its own under `shell`. */
  readonly versions: { readonly shell: string } & Readonly<Record<string, string>>;
  /** The processor's architecture: "x64", "arm64" … */
  readonly arch: string;
  /** The operating system: its name starts with "win", "darwin" or "linux". */
  getOSName(): string;
  /** A tag such as "en-US"; empty when it is not known. */
  getLocale(): string;
  getBadgeCount(): number;
  /** Gives whether the count was taken over. */
  setBadgeCount(count: number): boolean;
  /** Opens an address in the system's browser. Gives whether that worked. */
  openExternal(url: string): boolean | Promise<boolean>;
  /** Opens a local file with the program that the system has for it. Gives whether that worked. */
  openPath(path: string): boolean | Promise<boolean>;
  /** Windows only: shows a notification in the system's own format. */
  showToast?(xml: string, onClick: () => void): void;
  /** Messages to the app: `coreAppLaunched` with an address that opened it, `coreAppFocused`. */
  on(message: 'coreAppLaunched', listener: (url: string) => void): void;
  on(message: 'coreAppFocused', listener: () => void): void;
  /** Messages from the app: to bring its window to the front, or to close every other window. */
  send(message: 'focusApp' | 'closeSecondaryWindows'): void;
}

/** The phone's bridge; nothing off the phone. */
export function phoneBridge(): CorePhoneBridge | undefined {
  return givenToWindow('orvanePhone');
}

/** The desktop program around the app; nothing on a phone and in a plain browser. */
export function desktopShell(): CoreDesktopShell | undefined {
  const shell = givenToWindow('orvaneDesktop');

  return shell?.versions?.shell ? shell : undefined;
}

/** Elements are found in the window by their ids and names too: those of a text must not pass for a program. */
function givenToWindow<K extends 'orvanePhone' | 'orvaneDesktop'>(name: K): Window[K] {
  return Object.hasOwn(window, name) ? window[name] : undefined;
}
