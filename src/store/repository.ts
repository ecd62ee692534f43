import type { PlanDocument } from '#plan/document/plan-document.ts';

/** What was found where a plan is kept. */
export type LoadResult =
  | {
      kind: 'data';
      data: PlanDocument;
      /** The stored text. */
      text: string;
      /** The number of the last save of each tab that went into it. */
      saves?: Readonly<Record<string, number>>;
    }
  | { kind: 'empty' }
  | {
      kind: 'unreadable';
      reason: string;
      /** The stored text; none when storage itself could not be read. */
      raw?: string;
    };

/** Tells one save from all others. */
export interface SaveName {
  tab: string;
  /** Counts the saves of the tab. */
  number: number;
}

/** Keeps the plan between visits. */
export interface PlanRepository {
  load(): Promise<LoadResult>;
  /** Resolves when the plan is stored; `text` is the plan as JSON where the caller has it. */
  save(plan: PlanDocument, text?: string, name?: SaveName): Promise<void>;
  /** Stores without being waited for; a failure that comes later rejects the promise. */
  saveSync(plan: PlanDocument, text?: string, name?: SaveName): Promise<void> | undefined;
  /** Deletes the stored plan; what was set aside stays. */
  clear(): Promise<void>;
  /** Sets an unreadable text aside, so that the next load finds nothing. */
  quarantine(raw: string | undefined): Promise<void>;
}

/** Reads a stored text as a plan, or tells why it is none. */
export function parseStoredPlan(raw: string): LoadResult {
  const unreadable = (reason: string): LoadResult => ({ kind: 'unreadable', reason, raw });
  if (!raw.trim()) return unreadable('the stored value was blank');
  let value: unknown;
  try {
    value = JSON.parse(raw);
  } catch (error) {
    return unreadable(`the stored value is not valid JSON${because(error)}`);
  }
  if (typeof value !== 'object' || value === null) return unreadable('the stored value is not an object');
  if (!('pillars' in value) || !Array.isArray(value.pillars)) {
    return unreadable('the stored value has no pillars array');
  }
  return { kind: 'data', data: value as PlanDocument, text: raw };
}

/** The message of an error in brackets, or nothing. */
export function because(error: unknown): string {
  return error instanceof Error && error.message ? ` (${error.message})` : '';
}

/** Keeps a plan for as long as the page lives. */
export class MemoryRepository implements PlanRepository {
  #text: string | undefined;

  constructor(text?: string) {
    this.#text = text;
  }

  async load(): Promise<LoadResult> {
    return this.#text === undefined ? { kind: 'empty' } : parseStoredPlan(this.#text);
  }

  async save(plan: PlanDocument, text: string = JSON.stringify(plan)): Promise<void> {
    this.#text = text;
  }

  saveSync(plan: PlanDocument, text: string = JSON.stringify(plan)): undefined {
    this.#text = text;
  }

  async clear(): Promise<void> {
    this.#text = undefined;
  }

  async quarantine(raw: string | undefined): Promise<void> {
    if (raw !== undefined && raw === this.#text) this.#text = undefined;
  }
}
