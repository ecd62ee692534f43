import './find-time.css';
import { clockText, dayNameShort, relativeDay, todayKey, weekdayOf } from '#foundation/dates.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { findFreeTime } from '#plan/calendar/free-time.ts';
import type { SchedulableItem } from '#plan/calendar/scheduling-preferences.ts';
import { habitPlanDays } from '#plan/habits/habit-day-plan.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { planTask } from '#tasks/change-task.ts';
import { changeHabit } from '#tasks/habits/change-habit.ts';

// What a search has said, until it is shown once: the search redraws the window it was asked from.
const messages = new Map<string, string>();

/** Whether the person is on a page that is about today alone. */
function onTodayRoute(): boolean {
  return /^(#(today|dashboard|released)?(\?.*)?)?$/.test(location.hash);
}

/** Gives a task or habit its first free time, and tells what came of it. */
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

/** The button that finds a time, with what it said; for a habit also where it may be placed. */
export function buildFindTimePanel(store: PlanStore, item: SchedulableItem): HTMLElement {
  const { id } = item.kind === 'habit' ? item.habit : item.task;
  const message = messages.get(id);
  messages.delete(id);
  const find = makeButton(
    'mini-btn',
    () => {
      messages.set(id, findTimeFor(store, item));
    },
    'Find a time',
  );
  find.title = onTodayRoute() ? 'Find a free time today' : 'Find the next free time in its dedicated zones';
  const said = message && makeSpan('find-time-says', message);
  if (said) said.role = 'status';
  return makeDiv('find-time', find, said, item.kind === 'habit' && placeSwitch(store, item.habit));
}

function placeSwitch(
  store: PlanStore,
  { id, outsideZones }: Extract<SchedulableItem, { kind: 'habit' }>['habit'],
): HTMLElement {
  const isAnywhere = outsideZones !== false;
  return buildSwitchSelect({
    label: 'Where it goes',
    on: isAnywhere,
    onWord: 'Anytime',
    offWord: 'Its zones only',
    title: 'Link it to a dedicated zone under Linked to. Anytime: its zones first, then open time.',
    flip: () => {
      changeHabit(store, id, 'Changed where it goes', { outsideZones: isAnywhere ? false : undefined });
    },
  });
}
