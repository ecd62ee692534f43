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

/** A task or habit of a day, which has a time or still needs one. */
export interface Placeable {
  /** The id under which it is picked: the id of a task, or "h:" and the id of a habit. */
  readonly pickId: string;
  readonly label: string;
  /** Empty if it has no time. */
  readonly time: string;
  /** Set for tasks. Only they can be dragged. */
  readonly taskId?: string;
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
  };
}

/** The button that picks an item, so that the next press on a time places it there. Another press unpicks it. */
export function placeableChip({ pickId, label, time, taskId }: Placeable): HTMLElement {
  const isPicked = planningSteps.value.pick === pickId;
  const chip = buildElement(
    'button',
    {
      class: isPicked ? 'placeable on' : 'placeable',
      type: 'button',
      value: pickId,
      'aria-pressed': String(isPicked),
      onClick: () => changePlanningSteps({ pick: isPicked ? undefined : pickId }),
    },
    time && makeSpan('placeable-time', clockText(time)),
    makeSpan('one-line', label),
  );
  return taskId ? makeDraggable(chip, taskId) : chip;
}
