import './habit-card.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import { habitEntryState } from '#plan/habits/habit-marks.ts';
import { describeHabitRule, habitDayResult, habitRule, timesPerDay } from '#plan/habits/habit-rules.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import {
  habitMarkName,
  habitPress,
  habitPressWords,
  habitWeekDots,
  takeJustTickedHabit,
} from './mark-habit.ts';

/** A habit as a short row: its letter as a button that marks the day, and its week. */
export function renderHabitUnit(store: PlanStore, habit: Habit, day: DayKey): HTMLDivElement {
  const { data } = store;
  const { id, label, letter } = habit;
  const result = habitDayResult(data, habit, day);
  const isDone = result === 'done';
  const rule = habitRule(habit);
  const isOnceADay = rule.kind !== 'limit' && timesPerDay(rule) === 1;
  const isNextDone = isOnceADay && !['done', 'missed'].includes(habitEntryState(data, id, day));
  const states = { on: isDone, 'is-missed': result === 'missed', 'just-ticked': takeJustTickedHabit(id) };
  const mark = buildElement(
    'button',
    {
      class: ['habit', ...Object.entries(states).flatMap(([name, on]) => (on ? name : []))].join(' '),
      type: 'button',
      title: `${label} — ${describeHabitRule(rule)}${isNextDone ? '. Click to mark it done, again to mark it missed.' : `: ${habitPressWords(data, habit, day)}`}`,
      'aria-pressed': String(isDone),
      'aria-label': habitMarkName(habit, result),
      onClick: habitPress(store, id, day),
    },
    letter,
  );
  const meta = makeButton(
    'habit-meta',
    () => openScreen('openHabitWindow', store, id),
    makeSpan('one-line', label),
    habitWeekDots(data, habit, day, `${label} · `),
  );
  meta.title = `${label} — open it to see the last four weeks, and to fill in a day you forgot.`;
  return makeDraggable(makeDiv(isDone ? 'habit-unit on' : 'habit-unit', mark, meta), id, 'habit');
}
