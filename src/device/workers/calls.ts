/** A call from a page to a worker. Without a question, it cancels the call with the same id. */
export interface WorkerCall<Question> {
  id: number;
  question?: Question;
}

/** The progress of the work, or its result. */
export interface WorkerAnswer<Answer, News> {
  id: number;
  news?: News;
  answer?: Answer;
  error?: unknown;
}

/**
 * Makes a worker answer the calls of a `CalledWorker`.
 *
 * @param work Reports its progress, and rejects soon after its signal was aborted.
 */
export function answerCalls<Question, Answer, News = never>(
  work: (question: Question, tell: (news: News) => void, signal: AbortSignal) => Promise<Answer>,
): void {
  const running = new Map<number, AbortController>();
  const send = (answer: WorkerAnswer<Answer, News>): void => self.postMessage(answer);

  self.addEventListener('message', async ({ data }: MessageEvent<WorkerCall<Question>>) => {
    const { id, question } = data;
    if (!question) {
      running.get(id)?.abort();

      return;
    }
    const controller = new AbortController();
    running.set(id, controller);
    try {
      send({ id, answer: await work(question, news => send({ id, news }), controller.signal) });
    } catch (error) {
      send({ id, error: error ?? new Error('The work has failed') });
    }
    running.delete(id);
  });
}
