/** The scope in which the code of a worker runs. It receives messages, and ends with its tab. */
interface Scope {
  run<Result>(work: () => Result): Result;
  send(event: Event): void;
}

/** One end of a channel between a tab and its worker. */
class Port {
  onmessage: ((event: { data: unknown }) => void) | null = null;
  other: Port | undefined;

  postMessage(data: unknown): void {
    const sent = structuredClone(data);
    setImmediate(() => this.other?.onmessage?.({ data: sent }));
  }

  close(): void {
    this.onmessage = null;
  }
}

/** A channel between a tab and its worker. */
export class Channel {
  readonly port1 = new Port();
  readonly port2 = new Port();

  constructor() {
    this.port1.other = this.port2;
    this.port2.other = this.port1;
  }
}

let started = 0;

/**
 * Makes the workers of simulated tabs; `open` returns a new scope for the tab that asks.
 *
 * All tabs share the modules of a test, and with them the worker object that one of them has created. So each tab that
 * sends it a message gets a scope of its own.
 */
export function workersIn<Tab extends object>(
  tabNow: () => Tab,
  open: () => Scope,
  outside: (loading: Promise<unknown>) => Promise<unknown>,
) {
  return class {
    onerror: unknown = null;
    readonly #address: string;
    readonly #scopes = new Map<Tab, Promise<Scope>>();

    constructor(address: URL) {
      this.#address = address.href;
    }

    async #start(): Promise<Scope> {
      const scope = open();
      // A separate copy of the module, with its own memory.
      await outside(scope.run(() => import(/* @vite-ignore */ `${this.#address}?copy=${++started}`)));
      return scope;
    }

    postMessage(message: unknown, ports: readonly unknown[]): void {
      const data = structuredClone(message);
      const scope = this.#scopes.get(tabNow()) ?? this.#start();
      this.#scopes.set(tabNow(), scope);
      void scope.then((running) => running.send(Object.assign(new Event('message'), { data, ports })));
    }

    terminate(): void {
      this.#scopes.delete(tabNow());
    }
  };
}
