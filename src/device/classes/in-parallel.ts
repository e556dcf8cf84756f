/** How many files are processed at a time. Browsers limit the number of open files. */
const OPEN_FILES = 16;

/**
 * Processes a list in parallel. After a failure, no further items are started.
 *
 * @param limit How many items are processed at a time.
 */
export async function inParallel<T>(
  items: T[],
  work: (item: T) => Promise<unknown>,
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
