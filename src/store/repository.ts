import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  type PlanSave,
  type SaveOutcome,
  type StoredPlan,
  type StoredState,
  stateOf,
} from './stored-plan.ts';

/** The result of looking for a plan in storage. */
export type LoadResult =
  | {
      kind: 'data';
      data: PlanDocument;
      /** The stored text. */
      text: string;
      state: StoredState;
      /** Whether it is stored where a browser that is killed loses the last seconds. */
      isForgettable?: boolean;
    }
  | { kind: 'empty' }
  | {
      kind: 'unreadable';
      reason: string;
      /** The stored text; none when storage itself could not be read. */
      text?: string;
    };

/** Keeps the plan between visits. */
export interface PlanRepository {
  load(): Promise<LoadResult>;
  /** What is known of the stored plan, without reading it. */
  state(): Promise<StoredState | undefined>;
  /** Saves, unless another tab has saved since; `whole` gives the plan as JSON. */
  save(save: PlanSave, whole: () => string): Promise<SaveOutcome>;
  /** Saves before it returns, where that is possible; for a page that may be closed in the next moment. */
  saveSync?: ((save: PlanSave, whole: () => string) => SaveOutcome) | undefined;
  /** Deletes the stored plan; what was set aside stays. */
  clear(): Promise<void>;
  /** Sets an unreadable text aside, so that the next load finds nothing. */
  quarantine(raw: string | undefined): Promise<void>;
}

/** Reads a stored text as a plan, or tells why it can't be read. */
export function parseStoredPlan(stored: StoredPlan): LoadResult {
  const { text } = stored;
  const unreadable = (reason: string): LoadResult => ({ kind: 'unreadable', reason, text });
  if (!text.trim()) return unreadable('the stored value was blank');
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch (error) {
    return unreadable(`the stored value is not valid JSON${because(error)}`);
  }
  if (typeof value !== 'object' || value === null) return unreadable('the stored value is not an object');
  if (!('pillars' in value) || !Array.isArray(value.pillars)) {
    return unreadable('the stored value has no pillars array');
  }
  return { kind: 'data', data: value as PlanDocument, text, state: stateOf(stored) };
}

/** The message of an error in brackets, or nothing. */
export function because(error: unknown): string {
  return error instanceof Error && error.message ? ` (${error.message})` : '';
}
