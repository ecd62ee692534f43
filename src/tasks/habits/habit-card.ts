import './habit-card.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, type Child, makeButton, makeGroup, makeSpan } from '#foundation/ui/element.ts';
import { impactChip } from '#foundation/ui/impact-cube.ts';
import { memo } from '#foundation/ui/parts.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import { habitDayResult, habitEntryCount, habitRule, timesPerDay } from '#plan/habits/habit-rules.ts';
import { habitStatusText } from '#plan/habits/habit-status.ts';
import { impactEnabled, impactOf } from '#plan/tasks/impact.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import {
  habitMarkName,
  habitPress,
  habitPressWords,
  habitWeekDots,
  habitWeekWords,
  takeJustTickedHabit,
} from './mark-habit.ts';

/** The state of a habit on the day that its card shows. */
interface HabitDay {
  result: ReturnType<typeof habitDayResult>;
  isLimit: boolean;
  /** How often the habit was done, or what it limits has happened. */
  count: number;
  times: number;
}

function tickFace({ result, isLimit, count, times }: HabitDay): Child {
  if (isLimit || times > 1) return count > 0 && count;
  if (result === 'missed') return '×';
  return result === 'done' && '✓';
}

function drawHabitCard(store: PlanStore, habit: Habit, day: DayKey): HTMLDivElement {
  const { data } = store;
  const { id, label } = habit;
  const rule = habitRule(habit);
  const facts: HabitDay = {
    result: habitDayResult(data, habit, day),
    isLimit: rule.kind === 'limit',
    count: habitEntryCount(data, habit, day),
    times: timesPerDay(rule),
  };
  const { result, isLimit, count, times } = facts;
  const isDone = result === 'done';
  const isMissed = result === 'missed';
  const open = () => openScreen('openHabitWindow', store, id);

  const states = {
    on: isDone,
    'is-missed': isMissed,
    'is-limit': isLimit,
    'is-slipped': isLimit && count > 0,
    'is-several': times > 1,
    'just-ticked': takeJustTickedHabit(id),
  };
  const tick = buildElement(
    'button',
    {
      class: ['habit-card-tick', ...Object.entries(states).flatMap(([name, on]) => (on ? name : []))].join(
        ' ',
      ),
      type: 'button',
      role: 'switch',
      'aria-checked': String(isDone),
      'aria-label': habitMarkName(habit, result),
      title: `${label} — ${habitPressWords(data, habit, day)}`,
      // The share of the ring that is closed. It is complete after the last time of the day.
      style: times > 1 && { '--part': Math.min(1, count / times) },
      onClick: habitPress(store, id, day),
    },
    tickFace(facts),
  );
  // The card element is reused. Without this, the animation would run again whenever the card is moved.
  tick.addEventListener('animationend', () => {
    if (tick.getAnimations({ subtree: true }).length === 0) tick.classList.remove('just-ticked');
  });

  const impact = impactOf(habit);
  const body = makeButton(
    'habit-card-body',
    open,
    makeSpan('habit-card-label', label),
    makeSpan(
      'habit-card-meta wrap-row',
      makeSpan('habit-card-status', habitStatusText(data, habit, day)),
      times > 1 && makeSpan('habit-card-count', `${count} of ${times} today`),
      habitWeekDots(data, habit, day),
      impactEnabled(data) && impact !== 'low' && impactChip(impact),
    ),
  );
  body.title = `${label} — open it to change the rule, or fill in a day you forgot.`;
  body.ariaDescription = habitWeekWords(data, habit, day);

  const card = makeGroup(
    ['habit-card', isDone && 'is-on', isMissed && 'is-missed'].filter(Boolean).join(' '),
    label,
    tick,
    body,
  );
  card.dataset.habit = id;
  card.dataset.record = `habit:${id}`;
  wholeCardOpener(card, open);
  return makeDraggable(card, id, 'habit');
}

/** A card for one day of a habit. One press marks the day. */
export const renderHabitCard = memo((_store, habit) => habit.id, drawHabitCard);
