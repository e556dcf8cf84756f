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

export {};
