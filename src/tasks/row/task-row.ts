import './task-row.css';
import { clockText } from '#foundation/dates.ts';
import { shortcutName } from '#foundation/key-names.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { memo } from '#foundation/ui/parts.ts';
import { canPoint } from '#foundation/ui/screen-mode.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { makeSwipeable } from '#foundation/ui/swipe.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import type { Task, TaskKind } from '#plan/document/task-types.ts';
import { taskKind } from '#plan/tasks/task-queries.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { deleteTaskFlow } from '#tasks/delete-task.ts';
import { pinIcon, priorityPinButton } from './priority-pin.ts';
import { type ChipOptions, taskChips } from './task-chips.ts';
import { bindTaskSelection } from './task-selection.ts';
import { makeTickMark } from './tick-marks.ts';
import { setTaskDone, tickPress, tickTask } from './tick-press.ts';

/** How a task is shown as a row. */
export interface TaskRowOptions extends ChipOptions {
  /** Shows the choice between a task to do and one that waits for somebody. */
  showKindPicker?: boolean | undefined;
  /** Whether the row can be selected for bulk actions. It can unless this is false. */
  select?: boolean | undefined;
  /** Whether the row can be dragged. It can unless this is false. */
  drag?: boolean | undefined;
  /** The keys that move the task, which screen readers announce. */
  keys?: string | undefined;
}

/** The names of the kinds of tasks. */
export const taskKindLabels: Readonly<Record<TaskKind, string>> = {
  action: 'Task',
  decision: 'Decision',
  waiting: 'Waiting',
};

const kindHints = {
  action: 'Work you do. Costs hours in the week.',
  waiting: 'Waiting on somebody else. Never goes overdue.',
};

/** The choice whether the person does a task or waits for somebody. */
export function taskKindPicker(store: PlanStore, task: Task): HTMLDivElement {
  const buttons = (['action', 'waiting'] as const).map((kind) => {
    const isOn = taskKind(task) === kind;
    return buildElement(
      'button',
      {
        class: isOn ? 'seg-b on' : 'seg-b',
        type: 'button',
        title: kindHints[kind],
        'aria-pressed': String(isOn),
        onClick: () => {
          store.batch('Changed the kind', () => store.setTaskKind(task.id, kind));
        },
      },
      taskKindLabels[kind],
    );
  });
  return makeDiv('seg-toggle kind-pick', buttons);
}

function tickLabel({ kind }: Task, isDone: boolean): string {
  if (isDone) return 'Mark not done';
  return kind === 'waiting' ? 'Mark answered' : 'Mark done';
}

function dragGrip({ scheduledStart }: Task): HTMLSpanElement {
  return buildElement('span', {
    class: scheduledStart ? 'task-grip fixed' : 'task-grip',
    'aria-hidden': 'true',
    title: scheduledStart
      ? `Set for ${clockText(scheduledStart)}. Drag onto the calendar to change the time. In a list it stays in time order.`
      : 'Drag to reorder, or onto the calendar to give it a time',
  });
}

/**
 * Adds the icons of a row's tools when the pointer or the focus first comes to the row. Hundreds of rows can then be
 * drawn without icons. On touch screens there is no hovering, so the icons are added at once.
 */
function drawTools(
  row: HTMLElement,
  tools: readonly [place: HTMLElement | false, picture: () => Node][],
): void {
  const draw = () => {
    for (const [place, picture] of tools) if (place && !place.firstChild) place.append(picture());
  };
  if (!canPoint()) {
    draw();
    return;
  }
  row.addEventListener('pointerenter', draw, { once: true });
  row.addEventListener('focusin', draw, { once: true });
}

function drawTaskRow(store: PlanStore, task: Task, options: TaskRowOptions = {}): HTMLDivElement {
  const { id, title, status } = task;
  const open = () => openScreen('openTaskWindow', store, id);
  const isStarred = Boolean(task.starred);

  const deleteNow = () => deleteTaskFlow(store, id, (deleted) => deleted && undoToast(store, 'Deleted'));

  const show = (isDone: boolean) => {
    row.classList.toggle('done', isDone);
    setChildren(tick, isDone && makeTickMark());
    tick.title = tickLabel(task, isDone);
    tick.ariaLabel = tick.title;
  };
  const isDone = status === 'done';
  const change = (isDone: boolean) => tickTask(store, id, isDone);
  const tick = makeButton('tick', tickPress({ row: () => row, isDone, show, change }));
  const titleButton = makeButton('title', open, makeSpan('title-t', title));
  titleButton.title = 'Open — set how long it takes, when it happens, where it lives';
  // Without this, screen readers would read the tooltip as a description of every task.
  titleButton.setAttribute('aria-description', '');
  if (options.keys) titleButton.setAttribute('aria-keyshortcuts', options.keys);
  const deleteButton = makeButton('icon-btn danger', deleteNow);
  deleteButton.title = `Delete — ${shortcutName('Z')} brings it back`;
  deleteButton.ariaLabel = `Delete: ${title}`;

  const grip = options.drag !== false && dragGrip(task);
  const pin = priorityPinButton(store, 'task', id, isStarred, isStarred && pinIcon());
  const row = makeDiv(
    isStarred ? 'task is-starred' : 'task',
    grip,
    tick,
    makeDiv(
      'task-body',
      titleButton,
      task.note && makeDiv('task-note', task.note),
      taskChips(store, task, { ...options }),
      options.showKindPicker && taskKindPicker(store, task),
    ),
    makeDiv('task-actions', deleteButton),
    pin,
  );
  show(isDone);
  // The buttons have the same names in all rows, so the row is a group with the task's title.
  row.role = 'group';
  row.ariaLabel = title;
  row.dataset.task = id;
  row.dataset.record = `task:${id}`;

  drawTools(row, [
    [grip, () => document.createTextNode('⠿')],
    [deleteButton, () => buildIcon(iconPaths.release, 13)],
    [pin, pinIcon],
  ]);
  wholeCardOpener(row, open);
  if (options.select !== false) bindTaskSelection(row, id);
  if (options.drag !== false) makeDraggable(row, id);
  if (status === 'open') {
    const markDone = () => {
      playSound('complete', store.data.settings);
      const isMarked = setTaskDone(store, id);
      if (isMarked) undoToast(store, 'Marked done');
    };
    makeSwipeable(row, {
      right: { label: 'Mark done', tone: 'go', run: markDone },
      left: { label: 'Delete', tone: 'stop', run: deleteNow },
    });
  }
  return row;
}

/** A task as a row: its tick, its title, its details and its Priority Pin. */
export const renderTaskRow = memo((_store, task) => task.id, drawTaskRow);
