import type { CoreFileData, CoreFileWriter } from '../devices/file';

/**
 * Writes data to a file at a position or, without data, truncates the file there. Returns the number of written bytes.
 */
type ChangeFile = (position: number, data?: CoreFileData) => Promise<number>;

/** Writes to a file in place. */
export class FileWriterMock implements CoreFileWriter {
  position = 0;
  onwritestart?: CoreFileWriter['onwritestart'];
  onwrite?: CoreFileWriter['onwrite'];
  onwriteend?: CoreFileWriter['onwriteend'];
  onerror?: CoreFileWriter['onerror'];

  constructor(
    public length: number,
    private readonly changeFile: ChangeFile,
  ) {}

  write(data: CoreFileData): void {
    this.follow(this.changeFile(this.position, data), written => {
      this.position += written;
      this.length = Math.max(this.length, this.position);
    });
  }

  truncate(size: number): void {
    this.follow(this.changeFile(size), () => {
      this.length = size;
      this.position = Math.min(this.position, size);
    });
  }

  seek(offset: number): void {
    this.position = Math.min(Math.max(offset, 0), this.length);
  }

  abort(): void {}

  private follow(change: Promise<number>, done: (written: number) => void): void {
    this.onwritestart?.();
    change.then(
      written => {
        done(written);
        this.onwrite?.();
        this.onwriteend?.();
      },
      (error: unknown) => this.onerror?.(error),
    );
  }
}
