import type { NewItem } from './new-item.ts';

/** The open Create sheet as saving sees it. */
export interface SavingSheet {
  readonly item: NewItem;
  /** Tells the person why nothing was added. */
  say(message: string): void;
  /** Shows that adding takes a while; null when that is over. */
  setBusy(label: string | null): void;
  /** What the sheet held is in the plan now: closing keeps no draft of it. */
  settle(): void;
  /** Goes back to the goal that has waited for its first pillar, if there is one. */
  resumeGoal(): boolean;
  /** Settles, and closes the sheet. */
  finish(): void;
  /** Closes the sheet for another screen. What was typed is kept. */
  leave(): void;
}
