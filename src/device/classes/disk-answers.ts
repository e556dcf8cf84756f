import type { DiskFile, DiskQuestion } from '../workers/disk-questions';
import type { DesktopStorage } from './desktop-files';

/** Answers the service worker's requests for files. If a file can't be read, the answer is undefined. */
export function answerServiceWorker(storage: DesktopStorage): void {
  // Without a service worker, for example on an insecure connection, files can still be read and written.
  navigator.serviceWorker?.addEventListener('message', ({ data, ports: [port] }) => {
    answer(storage, data).then(
      found => port.postMessage(found),
      () => port.postMessage(undefined),
    );
  });
}

async function answer(
  storage: DesktopStorage,
  question: DiskQuestion,
): Promise<DiskFile | string[] | Uint8Array | undefined> {
  const { path } = question;
  if (question.about === 'folder') {
    return (await storage.list(path)).map(({ name }) => name);
  }
  if (question.about === 'content') {
    return storage.readPart(path, question.from, question.to);
  }
  if ((await storage.find(path)) !== 'file') {
    return undefined;
  }

  return { size: (await storage.getMetadata(path)).size, type: storage.getType(path) };
}
