import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { routeText } from '#shell/hooks.ts';
import type { NewItem } from './new-item.ts';

/** The open Create sheet, as the code that saves it sees it. */
export interface SavingSheet {
  readonly item: NewItem;
  /** Shows the reason why nothing was added. */
  say(message: string): void;
  /** Shows that adding takes some time. Null ends this. */
  setBusy(label: string | null): void;
  /** Called when the content was added to the plan. Closing then stores no draft of it. */
  settle(): void;
  /** Returns to the goal that was set aside while its first pillar was created. Returns whether there is one. */
  resumeGoal(): boolean;
  /** Calls `settle` and closes the sheet. */
  finish(): void;
  /** Closes the sheet to open another screen. The text is kept as a draft. */
  leave(): void;
}

/** Goes to the page on which a new item is shown or completed. */
export function goTo(
  { options }: NewItem,
  [page, query = '']: readonly [page: string, query?: string],
): void {
  if (options.go) options.go(page, query);
  else moveToHash(routeText(page, query));
}
