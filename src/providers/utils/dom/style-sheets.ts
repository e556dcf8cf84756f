const loading = new Map<string, Promise<void>>();

/** Loads a style sheet that only few pages need, once. Resolves when it has loaded or failed to load. */
export function loadStyleSheet(address: string): Promise<void> {
  const known = loading.get(address);
  if (known) {
    return known;
  }
  const link = document.createElement('link');
  const loaded = new Promise<void>(resolve => {
    link.onload = () => resolve();
    link.onerror = () => {
      // The next call tries again.
      link.remove();
      loading.delete(address);
      resolve();
    };
  });
  loading.set(address, loaded);
  link.rel = 'stylesheet';
  link.href = address;
  document.head.append(link);

  return loaded;
}
