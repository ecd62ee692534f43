type Reply<Answer> = { answer: Answer } | { error: string };

/** The first message for each request. It shows that the worker has started. */
const received = 'received';

/** How long a worker may take to start. Now and then a browser never starts one, and doesn't report an error. */
const startMs = 30_000;

/** Answers the requests of a page. For the code that runs in the worker. */
export function answerRequests<Request, Answer>(answer: (request: Request) => Promise<Answer>): void {
  addEventListener('message', async ({ data, ports }: MessageEvent<Request>) => {
    ports[0]?.postMessage(received);
    let reply: Reply<Answer>;
    try {
      reply = { answer: await answer(data) };
    } catch (error) {
      reply = { error: error instanceof Error ? error.message : String(error) };
    }
    ports[0]?.postMessage(reply);
  });
}

/** A worker that is started by the first request. It is terminated some time after the last one, to free its memory. */
export class WorkerLink<Request, Answer> {
  readonly #start: () => Worker;
  readonly #quietMs: number;
  readonly #patienceMs: number;
  #worker: Worker | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  /**
   * `patienceMs` is the longest time to wait for an answer, `quietMs` the time without requests before the worker is
   * terminated.
   */
  constructor(start: () => Worker, quietMs: number, patienceMs: number) {
    this.#start = start;
    this.#quietMs = quietMs;
    this.#patienceMs = patienceMs;
  }

  /**
   * Sends a request, one at a time. Fails if the browser doesn't allow workers, or if this one fails or doesn't answer.
   */
  async ask(request: Request): Promise<Answer> {
    clearTimeout(this.#timer);
    const { port1: port, port2 } = new MessageChannel();
    try {
      const reply = await new Promise<Reply<Answer>>((resolve, reject) => {
        this.#worker ??= this.#start();
        const waitFor = (ms: number) => {
          clearTimeout(this.#timer);
          this.#timer = setTimeout(() => reject(new Error('the worker is silent')), ms);
        };
        port.onmessage = ({ data }) => (data === received ? waitFor(this.#patienceMs) : resolve(data));
        this.#worker.onerror = () => reject(new Error('the worker has failed'));
        waitFor(startMs);
        this.#worker.postMessage(request, [port2]);
      });
      if ('error' in reply) throw new Error(reply.error);
      clearTimeout(this.#timer);
      this.#timer = setTimeout(() => this.#end(), this.#quietMs);
      return reply.answer;
    } catch (error) {
      this.#end();
      throw error;
    } finally {
      port.close();
    }
  }

  #end(): void {
    clearTimeout(this.#timer);
    this.#worker?.terminate();
    this.#worker = undefined;
  }
}
