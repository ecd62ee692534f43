import type { SaveReply, SaveRequest } from './save-worker.ts';
import type { SaveAnswer } from './stored-plan.ts';

const quietMs = 10_000;
/** Longer than the largest plan takes on the slowest phone. */
const patienceMs = 60_000;

/** Lets a worker write the plan. It ends after some seconds of quiet, with all that it holds in memory. */
export class WorkerSaver {
  #worker: Worker | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** Fails where the browser refuses workers, or when this one breaks or is silent. */
  async save(request: SaveRequest): Promise<SaveAnswer> {
    clearTimeout(this.#timer);
    const { port1: port, port2 } = new MessageChannel();
    try {
      const reply = await new Promise<SaveReply>((resolve, reject) => {
        this.#worker ??= new Worker(new URL('./save-worker.ts', import.meta.url), { type: 'module' });
        port.onmessage = ({ data }) => resolve(data);
        this.#worker.onerror = () => reject(new Error('the worker has failed'));
        this.#timer = setTimeout(() => reject(new Error('the worker is silent')), patienceMs);
        this.#worker.postMessage(request, [port2]);
      });
      if ('error' in reply) throw new Error(reply.error);
      clearTimeout(this.#timer);
      this.#timer = setTimeout(() => this.#end(), quietMs);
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
