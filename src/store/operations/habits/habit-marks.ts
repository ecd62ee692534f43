import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { HabitMark } from '#plan/document/habit-types.ts';
import { habitEntryOn, habitEntryState } from '#plan/habits/habit-marks.ts';
import {
  habitEntryCount,
  habitRule,
  habitStateForCount,
  isBeforeStart,
  isDoneState,
  timesPerDay,
} from '#plan/habits/habit-rules.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Lets a habit that a mark has moved back begin later again, once that mark is gone: on the earliest day that is still
 * marked, and no later than it began at first.
 */
function restoreStart(store: PlanStore, habitId: string): void {
  const { begunAt, createdAt } = recordById(store.data.habits, habitId) ?? {};
  if (!begunAt) return;
  const start = store.data.habitEntries.reduce(
    (first, entry) => (entry.habitId === habitId && entry.date < first ? entry.date : first),
    begunAt,
  );
  const habit = start !== createdAt && store.edit('habits', habitId);
  if (habit) habit.createdAt = start;
}

/** Writes the only mark that a habit has on a day, or removes it, so that other devices follow. */
function markDay(
  store: PlanStore,
  habitId: string,
  date: DayKey,
  state: HabitMark | 'unknown',
  count?: number,
): void {
  const entry = store.edit(habitEntryOn(store.data, habitId, date));
  const markedAt = new Date().toISOString();
  if (state === 'unknown') {
    if (!entry) return;
    store.data.habitEntries = store.data.habitEntries.filter(
      (each) => each.habitId !== habitId || each.date !== date,
    );
    store.bury(`${habitId}|${date}`);
    restoreStart(store, habitId);
    return;
  }
  const habit = store.edit('habits', habitId);
  if (habit && !habit.createdAt) habit.createdAt = date;
  else if (habit && isBeforeStart(habit, date)) {
    habit.begunAt ??= dateKeyOf(habit.createdAt);
    habit.createdAt = date;
  }
  if (entry) {
    delete entry.count;
    Object.assign(entry, { state, markedAt }, count !== undefined && { count });
  } else {
    store.data.habitEntries.push({ habitId, date, state, markedAt, ...(count !== undefined && { count }) });
  }
}

const nextState: Partial<Record<HabitMark | 'unknown', HabitMark | 'unknown'>> = {
  done: 'missed',
  missed: 'unknown',
};

/** How the days of habits are marked. */
export const habitMarkReads = {
  habitState(this: PlanStore, id: string, day: DayKey = todayKey()): HabitMark | 'unknown' {
    return habitEntryState(this.data, id, day);
  },

  isHabitMarked(this: PlanStore, id: string, day: DayKey = todayKey()): boolean {
    return isDoneState(this.habitState(id, day));
  },

  /** On how many of the last `days` days a habit was done; null when all of them were skipped. */
  habitRate(
    this: PlanStore,
    id: string,
    days = 28,
    day: DayKey = todayKey(),
  ): { hit: number; of: number } | null {
    const counted = Array.from({ length: days }, (_, back) =>
      this.habitState(id, addDays(day, -back)),
    ).filter((state) => state !== 'skipped');
    return counted.length ? { hit: counted.filter(isDoneState).length, of: counted.length } : null;
  },
};

/** Marking the days of habits. */
export const habitMarkOperations = {
  /** Marks a day, or removes its mark when the state is "unknown". */
  setHabitState(this: PlanStore, id: string, state: HabitMark | 'unknown', day: DayKey = todayKey()): void {
    markDay(this, id, day, state);
  },

  /** Notes how many times a habit was done on a day. */
  setHabitCount(this: PlanStore, id: string, times: number, day: DayKey = todayKey()): void {
    const habit = recordById(this.data.habits, id);
    if (!habit) return;
    const count = Math.max(0, Math.floor(times));
    const state = habitStateForCount(habitRule(habit), count);
    markDay(this, id, day, state, count);
  },

  /**
   * Changes the mark of a day to the next one: done, missed, none. A habit due several times a day counts up instead.
   */
  toggleHabit(this: PlanStore, id: string, day: DayKey = todayKey()): void {
    const habit = recordById(this.data.habits, id);
    if (!habit) return;
    const rule = habitRule(habit);
    const isLimit = rule.kind === 'limit';
    const most = isLimit ? rule.atMost + 1 : timesPerDay(rule);
    if (!isLimit && most === 1) {
      this.setHabitState(id, nextState[this.habitState(id, day)] ?? 'done', day);
      return;
    }
    const count = habitEntryCount(this.data, habit, day);
    this.setHabitCount(id, count >= most ? 0 : count + 1, day);
  },

  /** Skips a day, or undoes that. */
  skipHabit(this: PlanStore, id: string, day: DayKey = todayKey()): void {
    this.setHabitState(id, this.habitState(id, day) === 'skipped' ? 'unknown' : 'skipped', day);
  },
};
