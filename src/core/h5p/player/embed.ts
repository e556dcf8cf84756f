// Runs on the page of a package, before the player.

interface Content {
  /** Makes a book react to the chapters in the address of a window. */
  addHashListener?(window: Window): void;
}

declare const H5P: {
  externalDispatcher: { on(event: 'initialized', listen: () => void): void };
  instances: Content[];
};

document.addEventListener('DOMContentLoaded', () =>
  H5P.externalDispatcher.on('initialized', () => {
    for (const content of H5P.instances) {
      // Otherwise a book would write its chapters to the app's own address.
      content.addHashListener?.(window);
    }
  }),
);

/** Milliseconds in which the player starts after everything has loaded, even on a slow phone. */
const START = 3000;

// If the script of a content has failed, the content is missing, and there is no event for that.
addEventListener('load', () =>
  setTimeout(() => {
    if (typeof H5P === 'undefined' || !H5P.instances?.length) {
      parent.postMessage({ context: 'orvane-h5p', action: 'failed' }, '*');
    }
  }, START),
);

export {};
