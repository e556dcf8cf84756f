/** How many files are worked on at a time. A browser can only keep so many open. */
const OPEN_FILES = 16;

/**
 * Works through a list, and starts nothing more after a failure.
 *
 * @param limit How many items are worked on at a time.
 */
export async function inParallel<T>(
  items: T[],
  work: (item: T) => Promise<void>,
  limit = OPEN_FILES,
): Promise<void> {
  const remaining = [...items];
  const worker = async () => {
    for (let item = remaining.shift(); item; item = remaining.shift()) {
      try {
        await work(item);
      } catch (error) {
        remaining.length = 0;
        throw error;
      }
    }
  };
  await Promise.all(Array.from({ length: limit }, worker));
}
