import type { FileWrite, FileWriteAnswer } from './file-write';

// Writes into files in place, which a browser only lets workers do. One write at a time: an open file is locked.

let last: Promise<unknown> = Promise.resolve();

self.addEventListener('message', ({ data }: MessageEvent<FileWrite>) => {
  last = last.then(async () => {
    const answer: FileWriteAnswer = await write(data).then(
      written => ({ id: data.id, written }),
      (error: unknown) => ({ id: data.id, error }),
    );
    self.postMessage(answer);
  });
});

async function write({ handle, position, data }: FileWrite): Promise<number> {
  const bytes = data === undefined ? undefined : await new Response(data).arrayBuffer();
  const file = await handle.createSyncAccessHandle();
  try {
    if (bytes) {
      return file.write(bytes, { at: position });
    }
    file.truncate(position);

    return 0;
  } finally {
    file.close();
  }
}
