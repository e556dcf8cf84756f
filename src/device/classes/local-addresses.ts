import { timeoutPromise } from '@providers/utils/async';

let ready: Promise<void> | undefined;

/**
 * Settles when pages can load local files by their addresses: when the service worker answers for this page. Without
 * one (in a page that came over an insecure connection) files can still be read and written.
 */
export function localAddressesReady(): Promise<void> {
  ready ??= timeoutPromise(startServiceWorker(), 10_000).catch(() => undefined);

  return ready;
}

/** Lets the browser keep the app's own files, with the texts of a language, so that the app opens without a connection. */
export function keepAppFiles(language: string): void {
  navigator.serviceWorker?.controller?.postMessage({ language });
}

async function startServiceWorker(): Promise<void> {
  const workers = navigator.serviceWorker;
  const registration = workers.register(new URL('service-worker.js', document.baseURI));
  if (workers.controller) {
    // It answers already. Looking for a newer one may take seconds, and fails without a connection.
    registration.catch(() => undefined);

    return;
  }
  const controlled = new Promise(resolve =>
    workers.addEventListener('controllerchange', resolve, { once: true }),
  );
  await registration;
  (await workers.ready).active?.postMessage('claim');
  await controlled;
}
