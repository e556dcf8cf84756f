import { timeoutPromise } from '@providers/utils/async';
import { APP_FILES_LOCK } from '../workers/lock';

/** Milliseconds. Firefox stops a service worker a minute after its last event, also in the middle of a download. */
const WAKE_INTERVAL = 30_000;

let ready: Promise<void> | undefined;

/**
 * Resolves when pages can load local files by their addresses: when the service worker controls this page. Without a
 * service worker (on an insecure connection), files can still be read and written.
 */
export function localAddressesReady(): Promise<void> {
  ready ??= timeoutPromise(startServiceWorker(), 10_000).catch(() => undefined);

  return ready;
}

/**
 * Makes the browser cache the app's own files, including the texts of a language, so that the app opens offline. On a slow
 * line or device, the service worker starts long after the first page: without waiting for it, nothing would be cached.
 */
export async function keepAppFiles(language: string): Promise<void> {
  const registration = await navigator.serviceWorker?.ready;
  const worker = registration?.active;
  if (!worker) {
    return;
  }
  worker.postMessage({ language });
  // On a slow line, the largest file takes longer than a minute: without more messages, it would never be cached.
  const timer = setInterval(
    () =>
      navigator.locks.request(APP_FILES_LOCK, { ifAvailable: true }, lock =>
        lock ? clearInterval(timer) : worker.postMessage('claim'),
      ),
    WAKE_INTERVAL,
  );
}

async function startServiceWorker(): Promise<void> {
  const workers = navigator.serviceWorker;
  const registration = workers.register(new URL('service-worker.js', document.baseURI));
  if (workers.controller) {
    // The page is already controlled. The check for a newer service worker may take seconds, and fails offline.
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
