type Reply<Answer> = { answer: Answer } | { error: string };

/** Answers what a page asks, for the code that runs in a worker. */
export function answerRequests<Request, Answer>(answer: (request: Request) => Promise<Answer>): void {
  addEventListener('message', async ({ data, ports }: MessageEvent<Request>) => {
    let reply: Reply<Answer>;
    try {
      reply = { answer: await answer(data) };
    } catch (error) {
      reply = { error: error instanceof Error ? error.message : String(error) };
    }
    ports[0]?.postMessage(reply);
  });
}

/** A worker that is started by a request, and ends some time after the last one with all that it holds in memory. */
export class WorkerLink<Request, Answer> {
  readonly #start: () => Worker;
  readonly #quietMs: number;
  readonly #patienceMs: number;
  #worker: Worker | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** It is waited `patienceMs` for an answer, and `quietMs` for another request. */
  constructor(start: () => Worker, quietMs: number, patienceMs: number) {
    this.#start = start;
    this.#quietMs = quietMs;
    this.#patienceMs = patienceMs;
  }

  /** Fails where the browser refuses workers, when this one fails, breaks or stays silent. One request at a time. */
  async ask(request: Request): Promise<Answer> {
    clearTimeout(this.#timer);
    const { port1: port, port2 } = new MessageChannel();
    try {
      const reply = await new Promise<Reply<Answer>>((resolve, reject) => {
        this.#worker ??= this.#start();
        port.onmessage = ({ data }) => resolve(data);
        this.#worker.onerror = () => reject(new Error('the worker has failed'));
        this.#timer = setTimeout(() => reject(new Error('the worker is silent')), this.#patienceMs);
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
