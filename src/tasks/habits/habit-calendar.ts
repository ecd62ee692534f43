import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  dayNumber,
  longDateLabel,
  todayKey,
  weekDates,
  weekdayInitials,
  weekStart,
} from '#foundation/dates.ts';
import { buildElement, makeDiv, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { bindGridKeys } from '#foundation/ui/focus.ts';
import type { Habit, HabitMark } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitEntryState, markedLate } from '#plan/habits/habit-marks.ts';
import { habitPeriodProgress } from '#plan/habits/habit-progress.ts';
import { type HabitDayState, habitDayState, habitRule, isBeforeStart } from '#plan/habits/habit-rules.ts';
import type { PlanStore } from '#store/plan-store.ts';

const weeksShown = 4;

/** The symbol and description of each state of a day. */
const dayFaces: Readonly<Record<HabitDayState, readonly [mark: string, words: string]>> = {
  done: ['✓', 'done'],
  auto: ['·', 'covered — the week’s count was already met'],
  skipped: ['–', 'skipped, and not counted against you'],
  missed: ['×', 'missed, and gone. Nothing is owed for it'],
  partial: ['◐', 'part of the way — the day asked for more than this'],
  slipped: ['!', 'slipped'],
  off: ['', 'not asked for'],
  unknown: ['', 'not answered yet'],
};

const nextMark: Partial<Record<HabitMark | 'unknown', HabitMark | 'unknown'>> = {
  done: 'missed',
  missed: 'skipped',
  skipped: 'unknown',
};

const nextLimitMark: typeof nextMark = { slipped: 'skipped', missed: 'skipped', skipped: 'unknown' };

/**
 * Gives a day of a habit its next mark, in the order done, missed, skipped, none. For limits the order is slipped,
 * skipped, none.
 */
export function cycleHabitDay(store: PlanStore, habit: Habit, day: DayKey): void {
  const marked = habitEntryState(store.data, habit.id, day);
  const isLimit = habitRule(habit).kind === 'limit';
  const next = isLimit ? (nextLimitMark[marked] ?? 'slipped') : (nextMark[marked] ?? 'done');
  store.batch('Marked a day', () => store.setHabitState(habit.id, next, day));
}

/** The first day of the calendar that ends in the week of a day. */
export function habitCalendarStart(day: DayKey = todayKey()): DayKey {
  return addDays(weekStart(day), -7 * (weeksShown - 1));
}

function dayTitle(plan: PlanDocument, habit: Habit, day: DayKey): string {
  const date = longDateLabel(day);
  if (day > todayKey()) return `${date} — hasn't happened yet`;
  if (isBeforeStart(habit, day)) {
    return `${date} — before you started tracking this. Mark it anyway if you did it; the habit then counts from that day.`;
  }
  const [, words] = dayFaces[habitDayState(plan, habit, day)];
  const late = markedLate(plan, habit.id, day) ? ', marked afterwards' : '';
  const again = habitEntryState(plan, habit.id, day) === 'unknown' ? '' : ' again';
  return `${date} — ${words}${late}. Click to cycle${again}.`;
}

function dayCell(store: PlanStore, habit: Habit, day: DayKey): HTMLElement {
  const { data } = store;
  const today = todayKey();
  const isFuture = day > today;
  const marked = habitEntryState(data, habit.id, day);
  const state = habitDayState(data, habit, day);
  const [mark] = dayFaces[state];
  const facts = {
    now: day === today,
    future: isFuture,
    unborn: isBeforeStart(habit, day),
    late: markedLate(data, habit.id, day),
  };
  const title = dayTitle(data, habit, day);
  const face = {
    class: ['hab-day', state, ...Object.entries(facts).flatMap(([name, on]) => (on ? name : []))].join(' '),
    title,
  };
  if (isFuture) return buildElement('span', face, dayNumber(day));
  return buildElement('button', {
    ...face,
    type: 'button',
    'aria-label': title,
    tabIndex: day === today ? 0 : -1,
    // The style sheet shows these, because the accessible name already includes them.
    dataset: { number: dayNumber(day), mark: mark || null },
    onClick: () => {
      // A mark that another device has made since this was drawn is not replaced.
      if (habitEntryState(store.data, habit.id, day) === marked) cycleHabitDay(store, habit, day);
    },
  });
}

/** The progress of a habit in a week, or in the month of its first day: "2/3", "3/3 ✓". */
export function habitWeekTally(plan: PlanDocument, habit: Habit, firstDay: DayKey): string {
  const today = todayKey();
  const isThisWeek = weekStart(today) === firstDay;
  const { done, want, limit } = habitPeriodProgress(plan, habit, isThisWeek ? today : firstDay);
  if (habitRule(habit).kind === 'after') return done ? `${done}×` : '';
  if (!want) return '';
  // A limit is kept by staying within it.
  const isKept = limit ? done <= want : done >= want;
  return `${done}/${want}${isKept ? ' ✓' : ''}`;
}

/** The last four weeks of a habit. Pressing a day changes its mark. */
export function habitCalendar(store: PlanStore, habit: Habit): HTMLDivElement {
  const start = habitCalendarStart();
  const weeks = Array.from({ length: weeksShown }, (_, week) => addDays(start, 7 * week));
  const calendar = makeDiv(
    'hab-calendar',
    weekdayInitials().map((letter) => makeSign('hab-letter', letter)),
    makeSpan('hab-letter', 'week'),
    weeks.flatMap((firstDay) => [
      ...weekDates(firstDay).map((day) => dayCell(store, habit, day)),
      makeSpan('hab-tally', habitWeekTally(store.data, habit, firstDay)),
    ]),
  );
  bindGridKeys(calendar, 'button.hab-day');
  return calendar;
}
