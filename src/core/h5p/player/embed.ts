// Runs on the page of a package, before the player.

interface Content {
  /** Has a book listen for the chapters that the address of a window names. */
  addHashListener?(window: Window): void;
}

declare const H5P: {
  externalDispatcher: { on(event: 'initialized', listen: () => void): void };
  instances: Content[];
};

document.addEventListener('DOMContentLoaded', () =>
  H5P.externalDispatcher.on('initialized', () => {
    for (const content of H5P.instances) {
      // A book would write its chapters into the app's own address.
      content.addHashListener?.(window);
    }
  }),
);

/** Milliseconds in which the player begins after all has loaded, also on a slow phone. */
const START = 3000;

// A content whose script has failed isn't there, and nothing else tells.
addEventListener('load', () =>
  setTimeout(() => {
    if (typeof H5P === 'undefined' || !H5P.instances?.length) {
      parent.postMessage({ context: 'orvane-h5p', action: 'failed' }, '*');
    }
  }, START),
);

export {};
