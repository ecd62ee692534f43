import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, todayKey, weekDates, weekStart } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import type { Habit, HabitMark, HabitPeriod } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitEntryState } from '#plan/habits/habit-marks.ts';
import { habitStreak } from '#plan/habits/habit-progress.ts';
import {
  type HabitDayState,
  habitDayResult,
  habitDayState,
  habitEntryCount,
  habitRule,
  periodStart,
  rulePeriod,
  thisPeriodWords,
  timesPerDay,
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
 * What a press on a control does that is drawn now: it moves the mark of a day on by one step, and returns the new
 * mark. If another device has changed the mark or its number meanwhile, it does nothing, because the next step would be
 * another one than the control says.
 */
export function habitStep(
  store: PlanStore,
  id: string,
  day: DayKey,
): () => HabitMark | 'unknown' | undefined {
  const markNow = () => {
    const habit = recordById(store.data.habits, id);
    return habit && `${habitEntryState(store.data, id, day)} ${habitEntryCount(store.data, habit, day)}`;
  };
  const shown = markNow();
  return () => {
    if (markNow() !== shown) return undefined;
    store.batch('Marked the habit', () => store.toggleHabit(id, day));
    return habitEntryState(store.data, id, day);
  };
}

/**
 * What a press on the tick of a habit does that is drawn now: the same step, and a cheer if the day is done with it.
 * Returns whether something was done, be it one of several times.
 */
export function habitPress(store: PlanStore, id: string, day: DayKey): () => boolean {
  const step = habitStep(store, id, day);
  return () => {
    const mark = step();
    if (mark) justTickedHabit = id;
    const habit = recordById(store.data.habits, id);
    if (mark === 'done' && habit) {
      const streak = habitStreak(store.data, habit, day);
      showLightToast(streak > 1 ? `Nice — ${streak}-day streak` : `Nice — ${habit.label} done`);
    }
    return mark === 'done' || mark === 'partial';
  };
}

/** The period that holds a day: "today", "this week", "that day", "that month". */
function periodWords(day: DayKey, per: HabitPeriod): string {
  return periodStart(day, per) === periodStart(todayKey(), per) ? thisPeriodWords(per) : `that ${per}`;
}

/** What a habit's tick says: how the day stands, and what the next press does. */
export function habitPressWords(plan: PlanDocument, habit: Habit, day: DayKey): string {
  const rule = habitRule(habit);
  const count = habitEntryCount(plan, habit, day);
  const then = periodWords(day, 'day');
  if (rule.kind === 'limit') {
    if (!count) return `held so far ${then}. Press only if it happened.`;
    if (count <= rule.atMost) return `${count} ${then}. Press if it happened again.`;
    return `${count} ${then}. Press again to take ${count > 1 ? 'them all' : 'it'} back.`;
  }
  const times = timesPerDay(rule);
  if (times > 1) {
    return `${count} of ${times} ${then}. Press ${count < times ? 'for one more' : 'again to take them all back'}.`;
  }
  const marked = habitEntryState(plan, habit.id, day);
  if (marked === 'done') return `marked for ${then}. Press again to mark it missed.`;
  if (marked === 'missed') return 'missed. Press to clear it.';
  const result = habitDayResult(plan, habit, day);
  if (result === 'missed') return 'missed. Press to mark it done.';
  if (result === 'open') return `mark it for ${then}.`;
  return `covered ${periodWords(day, rulePeriod(rule) ?? 'week')}. Press to mark it done.`;
}

/**
 * What a habit's tick says where ticks have short words of their own, such as "Mark done", if a press does something
 * else: on a day that is done, it marks the day missed.
 */
export function otherPressWords(plan: PlanDocument, id: string, day: DayKey): string | undefined {
  const habit = recordById(plan.habits, id);
  if (!habit) return undefined;
  const rule = habitRule(habit);
  const marked = habitEntryState(plan, id, day);
  const isOnceADay = rule.kind !== 'limit' && timesPerDay(rule) === 1;
  const isDone = habitDayResult(plan, habit, day) === 'done';
  if (isOnceADay && marked !== 'missed' && !isDone) return undefined;
  return `${habit.label} — ${habitPressWords(plan, habit, day)}`;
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
