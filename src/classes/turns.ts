/** Lets whoever changes the same thing do so one after the other. */
export class Turns {
  private readonly last = new Map<string, Promise<unknown>>();

  async take<T>(key: string, work: () => Promise<T>): Promise<T> {
    const turn = Promise.resolve(this.last.get(key)).then(work);
    const end = turn.catch(() => undefined);
    this.last.set(key, end);
    try {
      return await turn;
    } finally {
      if (this.last.get(key) === end) {
        this.last.delete(key);
      }
    }
  }
}
