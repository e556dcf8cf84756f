import type { CoreFileWriter } from '../devices/file';
import type { FileWrite, FileWriteAnswer } from '../workers/file-write';

/** Writes into a file in place, through a worker. */
export class BrowserFileWriter implements CoreFileWriter {
  position = 0;
  onwritestart?: CoreFileWriter['onwritestart'];
  onwrite?: CoreFileWriter['onwrite'];
  onwriteend?: CoreFileWriter['onwriteend'];
  onerror?: CoreFileWriter['onerror'];

  constructor(
    private readonly handle: FileSystemFileHandle,
    public length: number,
  ) {}

  write(data: string | Blob | ArrayBuffer): void {
    this.change(data, written => {
      this.position += written;
      this.length = Math.max(this.length, this.position);
    });
  }

  truncate(size: number): void {
    this.change(
      undefined,
      () => {
        this.length = size;
        this.position = Math.min(this.position, size);
      },
      size,
    );
  }

  seek(offset: number): void {
    this.position = Math.min(Math.max(offset, 0), this.length);
  }

  abort(): void {}

  private change(data: FileWrite['data'], done: (written: number) => void, position = this.position): void {
    this.onwritestart?.();
    writeInWorker({ handle: this.handle, position, data }).then(
      written => {
        done(written);
        this.onwrite?.();
        this.onwriteend?.();
      },
      (error: unknown) => this.onerror?.(error),
    );
  }
}

let worker: Worker | undefined;
let lastId = 0;
const waiting = new Map<number, { resolve: (written: number) => void; reject: (error: unknown) => void }>();

function writeInWorker(write: Omit<FileWrite, 'id'>): Promise<number> {
  worker ??= startWorker();
  const id = ++lastId;
  worker.postMessage({ ...write, id } satisfies FileWrite);

  return new Promise((resolve, reject) => waiting.set(id, { resolve, reject }));
}

function startWorker(): Worker {
  const started = new Worker(new URL('workers/file-writer.js', document.baseURI));
  started.addEventListener('message', ({ data }: MessageEvent<FileWriteAnswer>) => {
    const write = waiting.get(data.id);
    waiting.delete(data.id);
    if (data.error) {
      write?.reject(data.error);
    } else {
      write?.resolve(data.written ?? 0);
    }
  });
  // It couldn't be loaded; the next write tries again.
  started.addEventListener('error', event => {
    worker = undefined;
    waiting.forEach(write => write.reject(event.error ?? new Error('The file writer did not start')));
    waiting.clear();
  });

  return started;
}
