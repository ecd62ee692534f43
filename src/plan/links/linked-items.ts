import { addDays, todayKey } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { eachEventOnce, eventsOnDate } from '#plan/calendar/calendar-events.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { isSecludedItem, secludedNotebookIds } from '#plan/lists/lists-on-pages.ts';

/** How many days ahead events are listed with what they belong to. */
export const linkedEventsHorizonDays = 30;

/** What belongs to something, such as a goal, a pillar or a tag. */
export interface LinkedItems {
  lists: PlanList[];
  tasks: Task[];
  habits: Habit[];
  notes: Note[];
  events: CalendarEvent[];
  goals: Goal[];
}

/** A test for each kind of record that tells whether it belongs there. */
export type LinkedTests = { [Kind in keyof LinkedItems]: (record: LinkedItems[Kind][number]) => boolean };

/**
 * The tests for a page that gathers items from everywhere: what is on a secluded list or in a secluded notebook is left
 * out, unless the page belongs to that list.
 */
export function withoutSecluded(
  plan: PlanDocument,
  belongs: LinkedTests,
  own?: ReadonlySet<string>,
): LinkedTests {
  const notebooks = secludedNotebookIds(plan);
  return {
    ...belongs,
    tasks: (task) => belongs.tasks(task) && !isSecludedItem(plan, { task }, own),
    habits: (habit) => belongs.habits(habit) && !isSecludedItem(plan, { habit }, own),
    notes: (note) =>
      belongs.notes(note) && !notebooks.has(note.notebookId ?? '') && !isSecludedItem(plan, { note }, own),
  };
}

const afterEveryDay = '~';

/** Collects the records that belong to something and are still current, each kind in its usual order. */
export function collectLinkedItems(plan: PlanDocument, belongs: LinkedTests): LinkedItems {
  const today = todayKey();
  const days = Array.from({ length: linkedEventsHorizonDays + 1 }, (_, ahead) => addDays(today, ahead));
  const isHiddenList = ({ isDefault, goalId, projectId }: PlanList) => isDefault && !!(goalId || projectId);
  return {
    lists: sortedBy(
      plan.lists.filter((list) => !list.archivedAt && !isHiddenList(list) && belongs.lists(list)),
      ({ order }) => order,
      compareKeys,
    ),
    tasks: plan.tasks
      .filter((task) => task.status === 'open' && belongs.tasks(task))
      .sort(
        (a, b) =>
          Number(b.starred ?? false) - Number(a.starred ?? false) ||
          compareKeys(a.scheduledFor ?? afterEveryDay, b.scheduledFor ?? afterEveryDay) ||
          a.order - b.order,
      ),
    habits: plan.habits.filter((habit) => isHabitTracking(habit) && belongs.habits(habit)),
    notes: sortedBy(
      plan.notes.filter(belongs.notes),
      ({ updatedAt, createdAt }) => updatedAt ?? createdAt,
      (a, b) => compareKeys(b, a),
    ),
    events: eachEventOnce(days.flatMap((day) => eventsOnDate(plan, day))).filter(belongs.events),
    goals: plan.goals.filter((goal) => !goal.archivedAt && goal.status !== 'released' && belongs.goals(goal)),
  };
}
