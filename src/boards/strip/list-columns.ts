import './list-columns.css';
import { foldColumnButton, headAddButton } from '#boards/board-column.ts';
import {
  boardDrafts,
  listDoneOpen,
  type PhoneColumnsMode,
  phoneColumnsMode,
  setPhoneColumnsMode,
} from '#boards/board-state.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { clearDropMarks } from '#foundation/ui/drag.ts';
import { allowDrop } from '#foundation/ui/drop-targets.ts';
import { makeButton } from '#foundation/ui/element.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { ItemBoxShape } from '#plan/pages/item-box-shapes.ts';
import { splitsBothWays } from '#plan/pages/item-box-shapes.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openQuickAdd } from '#tasks/capture/quick-add.ts';
import { addTypedTask } from '#tasks/capture/typed-task.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';

const phoneModes: readonly { id: PhoneColumnsMode; label: string }[] = [
  { id: 'rows', label: 'Rows' },
  { id: 'columns', label: 'Columns' },
];

/** The buttons by which a phone shows the columns of a list below one another or side by side. */
export function renderPhoneColumnsToggle(): HTMLElement {
  const label = 'Show the columns as';
  const toggle = buildSegments(label, phoneModes, phoneColumnsMode(), setPhoneColumnsMode, 'radiogroup');
  toggle.classList.add('phone-columns');
  return toggle;
}

/** The tasks of a column on the page of a list: the open ones, and the done ones behind a switch. */
export function listColumnTaskRows(
  tasks: readonly Task[],
  key: string,
  draw: (tasks: readonly Task[]) => HTMLElement[],
): HTMLElement[] {
  const isDone = ({ status }: Task) => status === 'done';
  const done = tasks.filter(isDone);
  const rows = drawStretches(
    key,
    tasks.filter((task) => !isDone(task)),
    draw,
  );
  if (!done.length) return rows;

  const isOpen = listDoneOpen.has(key);
  const toggle = makeButton(
    'done-switch',
    () => listDoneOpen.set(key, !isOpen),
    isOpen ? 'Hide done' : `Show ${done.length} done`,
  );
  toggle.ariaExpanded = String(isOpen);
  return [...rows, toggle, ...(isOpen ? drawStretches(`${key}:done`, done, draw) : [])];
}

/** What a column on the page of a list is decorated from. */
export interface ListColumnDecor {
  listId: string;
  shape: ItemBoxShape;
  /** The lane that the column stands for. Undefined for a column of a grouping. */
  lane: Lane | undefined;
  /** Shows the number of open tasks in the column. */
  count: HTMLElement;
  folded: boolean;
  /** Whether new tasks can get into the column. */
  canAdd: boolean;
  /** The day that new tasks get in the column; null for none, undefined if it doesn't stand for a day. */
  day: DayKey | null | undefined;
  /** Puts a new task into the column. */
  after: (taskId: string) => void;
}

/** Lets a column be dragged by its head to the place before or after another one. */
function bindListColumnDrag(
  store: PlanStore,
  column: HTMLElement,
  head: HTMLElement,
  listId: string,
  laneId: string,
  vertical: boolean,
): void {
  head.draggable = true;
  head.title = 'Drag to move';
  const name = head.querySelector('input');
  // While the name is being edited, dragging must select text.
  name?.addEventListener('mousedown', () => {
    head.draggable = name.readOnly;
  });
  name?.addEventListener('blur', () => {
    head.draggable = true;
  });

  head.addEventListener('dragstart', (event) => {
    event.stopPropagation();
    boardDrafts.draggedLaneId = laneId;
    event.dataTransfer?.setData('text/plain', laneId);
    if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move';
    // The column is marked after the browser has taken its drag image of the head.
    requestAnimationFrame(() => column.classList.toggle('is-moving', boardDrafts.draggedLaneId === laneId));
  });
  head.addEventListener('dragend', () => {
    boardDrafts.draggedLaneId = undefined;
    column.classList.remove('is-moving');
    clearDropMarks();
  });

  const dragged = () => (boardDrafts.draggedLaneId === laneId ? undefined : boardDrafts.draggedLaneId);
  const isPastMiddle = (event: DragEvent) => {
    const { left, top, width, height } = column.getBoundingClientRect();
    return vertical ? event.clientY > top + height / 2 : event.clientX > left + width / 2;
  };
  column.addEventListener('dragover', (event) => {
    if (dragged() === undefined) return;
    allowDrop(event);
    event.stopPropagation();
    clearDropMarks();
    const side = isPastMiddle(event) ? ['after', 'below'] : ['before', 'above'];
    column.classList.add(`order-${side[vertical ? 1 : 0]}`);
  });
  column.addEventListener('drop', (event) => {
    const other = dragged();
    if (other === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    boardDrafts.draggedLaneId = undefined;
    clearDropMarks();
    store.placeLane('list', listId, other, laneId, isPastMiddle(event));
  });
}

/**
 * The button that adds tasks to a column on the page of a list. In its sheet, the person can also type a day, a time
 * and more.
 */
function addTaskButton(
  store: PlanStore,
  column: string,
  { listId, day, after }: ListColumnDecor,
): HTMLElement {
  return headAddButton('Task', column, () =>
    openQuickAdd({
      kind: 'task',
      defaults: { listId, board: { kind: 'list', id: listId }, ...(day !== undefined && { day }) },
      onAdd: (title) =>
        store.batch('Added a task', () => {
          after(addTypedTask(store, title, listId));
        }),
    }),
  );
}

const sectionMoves = [
  { arrow: '↑', title: 'Move this section up' },
  { arrow: '↓', title: 'Move this section down' },
];

/**
 * Adds the controls that a column has on the page of a list: folding, dragging by its head, and the button for new
 * tasks.
 */
export function renderListColumnDecor(store: PlanStore, column: HTMLElement, decor: ListColumnDecor): void {
  const { listId, shape, lane, count, folded } = decor;
  const head = column.querySelector<HTMLElement>('.bcol-head');
  if (!head) return;
  const isSection = shape.split === 'down';
  const label = head.querySelector('.bcol-name, .bcol-label');
  label?.after(count);

  if (lane) {
    head.prepend(foldColumnButton(lane.name, folded, () => store.setLaneFolded(lane.id, !folded)));
    bindListColumnDrag(store, column, head, listId, lane.id, isSection);
  }
  if (isSection) {
    head.querySelectorAll<HTMLElement>('.bcol-move').forEach((mover, at) => {
      const { arrow = '', title = '' } = sectionMoves[at] ?? {};
      mover.textContent = arrow;
      mover.title = title;
      mover.ariaLabel = title;
    });
  }
  column.classList.toggle('is-folded', folded);

  const adders = column.querySelector<HTMLElement>('.column-adders');
  if (splitsBothWays(shape)) {
    if (!lane || !adders) return;
    adders.classList.add('is-cell');
    for (const adder of adders.querySelectorAll('.column-add')) adder.textContent = '+';
    return;
  }
  adders?.remove();
  for (const button of head.querySelectorAll('.bcol-add')) button.remove();
  if (!decor.canAdd) return;
  const add = addTaskButton(store, column.ariaLabel ?? '', decor);
  if (label) count.after(add);
  else head.append(add);
}
