const loading = new Map<string, Promise<void>>();

/** Loads a style sheet of the app that few screens need, once. Completes when it is there, or can't be had. */
export function loadStyleSheet(address: string): Promise<void> {
  const known = loading.get(address);
  if (known) {
    return known;
  }
  const link = document.createElement('link');
  const loaded = new Promise<void>(resolve => {
    link.onload = () => resolve();
    link.onerror = () => {
      // The next to ask tries again.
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
