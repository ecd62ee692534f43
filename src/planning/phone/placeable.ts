import './placeable.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { clockText } from '#foundation/dates.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { changePlanningSteps, planningSteps } from '#planning/planner-state.ts';

/** Something of a day that has a time or waits for one. */
export interface Placeable {
  /** By which it is known while it is picked. */
  readonly pickId: string;
  readonly label: string;
  /** Empty while it has none. */
  readonly time: string;
  /** Only tasks can be dragged. */
  readonly taskId?: string;
  readonly habitId?: string;
}

export function placeableTask({ id, title, scheduledStart }: Task): Placeable {
  return { pickId: id, label: title, time: scheduledStart ?? '', taskId: id };
}

export function placeableHabit(plan: PlanDocument, habit: Habit, day: DayKey): Placeable {
  const { id, label } = habit;
  return {
    pickId: `h:${id}`,
    label: `↻ ${label}`,
    time: habitTimeOnDay(plan, habit, day) ?? '',
    habitId: id,
  };
}

/** Picks an item, to be placed by the next press on a time, or lets go of it. */
export function placeableChip({ pickId, label, time, taskId }: Placeable): HTMLElement {
  const isPicked = planningSteps.value.pick === pickId;
  const chip = buildElement(
    'button',
    {
      class: isPicked ? 'placeable on' : 'placeable',
      type: 'button',
      value: pickId,
      'aria-pressed': String(isPicked),
      onClick: () => {
        changePlanningSteps({ pick: isPicked ? undefined : pickId });
      },
    },
    time && makeSpan('placeable-time', clockText(time)),
    makeSpan('placeable-label', label),
  );
  return taskId ? makeDraggable(chip, taskId) : chip;
}
