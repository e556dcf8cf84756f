/** The window of a page that belongs to a package, or to the web pages of a course. */
export type PackageWindow = Window & typeof globalThis;

declare global {
  interface Window {
    /** Pages of packages call it before their first script. */
    preparePackagePage?: (page: PackageWindow) => void;
  }
}

/** What is done to the pages in a frame of the app, before their first script. */
const preparations = new WeakMap<Element, (page: PackageWindow) => void>();

window.preparePackagePage = page => {
  let outermost: Window = page;
  while (outermost.parent !== window) {
    outermost = outermost.parent;
  }
  preparations.get(outermost.frameElement!)?.(page);
};

/** @param prepare Also gets the pages of frames within the page. */
export function preparePagesOf(frame: HTMLIFrameElement, prepare: (page: PackageWindow) => void): void {
  preparations.set(frame, prepare);
}

/** Has a page keep its notes there, and not among those of the app. */
export function replaceStorage(page: PackageWindow, localStorage: Storage, sessionStorage: Storage): void {
  for (const [name, value] of Object.entries({ localStorage, sessionStorage })) {
    Object.defineProperty(page, name, { value, configurable: true });
  }
}
