import { startWhenMoved } from '#plan/tasks/task-series.ts';
import { tellLostGoals } from '#shell/move-to-list.ts';
import './bulk-bar.css';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { type MoveDirection, sortableMove } from '#foundation/ui/drop-targets.ts';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { giveFocusBack, noteOpener } from '#foundation/ui/focus.ts';
import type { ControlIdentity } from '#foundation/ui/focus-after-redraw.ts';
import { effect } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { isTouchScreen, phoneWidthQuery } from '#foundation/ui/screen-mode.ts';
import { changeWithUndo, undoToast } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  type BulkAction,
  type BulkActionId,
  bulkActionDead,
  bulkActionNote,
  bulkActions,
  summarizeSelection,
} from '#plan/tasks/bulk-actions.ts';
import { soonDay } from '#plan/tasks/task-queries.ts';
import { registerLayer } from '#shell/layers.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { onEscape, onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { deleteTaskFlow } from './delete-task.ts';
import { openListPicker } from './pickers/list-picker.ts';
import {
  clearTaskSelection,
  isTaskPicked,
  pickedTaskCount,
  selectedTaskIds,
  setSelectionAnchor,
  taskRowSelector,
  unpickHidden,
} from './row/task-selection.ts';

function forgetSelection(): void {
  clearTaskSelection();
  setSelectionAnchor(null);
}

const changeTask: Readonly<Record<BulkActionId, (store: PlanStore, task: Task) => void>> = {
  today(store, task) {
    const { id } = task;
    store.scheduleTask(id, todayKey(), startWhenMoved(task, todayKey()));
    store.updateTask(id, { shortlisted: true });
  },
  soon(store, task) {
    const { id } = task;
    store.scheduleTask(id, soonDay(), startWhenMoved(task, soonDay()));
    store.updateTask(id, { shortlisted: false });
  },
  unschedule: (store, { id }) => store.scheduleTask(id, null),
  shortlist(store, { id, shortlisted }) {
    if (!shortlisted) store.toggleShortlist(id);
  },
  done(store, { id, status }) {
    if (status === 'open') store.toggleTaskDone(id);
  },
  release: (store, { id }) => store.deleteTask(id),
};

/** Applies an action to several tasks, as one step to undo. */
export function applyBulkAction(store: PlanStore, ids: readonly string[], action: BulkActionId): void {
  const step = bulkActions.find(({ id }) => id === action)?.step(ids.length);
  store.batch(step ?? '', () => {
    for (const id of ids) {
      const task = recordById(store.data.tasks, id);
      if (task) changeTask[action](store, task);
    }
  });
  if (action === 'release') forgetSelection();
}

/**
 * Applies an action of the bar, and offers to undo it. Deleting a single repeating task asks whether its series goes,
 * too.
 */
function runAction(store: PlanStore, ids: readonly string[], { id: action, step }: BulkAction): void {
  const says = step(ids.length);
  const [id = '', ...others] = ids;
  if (action === 'release' && others.length === 0 && recordById(store.data.tasks, id)?.repeat) {
    deleteTaskFlow(store, id, (isDeleted) => {
      if (!isDeleted) return;
      forgetSelection();
      undoToast(store, says);
    });
    return;
  }
  // The same action again may change nothing. The toast of its first press then stays.
  changeWithUndo(store, says, () => applyBulkAction(store, ids, action));
}

const orderMoves = [
  ['top', 'Move to top'],
  ['up', 'Move up'],
  ['down', 'Move down'],
] as const;

const moveOf = (row: HTMLElement, way: MoveDirection) =>
  sortableMove(row, { kind: 'task', id: row.dataset.task ?? '' }, way);

/**
 * The row of the selected task, in a list within which it can move. Only for a single task, and on devices where rows
 * can't be dragged.
 */
function movableRow([id, ...others]: readonly string[]): HTMLElement | undefined {
  if (!id || others.length || !matchMedia(`${phoneWidthQuery}, (hover: none)`).matches) return undefined;
  const rows = document.querySelectorAll<HTMLElement>(`main [data-task="${CSS.escape(id)}"]`);
  return [...rows].find((row) => moveOf(row, 'up') || moveOf(row, 'down'));
}

/** Moves the selected task within its list. */
function moveSelected(ids: readonly string[], way: MoveDirection): void {
  const row = movableRow(ids);
  if (row) moveOf(row, way)?.();
  drawNow();
  // It may have gone below the bar, where nobody would see how far it is.
  movableRow(ids)?.scrollIntoView({ block: 'nearest' });
}

/**
 * The directions in which the selected task can be moved now, separated by spaces. They are read from the page after it
 * has been drawn.
 */
const openWays = new Signal('');

function bulkOrderButtons(ids: readonly string[]): Child {
  const ways = openWays.value.split(' ');
  if (!openWays.value) return null;
  return makeDiv(
    'bulk-acts',
    orderMoves.map(([way, label]) =>
      buildElement(
        'button',
        {
          class: 'bulk-act',
          type: 'button',
          disabled: !ways.includes(way),
          onClick: () => moveSelected(ids, way),
        },
        label,
      ),
    ),
  );
}

function actionButtons(store: PlanStore, ids: readonly string[]): HTMLElement[] {
  return bulkActions.map((action) => {
    const { id, label, hint, tone } = action;
    const isDead = bulkActionDead(store.data, ids, id);
    // On touch screens there is no Ctrl+Z, which the note of “Delete” speaks of.
    const note = isTouchScreen() && id === 'release' ? undefined : bulkActionNote(store.data, ids, id);
    return buildElement(
      'button',
      {
        class: tone ? `bulk-act ${tone}` : 'bulk-act',
        type: 'button',
        disabled: isDead,
        title: isDead ? `Nothing to do — ${note ?? 'they are already like that'}` : hint,
        onClick: () => runAction(store, ids, action),
      },
      makeSpan('bulk-act-label', label),
      note && makeSpan('bulk-act-note', note),
    );
  });
}

function barContent(store: PlanStore, ids: readonly string[]): Child {
  const { count, kinds } = summarizeSelection(store.data, ids);
  const clear = makeButton('mini-btn', forgetSelection, 'Clear');
  clear.title = 'Esc';
  const moveTo = (listId: string) => {
    const says = `Moved ${ids.length} into a list`;
    const move = () =>
      store.batch(says, () => {
        for (const id of ids) store.moveTaskToList(id, listId);
        store.keepMovedApart(ids);
      });
    // The tasks may already be on this list.
    tellLostGoals(store, ids, says, () => changeWithUndo(store, says, move));
  };
  const list = makeButton('mini-btn', () => openListPicker(list, store, null, moveTo), 'Move to a list ▾');
  list.ariaHasPopup = 'dialog';
  return [
    makeDiv(
      'bulk-head',
      buildElement('b', null, `${count} selected`),
      kinds.length > 1 && makeSpan('bulk-kinds', kinds.join(' · ')),
      clear,
      makeDiv('bulk-list', makeSpan('', 'List'), list),
    ),
    // These are only there for a single task. All buttons below keep their places when another one is selected.
    bulkOrderButtons(ids),
    makeDiv('bulk-acts', actionButtons(store, ids)),
  ];
}

// Toasts appear above the bar. Its height varies, because it may have a second row.
const barHeight = new ResizeObserver(([entry]) => {
  const height = entry?.borderBoxSize[0]?.blockSize ?? 0;
  document.documentElement.style.setProperty('--bulk-bar', `${Math.round(height)}px`);
});

// The control on the page that had the focus before the bar.
let focusedBefore: ControlIdentity | undefined;
let listening = new AbortController();

/**
 * Tab leads from a selected task to the bar, and Shift+Tab back. Otherwise the person would first have to go through
 * all tasks that follow.
 */
function leadToBar(bar: HTMLElement): void {
  listening.abort();
  listening = new AbortController();
  const whileShown = { signal: listening.signal };
  const noteOrigin = ({ relatedTarget }: FocusEvent) => {
    if (relatedTarget instanceof Element && !bar.contains(relatedTarget))
      focusedBefore = noteOpener(relatedTarget);
  };
  bar.addEventListener('focusin', noteOrigin, whileShown);
  const onTab = (event: KeyboardEvent) => {
    const { key, shiftKey, target, defaultPrevented } = event;
    if (key !== 'Tab' || defaultPrevented || !(target instanceof HTMLElement)) return;
    const first = bar.querySelector<HTMLElement>('button:not(:disabled)');
    const { task = '' } = target.closest<HTMLElement>(taskRowSelector)?.dataset ?? {};
    if (!shiftKey && isTaskPicked(task)) first?.focus();
    else if (shiftKey && target === first) {
      target.blur();
      giveFocusBack(focusedBefore);
    } else return;
    event.preventDefault();
  };
  document.addEventListener('keydown', onTab, whileShown);
}

function takeBarAway(): void {
  const bar = document.querySelector('.bulk-bar');
  if (!bar) return;
  document.documentElement.classList.remove('is-selecting');
  barHeight.disconnect();
  listening.abort();
  const hadFocus = bar.contains(document.activeElement);
  bar.remove();
  // After the page has been redrawn, because the selected tasks may have been deleted.
  if (hadFocus) queueMicrotask(() => giveFocusBack(focusedBefore));
}

/** Shows a bar with the actions for the selected tasks, or removes it if none are selected. */
function showBulkBar({ store }: Pick<ShellCore, 'store'>): void {
  unpickHidden();
  const ids = selectedTaskIds(store);
  if (!ids.length) {
    takeBarAway();
    return;
  }
  const row = movableRow(ids);
  openWays.value = orderMoves.flatMap(([way]) => (row && moveOf(row, way) ? way : [])).join(' ');
  if (document.querySelector('.bulk-bar')) return;
  document.documentElement.classList.add('is-selecting');
  const bar = buildElement('section', { class: 'bulk-bar', 'aria-label': 'Selected tasks' });
  document.body.append(bar);
  barHeight.observe(bar);
  leadToBar(bar);
  effect(bar, () => setChildren(bar, barContent(store, selectedTaskIds(store))));
}

registerLayer(showBulkBar);
// A full-page gate, such as the sign-in, doesn't draw the layers that would remove the bar.
onLeavePage(takeBarAway);
onEscape(() => {
  if (pickedTaskCount() === 0) return false;
  forgetSelection();
  return true;
});
