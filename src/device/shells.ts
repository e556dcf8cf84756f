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
  /** Shows a local file where it lies, without opening it. */
  showInFolder(path: string): void;
  /**
   * The folder on the disk for the app's files. It exists, and "/" stands at its end. What people have opened in other programs
   * lies in "documents" there, maybe with their changes. It stays when an account is removed: only people delete it.
   */
  readonly filesFolder: string;
  readonly disk: CoreDesktopDisk;
  /** Opens an empty window for web pages, and never fails. */
  openWindow(options: CoreDesktopWindowOptions): CoreDesktopWindow;
  /** Settles when the windows of this session have no cookies any longer. */
  clearCookies(session: string): Promise<void>;
  /** The room that the screen has for windows, where it is known. */
  getWorkArea(): { width?: number; height?: number } | undefined;
  /** Windows only: shows a notification in the system's own format. */
  showToast?(xml: string, onClick: () => void): void;
  /** Messages to the app: `coreAppLaunched` with an address that opened it, `coreAppFocused`. */
  on(message: 'coreAppLaunched', listener: (url: string) => void): void;
  on(message: 'coreAppFocused', listener: () => void): void;
  /** Messages from the app: to bring its window to the front, or to close every other window. */
  send(message: 'focusApp' | 'closeSecondaryWindows'): void;
}

/**
 * The disk. Paths are absolute, with "/" between the names and before the first one, also on Windows ("/C:/Users/…"). The
 * message of a failure begins with the system's name for it, as in "ENOENT: no such file or directory": on the way into a page, a
 * failure loses all but its message.
 */
export interface CoreDesktopDisk {
  getStatus(path: string): Promise<CoreDesktopFileStatus>;
  list(path: string): Promise<{ name: string; isFolder: boolean }[]>;
  /** Makes the folders above it too, and leaves an existing one as it is. */
  makeFolder(path: string): Promise<void>;
  /** Makes an empty file, and leaves an existing one as it is. */
  makeFile(path: string): Promise<void>;
  /** Gives the bytes from one position up to another, or to the end of the file. */
  read(path: string, from: number, to: number): Promise<Uint8Array<ArrayBuffer>>;
  /** Writes into an existing file, over what stands at the position. */
  write(path: string, position: number, data: Uint8Array): Promise<void>;
  truncate(path: string, size: number): Promise<void>;
  /** Copies a file, or a folder with everything in it. */
  copy(from: string, to: string): Promise<void>;
  /** Takes the place of an existing file or an empty folder. */
  move(from: string, to: string): Promise<void>;
  /** A folder with something in it goes only `withContents`. Links are removed, and not what they lead to. */
  remove(path: string, withContents: boolean): Promise<void>;
  /** Bytes that are free where the path lies. */
  getFreeSpace(path: string): Promise<number>;
}

export interface CoreDesktopFileStatus {
  isFolder: boolean;
  /** Bytes. */
  size: number;
  /** Milliseconds since 1970. */
  modified: number;
}

export interface CoreDesktopWindowOptions {
  width: number;
  height: number;
  isShown: boolean;
  hasFrame: boolean;
  isFullScreen: boolean;
  /** Sent with all that its pages ask for, in place of the program's own. */
  userAgent?: string;
  content: {
    /** Keeps cookies apart from those of the app. Where it can't be had, the window takes the program's own. */
    session: string;
    /** Whether pages get the program's modules. They are those of others. */
    hasModules: false;
    isSandboxed: true;
  };
}

/** A window for web pages. Once it is closed, its operations do nothing. */
export interface CoreDesktopWindow {
  load(url: string): void;
  close(): void;
  show(): void;
  hide(): void;
  /**
   * An address begins or has finished to load. The beginning is also told of one that no window can load, such as one with the
   * app's own scheme: a login ends that way.
   */
  on(event: 'loadstart' | 'loadstop', listener: (url: string) => void): void;
  /** It was closed, by the app or by the user. */
  on(event: 'closed', listener: () => void): void;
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
