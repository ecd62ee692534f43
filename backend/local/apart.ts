import { Worker } from 'node:worker_threads';
import { Refusal } from './exchange.ts';

/** The thread imports the file that it is told, and then calls functions of it. */
const threadCode = `
const { parentPort, workerData } = require('node:worker_threads');
import('vite').then(async ({ runnerImport }) => {
  const { module } = await runnerImport(workerData, { logLevel: 'silent' });
  parentPort.on('message', ({ name, given }) => {
    try {
      parentPort.postMessage({ result: module[name](...given) });
    } catch ({ status, body, message }) {
      parentPort.postMessage(status ? { status, body } : { message });
    }
  });
  parentPort.postMessage('ready');
});`;

type Answer = { result: unknown } | { status: number; body: object } | { message: string };

const mostThreads = 4;
const idleMs = 30_000;

/** Thrown when work was given up because it took too long. */
export class TookTooLongError extends Error {}

/**
 * Threads for work on texts from outside. Their contents determine how long it takes, and everybody else is served
 * meanwhile. Work that takes too long is ended.
 */
export class Apart<Functions extends { [Name in keyof Functions]: (...given: never[]) => unknown }> {
  readonly #file: string;
  readonly #longestMs: number;
  readonly #idle = new Set<Worker>();
  #running = 0;
  readonly #waiting: (() => void)[] = [];

  /** `file` is the full path of the module with the functions. */
  constructor(file: string, longestMs: number) {
    this.#file = file;
    this.#longestMs = longestMs;
  }

  /** Calls a function of the file. What it is given and returns is copied. */
  async run<Name extends keyof Functions & string>(
    name: Name,
    ...given: Parameters<Functions[Name]>
  ): Promise<ReturnType<Functions[Name]>> {
    if (this.#running === mostThreads) await new Promise<void>((go) => this.#waiting.push(go));
    this.#running++;
    try {
      const thread = await this.#takeThread();
      const answer = await this.#ask(thread, { name, given });
      this.#rest(thread);
      if ('result' in answer) return answer.result as ReturnType<Functions[Name]>;
      throw 'status' in answer ? new Refusal(answer.status, answer.body) : new Error(answer.message);
    } finally {
      this.#running--;
      this.#waiting.shift()?.();
    }
  }

  async #takeThread(): Promise<Worker> {
    const [idle] = this.#idle;
    if (idle) {
      this.#idle.delete(idle);
      return idle;
    }
    const thread = new Worker(threadCode, { eval: true, workerData: this.#file });
    await nextMessage(thread);
    return thread;
  }

  async #ask(thread: Worker, work: object): Promise<Answer> {
    const timer = setTimeout(() => void thread.terminate(), this.#longestMs);
    try {
      thread.postMessage(work);
      return await nextMessage<Answer>(thread);
    } finally {
      clearTimeout(timer);
    }
  }

  #rest(thread: Worker): void {
    this.#idle.add(thread);
    // An idle thread doesn't keep the process running.
    thread.unref();
    setTimeout(() => this.#idle.delete(thread) && void thread.terminate(), idleMs).unref();
  }
}

function nextMessage<Message>(thread: Worker): Promise<Message> {
  thread.ref();
  return new Promise((done, fail) => {
    const onEnd = () => fail(new TookTooLongError('This took too long.'));
    thread.once('message', (message: Message) => {
      thread.off('exit', onEnd).off('error', fail);
      done(message);
    });
    thread.once('error', fail).once('exit', onEnd);
  });
}
