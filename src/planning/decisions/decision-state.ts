import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { Remembered } from '#foundation/reads.ts';
import type { DayPlanTab } from '#plan/planning/planner-prefs.ts';

// What the cards of suggestions and the chips of decisions share for as long as the application runs.

/** The tab of suggestions that the person has pressed last. */
export const chosenSuggestionTab = new Remembered<DayPlanTab | undefined>(undefined);

/** The task of the suggestion whose menu "Later" is open. */
export const laterSuggestion = new Remembered<string | undefined>(undefined);

/** The task under whose decisions the menu "Later" is open. */
export const laterDecision = new Remembered<string | undefined>(undefined);

const pageLength = 5;

/** How many rows some tabs show. Each day begins with the first few. */
export class RowsShown {
  readonly #shown = new Remembered<{ day: DayKey; rows: number } | undefined>(undefined);

  get rows(): number {
    const shown = this.#shown.value;
    return shown?.day === todayKey() ? shown.rows : pageLength;
  }

  showMore(): void {
    this.#shown.value = { day: todayKey(), rows: this.rows + pageLength };
  }
}

export const suggestedShown = new RowsShown();

/** For what is overdue and for what is to be cleaned up alike. */
export const overdueShown = new RowsShown();
