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
 * The interface between the app and the program that it runs in. A phone app's web view provides `orvanePhone`, a desktop
 * program provides `orvaneDesktop`, both before the app's first script runs; a plain browser provides neither.
 */
declare global {
  interface Window {
    orvanePhone?: CorePhoneBridge;
    orvaneDesktop?: CoreDesktopShell;
    /** Converts the address of a local file or folder to its entry. Outside the phone, the file service provides it. */
    resolveLocalFileSystemURL?: CoreFileResolver;
    /** Called with an address that opened the app. */
    handleOpenURL?: (url: string) => void;
  }
}

/**
 * The phone's own device services. The phone also fires `backbutton` on the document, and addresses of local files in a
 * scheme of its own begin with "orvanefile:".
 */
export interface CorePhoneBridge {
  /** Closes the app, as Android's back button does on the first page. Missing on iOS. */
  closeApp?(): void;
  /** Only in editions that count how the app is used. */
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

/** The API that a desktop program offers to the app. Its methods may throw. */
export interface CoreDesktopShell {
  /** The versions of the program's components; its own version is under `shell`. */
  readonly versions: { readonly shell: string } & Readonly<Record<string, string>>;
  /** The processor's architecture: "x64", "arm64" … */
  readonly arch: string;
  /** The operating system: its name starts with "win", "darwin" or "linux". */
  getOSName(): string;
  /** A tag such as "en-US"; empty if unknown. */
  getLocale(): string;
  getBadgeCount(): number;
  /** Returns whether the number could be set. */
  setBadgeCount(count: number): boolean;
  /** Opens an address in the system's browser. Returns whether that worked. */
  openExternal(url: string): boolean | Promise<boolean>;
  /** Opens a local file with the system's program for it. Returns whether that worked. */
  openPath(path: string): boolean | Promise<boolean>;
  /** Shows a local file in its folder, without opening it. */
  showInFolder(path: string): void;
  /**
   * The folder on the disk for the app's files. It exists, and its path ends in "/". Files that users opened in other
   * programs, and may have edited, are in "documents" there. They stay when an account is removed: only users delete
   * them.
   */
  readonly filesFolder: string;
  readonly disk: CoreDesktopDisk;
  /** Opens an empty window for web pages. Never throws. */
  openWindow(options: CoreDesktopWindowOptions): CoreDesktopWindow;
  /** Resolves when the cookies of this session are deleted. */
  clearCookies(session: string): Promise<void>;
  /** The screen size that is available for windows, if known. */
  getWorkArea(): { width?: number; height?: number } | undefined;
  /** Windows only: shows a notification in the system's own format. */
  showToast?(xml: string, onClick: () => void): void;
  /** Messages to the app: `coreAppLaunched` with an address that opened it, and `coreAppFocused`. */
  on(message: 'coreAppLaunched', listener: (url: string) => void): void;
  on(message: 'coreAppFocused', listener: () => void): void;
  /** Messages from the app: to bring its window to the front, or to close every other window. */
  send(message: 'focusApp' | 'closeSecondaryWindows'): void;
}

/**
 * The disk. Paths are absolute, with "/" before every name, also on Windows ("/C:/Users/…"). The message of an error
 * begins with the system's code, as in "ENOENT: no such file or directory": when an error is passed to a page, only its
 * message is kept.
 */
export interface CoreDesktopDisk {
  getStatus(path: string): Promise<CoreDesktopFileStatus>;
  list(path: string): Promise<{ name: string; isFolder: boolean }[]>;
  /** Also creates the parent folders. An existing folder isn't changed. */
  makeFolder(path: string): Promise<void>;
  /** Creates an empty file. An existing file isn't changed. */
  makeFile(path: string): Promise<void>;
  /** Returns the bytes between two positions, or up to the end of the file. */
  read(path: string, from: number, to: number): Promise<Uint8Array<ArrayBuffer>>;
  /** Writes to an existing file, over the bytes at the position. */
  write(path: string, position: number, data: Uint8Array): Promise<void>;
  truncate(path: string, size: number): Promise<void>;
  /** Copies a file, or a folder with everything in it. */
  copy(from: string, to: string): Promise<void>;
  /** Replaces an existing file or an empty folder. */
  move(from: string, to: string): Promise<void>;
  /** A folder that isn't empty is only removed with `withContents`. Links are removed, but not their targets. */
  remove(path: string, withContents: boolean): Promise<void>;
  /** The number of free bytes on the disk of the path. */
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
  /** Sent with all requests of its pages, instead of the program's own. */
  userAgent?: string;
  content: {
    /** Separates the cookies from those of the app. If this isn't possible, the window uses the program's own session. */
    session: string;
    /** Whether pages can use the program's modules. They are foreign pages, so they can't. */
    hasModules: false;
    isSandboxed: true;
  };
}

/** A window for web pages. After it was closed, its methods do nothing. */
export interface CoreDesktopWindow {
  load(url: string): void;
  close(): void;
  show(): void;
  hide(): void;
  /**
   * An address starts loading or has loaded. The start is also reported for an address that no window can load, such as
   * one with the app's own scheme: a login ends that way.
   */
  on(event: 'loadstart' | 'loadstop', listener: (url: string) => void): void;
  /** The window was closed, by the app or by the user. */
  on(event: 'closed', listener: () => void): void;
}

/** The phone's bridge; undefined outside the phone. */
export function phoneBridge(): CorePhoneBridge | undefined {
  return givenToWindow('orvanePhone');
}

/** The desktop program around the app; undefined on a phone and in a plain browser. */
export function desktopShell(): CoreDesktopShell | undefined {
  const shell = givenToWindow('orvaneDesktop');

  return shell?.versions?.shell ? shell : undefined;
}

/**
 * Elements are also properties of the window, by their ids and names. An element of a text must not be taken for the
 * bridge.
 */
function givenToWindow<K extends 'orvanePhone' | 'orvaneDesktop'>(name: K): Window[K] {
  return Object.hasOwn(window, name) ? window[name] : undefined;
}
