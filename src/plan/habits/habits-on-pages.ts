import { derived } from '#plan/document/derived.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import { isArchivedItem, isSecludedItem } from '#plan/lists/lists-on-pages.ts';
import { habitInSpace } from '#plan/lists/spaces.ts';

/** The habits that remind and take time: all but those that are archived with their list or goal. */
export const habitsInUse = derived((plan): readonly Habit[] =>
  plan.habits.filter((habit) => !isArchivedItem(plan, habit)),
);

/**
 * The habits for pages that gather them from everywhere. Those of secluded lists are left out, except for the list with
 * the given id.
 */
export const habitsOnPages = derived((plan, listId?: string): readonly Habit[] => {
  const named = new Set(listId === undefined ? [] : [listId]);
  return habitsInUse(plan).filter((habit) => !isSecludedItem(plan, { habit }, named));
});

/** The habits for pages that gather them from the current space. */
export const habitsInSpace = derived((plan): readonly Habit[] =>
  habitsOnPages(plan).filter((habit) => habitInSpace(plan, habit)),
);
