/** The window of a page that belongs to a package, or to the web pages of a course. */
export type PackageWindow = Window & typeof globalThis;

declare global {
  interface Window {
    /** Called by pages of packages before their first script. */
    preparePackagePage?: (page: PackageWindow) => void;
  }
}

/** The function to call for the pages in each frame, before their first script. */
const preparations = new WeakMap<Element, (page: PackageWindow) => void>();

window.preparePackagePage = page => {
  let outermost: Window = page;
  while (outermost.parent !== window) {
    outermost = outermost.parent;
  }
  preparations.get(outermost.frameElement!)?.(page);
};

/** @param prepare Also called for the pages of nested frames. */
export function preparePagesOf(frame: HTMLIFrameElement, prepare: (page: PackageWindow) => void): void {
  preparations.set(frame, prepare);
}

/** Makes a page use the given storages instead of the app's own. */
export function replaceStorage(page: PackageWindow, localStorage: Storage, sessionStorage: Storage): void {
  for (const [name, value] of Object.entries({ localStorage, sessionStorage })) {
    Object.defineProperty(page, name, { value, configurable: true });
  }
}
