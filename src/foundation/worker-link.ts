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
  /** Ends the worker when nobody has asked it anything for a while. */
  #rest: ReturnType<typeof setTimeout> | undefined;
  /** For each open request, the function that makes it fail. */
  readonly #open = new Set<(error: Error) => void>();

  /**
   * `patienceMs` is the longest time to wait for an answer, `quietMs` the time without requests before the worker is
   * terminated.
   */
  constructor(start: () => Worker, quietMs: number, patienceMs: number) {
    this.#start = start;
    this.#quietMs = quietMs;
    this.#patienceMs = patienceMs;
    // Safari keeps a page that is left, and stops its worker wherever it is. The next page would then wait for the end of
    // a save. Open requests fail only when the page is back: whatever it began instead now would be stopped as well.
    globalThis.addEventListener?.('pagehide', ({ persisted }) => persisted && this.#worker?.terminate());
    globalThis.addEventListener?.('pageshow', ({ persisted }) => persisted && this.#end('the page was away'));
  }

  /**
   * Sends a request. Fails if the browser doesn't allow workers, or if this one fails or doesn't answer. Every open
   * request fails then, because its answer would never come.
   */
  async ask(request: Request): Promise<Answer> {
    clearTimeout(this.#rest);
    const { port1: port, port2 } = new MessageChannel();
    let patience: ReturnType<typeof setTimeout> | undefined;
    let fail: ((error: Error) => void) | undefined;
    try {
      const reply = await new Promise<Reply<Answer>>((resolve, reject) => {
        fail = reject;
        this.#open.add(fail);
        this.#worker ??= this.#start();
        const waitFor = (ms: number) => {
          clearTimeout(patience);
          patience = setTimeout(() => reject(new Error('the worker is silent')), ms);
        };
        port.onmessage = ({ data }) => (data === received ? waitFor(this.#patienceMs) : resolve(data));
        this.#worker.onerror = () => this.#end('the worker has failed');
        waitFor(startMs);
        this.#worker.postMessage(request, [port2]);
      });
      if ('error' in reply) throw new Error(reply.error);
      return reply.answer;
    } catch (error) {
      if (fail && this.#open.has(fail)) this.#end('the worker was ended');
      throw error;
    } finally {
      clearTimeout(patience);
      port.close();
      if (fail) this.#open.delete(fail);
      if (this.#worker && this.#open.size === 0) {
        this.#rest = setTimeout(() => this.#end('the worker was ended'), this.#quietMs);
      }
    }
  }

  #end(reason: string): void {
    clearTimeout(this.#rest);
    this.#worker?.terminate();
    this.#worker = undefined;
    const open = [...this.#open];
    this.#open.clear();
    for (const fail of open) fail(new Error(reason));
  }
}
