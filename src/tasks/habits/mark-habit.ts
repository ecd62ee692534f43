import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, weekDates, weekStart } from '#foundation/dates.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitStreak } from '#plan/habits/habit-progress.ts';
import {
  type HabitDayState,
  type habitDayResult,
  habitDayState,
  habitRule,
  isDoneState,
} from '#plan/habits/habit-rules.ts';
import type { PlanStore } from '#store/plan-store.ts';

let justTickedHabit: string | undefined;

/** Whether a habit was just marked. Returns true only once, so that only the next redraw shows the animation. */
export function takeJustTickedHabit(habitId: string): boolean {
  const isJustTicked = justTickedHabit === habitId;
  if (isJustTicked) justTickedHabit = undefined;
  return isJustTicked;
}

/**
 * Shows a cheering toast if a mark has just completed a day. There is none for limits, because keeping one is the
 * normal state.
 */
export function habitTickToast(store: PlanStore, habit: Habit, day: DayKey, wasDone: boolean): void {
  const { data } = store;
  if (wasDone || habitRule(habit).kind === 'limit') return;
  if (!isDoneState(habitDayState(data, habit, day))) return;
  const streak = habitStreak(data, habit, day);
  showLightToast(streak > 1 ? `Nice — ${streak}-day streak` : `Nice — ${habit.label} done`);
}

/**
 * Moves the mark of a day on by one step, as a press does. `wasDone` is what the pressed control shows: if another device
 * has changed that meanwhile, a press on "Mark done" must not mark the day as missed.
 */
export function pressHabit(store: PlanStore, habit: Habit, day: DayKey, wasDone: boolean): void {
  if (isDoneState(habitDayState(store.data, habit, day)) !== wasDone) return;
  justTickedHabit = habit.id;
  store.batch('Marked the habit', () => store.toggleHabit(habit.id, day));
  habitTickToast(store, habit, day, wasDone);
}

/**
 * The accessible name of the button that marks a day. It includes "missed", because the pressed state can't tell a
 * missed day from an open one.
 */
export function habitMarkName({ label }: Habit, result: ReturnType<typeof habitDayResult>): string {
  return result === 'missed' ? `${label}, missed` : label;
}

const plainStates: readonly HabitDayState[] = ['off', 'unknown'];

/** Describes the week of a day in words. Days without a known state are left out. */
export function habitWeekWords(plan: PlanDocument, habit: Habit, day: DayKey): string {
  return weekDates(weekStart(day))
    .map((each) => ({ each, state: habitDayState(plan, habit, each) }))
    .filter(({ state }) => !plainStates.includes(state))
    .map(({ each, state }) => `${dayNameShort(each)} ${state}`)
    .join(', ');
}

/** The week of a day, as a dot for each of its days. */
export function habitWeekDots(plan: PlanDocument, habit: Habit, day: DayKey, lead = ''): HTMLSpanElement {
  const dots = weekDates(weekStart(day)).map((each) => {
    const state = habitDayState(plan, habit, each);
    const says = state === 'unknown' ? 'not answered' : state;
    return buildElement('span', {
      class: ['habit-dot', each === day && 'now', !plainStates.includes(state) && state]
        .filter(Boolean)
        .join(' '),
      title: `${lead}${dayNameShort(each)} — ${says}`,
    });
  });
  return makeSpan('habit-dots', dots);
}
