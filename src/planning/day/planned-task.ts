import './planned-task.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { clockRange } from '#foundation/dates.ts';
import { computed, Signal } from '#foundation/signals.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeButton, makeDiv, makeGroup, makeSpan } from '#foundation/ui/element.ts';
import { foldByEscape } from '#foundation/ui/floating.ts';
import { memo } from '#foundation/ui/parts.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import { addMinutesToClock } from '#plan/calendar/event-form.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskMinutes } from '#plan/tasks/task-length.ts';
import { renderDecisionChips, taskPlaceLabel } from '#planning/decisions/decision-chips.ts';
import { laterDecision } from '#planning/decisions/decision-state.ts';
import { doneTick } from '#planning/decisions/done-tick.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinButton } from '#tasks/row/priority-pin.ts';

const leastShownMinutes = 15;

/** The id of the planned task whose menu with other days is open. */
const moveMenuFor = new Signal<string | undefined>(undefined);

function timeText(task: Task): string {
  const { scheduledStart: start } = task;
  if (!start) return 'No time';
  return clockRange(start, addMinutesToClock(start, Math.max(leastShownMinutes, taskMinutes(task))));
}

function drawPlannedTask(store: PlanStore, task: Task, day: DayKey): HTMLElement {
  const { id, title, scheduledStart, starred } = task;
  const open = () => openScreen('openTaskWindow', store, id);
  const isMoving = computed(() => moveMenuFor.value === id);
  const place = taskPlaceLabel(store, task);
  const flipMoveMenu = () => {
    moveMenuFor.value = isMoving ? undefined : id;
    laterDecision.value = undefined;
  };
  const moveButton = buildElement(
    'button',
    {
      class: 'planned-task-move mini-btn',
      type: 'button',
      'aria-expanded': String(isMoving),
      'aria-label': `Move ${title}`,
      onClick: flipMoveMenu,
    },
    'Move',
  );
  const row = makeDiv(
    'planned-task-row',
    doneTick(store, task),
    makeDiv(
      'planned-task-text',
      makeButton('planned-task-title', open, title),
      makeDiv(
        'planned-task-when',
        makeSpan(scheduledStart ? 'planned-task-time is-on' : 'planned-task-time', timeText(task)),
        place && ` · ${place}`,
      ),
    ),
    moveButton,
    priorityPinButton(store, 'task', id, Boolean(starred)),
  );
  wholeCardOpener(row, open);
  const states = [scheduledStart && 'is-scheduled', starred && 'is-pinned'].filter(Boolean);
  const item = makeGroup(
    ['planned-task', ...states].join(' '),
    title,
    row,
    isMoving &&
      renderDecisionChips(store, task, {
        onToday: true,
        day,
        after() {
          moveMenuFor.value = undefined;
          // For keyboard users, the focus then moves on to the next task.
          moveButton.focus({ preventScroll: true });
        },
      }),
  );
  foldByEscape(item, moveButton);
  return makeDraggable(item, id);
}

/** An open task of the planned day. */
export const renderPlannedTask = memo((_store, task) => task.id, drawPlannedTask);

/** A done task of the planned day. */
export const renderDoneTask = memo(
  (_store, task) => `done ${task.id}`,
  (store: PlanStore, task: Task): HTMLElement => {
    const open = () => openScreen('openTaskWindow', store, task.id);
    return buildElement(
      'li',
      // With this, the focus goes to the next planned task after a press by keyboard, instead of following this one.
      { class: 'done-task is-ticked', dataset: { record: `done:${task.id}` } },
      doneTick(store, task),
      makeButton('done-task-title', open, task.title),
    );
  },
);
