/** What a page asks of a worker, or says of something that it has asked: without a question, it wants no answer any more. */
export interface WorkerCall<Question> {
  id: number;
  question?: Question;
}

/** How far the worker is, or how its work has ended. */
export interface WorkerAnswer<Answer, News> {
  id: number;
  news?: News;
  answer?: Answer;
  error?: unknown;
}

/**
 * Has a worker answer to the calls of a `CalledWorker`.
 *
 * @param work Tells how far it is, and ends with a failure soon after its signal.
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
