// Runs in each page before its own scripts. `driver.mjs` puts Playwright's own script and both files with handles before
// it.
/* global createInjected, FILE_HANDLES, STORED_HANDLES */
(() => {
  const read = name => {
    try {
      return localStorage.getItem(name);
    } catch {
      // A page without an origin has no storage.
      return null;
    }
  };
  Object.defineProperty(Navigator.prototype, 'onLine', { get: () => !read('journey-offline') });

  const asModule = code => URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));
  const { Worker } = window;
  window.Worker = class extends Worker {
    constructor(address, options) {
      const { href } = new URL(address, document.baseURI);
      const [, name] = /\/(sqlite|folders|file-writer)[^/]*$/.exec(href) ?? [];
      const handles = name && asModule(name === 'sqlite' ? FILE_HANDLES : STORED_HANDLES);
      super(handles ? asModule(`import '${handles}'; import '${href}'`) : href, options);
    }
  };

  // The driver can't control the window for choosing files.
  addEventListener(
    'click',
    event => {
      if (event.target instanceof HTMLInputElement && event.target.type === 'file') {
        event.preventDefault();
        window.journeyChooser = event.target;
      }
    },
    true,
  );

  let injected;
  Object.defineProperty(window, 'journeyTools', { get: () => (injected ??= createInjected()) });
})();
