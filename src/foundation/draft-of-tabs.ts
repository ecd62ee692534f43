import { readStoredJson, removeStoredKey, writeStoredJson } from './device-storage.ts';

/**
 * A draft in the device's storage that any tab can continue, but only when no other one is writing it. The tab that
 * does stores `isOpen` with it.
 */
export class DraftOfTabs<Draft extends { isOpen?: boolean }> {
  readonly #key: string;
  #isWrittenElsewhere = false;

  constructor(key: string) {
    this.#key = key;
    globalThis.addEventListener?.('storage', (event) => {
      if (event.key === key) this.#isWrittenElsewhere = this.read()?.isOpen === true;
    });
  }

  /**
   * Whether another tab is writing the draft. Each tab learns this only from the changes that it sees, so after a crash
   * the draft is offered by the next tab.
   */
  get isWrittenElsewhere(): boolean {
    return this.#isWrittenElsewhere;
  }

  read(): Partial<Draft> | undefined {
    return readStoredJson<Partial<Draft>>(this.#key);
  }

  /** Stores the draft as that of this tab. Returns false if the storage has no room for it. */
  write(draft: Draft): boolean {
    this.#isWrittenElsewhere = false;
    return writeStoredJson(this.#key, draft);
  }

  /** Lets other tabs continue the draft, because this page is being closed. */
  release(): void {
    const draft = this.read();
    if (draft?.isOpen) writeStoredJson(this.#key, { ...draft, isOpen: false });
  }

  clear(): void {
    this.#isWrittenElsewhere = false;
    removeStoredKey(this.#key);
  }
}
