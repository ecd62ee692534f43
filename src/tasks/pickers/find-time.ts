import './find-time.css';
import { clockText, dayNameShort, relativeDay, todayKey, weekdayOf } from '#foundation/dates.ts';
import { latest, recordById } from '#foundation/records.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { findFreeTime } from '#plan/calendar/free-time.ts';
import type { SchedulableItem } from '#plan/calendar/scheduling-preferences.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import { habitPlanDays } from '#plan/habits/habit-day-plan.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { planTask } from '#tasks/change-task.ts';
import { changeHabit } from '#tasks/habits/change-habit.ts';

/** Whether the current page only shows today. */
function onTodayRoute(): boolean {
  return /^(#(today|dashboard|released)?(\?.*)?)?$/.test(location.hash);
}

/** Schedules a task or habit at the first free time. Returns a message about the result. */
export function findTimeFor(store: PlanStore, item: SchedulableItem): string {
  const isToday = onTodayRoute();
  if (
    isToday &&
    item.kind === 'habit' &&
    habitPlanDays(item.habit)?.includes(weekdayOf(todayKey())) === false
  ) {
    return 'Today is not one of this habit’s days. Try it from another page to find its time.';
  }
  const { placement, reason } = findFreeTime(store.data, item, isToday ? { days: 1 } : {});
  if (!placement) return isToday ? `${reason} Try it from another page to look further ahead.` : reason;

  const { date, start, why, late } = placement;
  const clock = clockText(start);
  if (item.kind === 'habit') changeHabit(store, item.habit.id, 'Found a time', { at: start });
  else planTask(store, item.task.id, date, start, 'Found a time');
  const when =
    item.kind === 'habit'
      ? `${clock} on its days`
      : `${relativeDay(date)} (${dayNameShort(date)}) at ${clock}`;
  return `Scheduled ${when} — ${why}.${late ? ' That is after its deadline.' : ''}`;
}

/**
 * The button that searches free time for a habit, with the result, and the setting for where the habit can be
 * scheduled.
 */
export function buildFindTimePanel(store: PlanStore, habit: Habit): HTMLElement {
  // The result only shows while the habit is unchanged.
  const factsOf = () => JSON.stringify(recordById(store.data.habits, habit.id));
  const found = ownSignal<{ says: string; facts: string } | undefined>('found time', undefined);
  const find = makeButton(
    'mini-btn',
    () => {
      const says = findTimeFor(store, { kind: 'habit', habit: latest(store.data.habits, habit) });
      found.value = { says, facts: factsOf() };
    },
    'Find a time',
  );
  find.title = onTodayRoute() ? 'Find a free time today' : 'Find the next free time in its dedicated zones';
  const said = found.value?.facts === factsOf() && makeSpan('find-time-says', found.value.says);
  if (said) said.role = 'status';
  return makeDiv('find-time', find, said, placeSwitch(store, habit));
}

function placeSwitch(store: PlanStore, { id, outsideZones }: Habit): HTMLElement {
  const isAnywhere = outsideZones !== false;
  return buildSwitchSelect({
    label: 'Where it goes',
    on: isAnywhere,
    onWord: 'Anytime',
    offWord: 'Its zones only',
    title: 'Link it to a dedicated zone under Linked to. Anytime: its zones first, then open time.',
    flip: () =>
      changeHabit(store, id, 'Changed where it goes', { outsideZones: isAnywhere ? false : undefined }),
  });
}
