import type { PlanDocument } from './model/plan-document.ts';

/** What was found where a plan is kept. */
export type LoadResult =
  | { kind: 'data'; data: PlanDocument }
  | { kind: 'empty' }
  | {
      kind: 'unreadable';
      reason: string;
      /** The stored text; none when storage itself could not be read. */
      raw?: string;
    };

/** Keeps the plan between visits. */
export interface PlanRepository {
  load(): Promise<LoadResult>;
  /** Resolves when the plan is stored; `text` is the plan as JSON where the caller has it. */
  save(plan: PlanDocument, text?: string): Promise<void>;
  /** Stores without being waited for; a failure that comes later rejects the promise. */
  saveSync(plan: PlanDocument, text?: string): Promise<void> | undefined;
  /** Deletes the stored plan; what was set aside stays. */
  clear(): Promise<void>;
  /** Sets an unreadable text aside, so that the next load finds nothing. */
  quarantine(raw: string | undefined): Promise<void>;
}
