import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import type { DayPlanTab } from '#plan/planning/planner-prefs.ts';

// What suggestions and the buttons for decisions remember until the application is reloaded.

/** The tab of suggestions that was pressed last. */
export const chosenSuggestionTab = new Signal<DayPlanTab | undefined>(undefined);

/** The id of the task whose suggestion has its menu "Later" open. */
export const laterSuggestion = new Signal<string | undefined>(undefined);

/** The id of the task whose buttons for decisions have their menu "Later" open. */
export const laterDecision = new Signal<string | undefined>(undefined);

const pageLength = 5;

/** The number of rows that a tab shows. It starts at the first few again each day. */
export class RowsShown {
  readonly #shown = new Signal<{ day: DayKey; rows: number } | undefined>(undefined);

  get rows(): number {
    const shown = this.#shown.value;
    return shown?.day === todayKey() ? shown.rows : pageLength;
  }

  showMore(): void {
    this.#shown.value = { day: todayKey(), rows: this.rows + pageLength };
  }
}

export const suggestedShown = new RowsShown();

/** Shared by the tabs for overdue tasks and for the clean-up. */
export const overdueShown = new RowsShown();
