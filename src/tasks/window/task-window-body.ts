import { latest, recordById } from '#foundation/records.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { showLightToast, undoToast } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import { impactEnabled, impactOf } from '#plan/tasks/impact.ts';
import { moveToListWithUndo } from '#shell/move-to-list.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeTask } from '#tasks/change-task.ts';
import { findTimeFor } from '#tasks/pickers/find-time.ts';
import { taskZoneSelect } from '#tasks/pickers/task-zone-select.ts';
import { buildWherePickers } from '#tasks/pickers/where-pickers.ts';
import { doneBadge } from '#tasks/row/done-badge.ts';
import { priorityPinButton } from '#tasks/row/priority-pin.ts';
import { taskMoreMenu } from '#tasks/row/task-menu.ts';
import { deadlineField, durationSelect, impactSegments } from '#tasks/task-controls.ts';
import { taskParts } from '#tasks/task-parts.ts';
import { renderThreadTabs } from './item-tabs.ts';
import { mentionNames, threadAccess } from './item-thread.ts';
import { descriptionField, flushName, restoreForText, windowRow, withTyped } from './item-window.ts';
import { taskWindowFooter } from './task-footer.ts';
import { taskLinksPanel } from './task-links.ts';
import { taskPillarDot, taskPlaceText } from './task-place.ts';
import { taskSteps } from './task-steps.ts';
import { taskRingLine, taskTimeRows } from './task-time-rows.ts';

/** The layout of a task's fields, and the functions that its buttons call. */
export interface TaskWindowOptions {
  /** "wide" for a window, "narrow" for a single column in a pane. */
  layout: 'wide' | 'narrow';
  close: () => void;
  /** Called by Save. By default it closes the window. */
  save?: (() => void) | undefined;
  /** Whether the task was created for this window. It is then only kept if the person presses Save. */
  isNew?: boolean | undefined;
  /** Called when the task was deleted or marked done, so that the pane no longer shows it. */
  gone?: (() => void) | undefined;
  openFull?: (() => void) | undefined;
  /** Closes the window because another screen opens. */
  leave?: (() => void) | undefined;
}

interface TaskView {
  store: PlanStore;
  task: Task;
  options: TaskWindowOptions;
}

const scheduleToastMs = 5_200;

/** Shows the result of a search for free time as a toast. */
export function showScheduleToast(text: string): void {
  showLightToast(text, scheduleToastMs, 'sched-toast');
}

/** Saves a typed title, unless it is unchanged. */
function renameTask(store: PlanStore, taskId: string, title: string): void {
  const task = recordById(store.data.tasks, taskId);
  if (!task || !title || title === task.title) return;
  changeTask(store, taskId, 'Renamed the task', { title });
}

/** Saves the description if it was edited. */
function storeDescription(store: PlanStore, taskId: string, field: HTMLTextAreaElement): void {
  if (!recordById(store.data.tasks, taskId)) restoreForText(store, taskId, field);
  const task = recordById(store.data.tasks, taskId);
  const note = task && withTyped(task.note, field);
  if (note === undefined) return;
  store.goOn(field, 'Changed the description', () => store.updateTask(taskId, { note }));
}

/** Saves a title and a description that are still being typed, without a redraw. */
export function flushTaskTyping(store: PlanStore, taskId: string, root: ParentNode): void {
  const note = root.querySelector<HTMLTextAreaElement>('.tw-note');
  flushName(root, (typed) => renameTask(store, taskId, typed));
  if (note) storeDescription(store, taskId, note);
}

function windowHead({ store, task, options }: TaskView): HTMLElement {
  const { id, status, title: before } = task;
  const { layout, openFull, close, leave } = options;
  const title = renameableLabel(
    before,
    status === 'done' ? 'tpop-title tw-title is-done' : 'tpop-title tw-title',
    (text) => renameTask(store, id, text),
  );
  const pin = priorityPinButton(store, 'task', id, Boolean(task.starred));
  pin.classList.add('tw-pin');
  const closeButton = makeButton('icon-btn tw-x', close, '×');
  closeButton.title = closeButton.ariaLabel = 'Close';
  return makeDiv(
    'tw-head',
    buildElement('h2', { class: 'tw-name-line' }, taskPillarDot(store.data, task), title),
    makeDiv('tw-where', taskPlaceText(store.data, task), doneBadge(task)),
    makeDiv(
      'tw-head-acts',
      pin,
      taskMoreMenu(store, task, { openFull, after: layout === 'wide' ? leave : undefined }),
      closeButton,
    ),
  );
}

function description({ store, task }: TaskView): HTMLElement {
  const keep = storingShown(storeDescription);
  const stored = () => {
    const now = recordById(store.data.tasks, task.id);
    return now && (now.note ?? '');
  };
  const field = descriptionField(stored, () => keep(store, task.id, field));
  return field;
}

function listRow({ store, task }: TaskView): HTMLElement {
  const { where } = buildWherePickers(store, {
    listId: task.listId,
    onChange: (listId) => moveToListWithUndo(store, task.id, listId),
  });
  return windowRow('List', where);
}

function planRows(view: TaskView): HTMLElement[] {
  const { store, task } = view;
  const findTime = () =>
    showScheduleToast(findTimeFor(store, { kind: 'task', task: latest(store.data.tasks, task) }));
  const rows: [name: string, control: Child][] = [
    ...taskTimeRows(store, task, findTime),
    ['Deadline', deadlineField(store, task)],
  ];
  if (impactEnabled(store.data)) {
    const pick = impactSegments(impactOf(task), (impact) =>
      changeTask(store, task.id, 'Changed the impact', { impact }),
    );
    rows.unshift(['Impact', pick]);
  }
  if (taskParts.assigneeField) rows.push(['Assigned to', taskParts.assigneeField(store, task)]);
  const ring = taskRingLine(store, task);
  return [listRow(view), ...rows.map(([name, control]) => windowRow(name, control)), ...(ring ? [ring] : [])];
}

function detailRows({ store, task, options }: TaskView): HTMLElement[] {
  const { leave = () => {} } = options;
  return [
    buildElement('h3', { class: 'tw-head3' }, 'Details'),
    windowRow('Duration', durationSelect(store, task)),
    windowRow('Dedicated zone', taskZoneSelect(store, task)),
    windowRow('Linked to', taskLinksPanel(store, task, leave), true),
  ];
}

function footer({ store, task, options }: TaskView): HTMLElement {
  const { layout, leave, gone, isNew, close, save = close } = options;
  const left = () => {
    if (layout === 'narrow') gone?.();
    else leave?.();
  };
  const foot = taskWindowFooter(store, task, {
    flush: () => flushTaskTyping(store, task.id, foot.closest('.tw, .tw-narrow') ?? foot),
    isNew,
    close: save,
    deleted: () => {
      left();
      undoToast(store, 'Deleted');
    },
    toggled: (isDone) => {
      if (isDone || layout === 'narrow') left();
      undoToast(store, isDone ? 'Marked done' : 'Marked not done');
    },
    broughtBack: () => undoToast(store, 'Brought back'),
  });
  return foot;
}

/** All fields of a task, for a window or a pane. */
export function taskWindowBody(store: PlanStore, task: Task, options: TaskWindowOptions): HTMLElement[] {
  const { layout, isNew } = options;
  const view: TaskView = { store, task, options };
  const head = windowHead(view);
  const about = description(view);
  const steps = taskSteps(store, task);
  const attachments = taskParts.attachments?.(store, { kind: 'task', id: task.id });
  const [plan, details] = [planRows(view), detailRows(view)];
  const oneColumn: Child = [plan, about, steps, details, attachments];

  if (layout === 'narrow') return [makeDiv('tw-narrow', head, makeDiv('tw-fields', oneColumn), footer(view))];

  const isPhone = isPhoneWidth();
  const fields = makeDiv('tw-fields', isPhone ? oneColumn : [plan, details]);
  const names = mentionNames(store, 'task', task.id);
  const side = isNew
    ? makeDiv('tw-side-in', fields)
    : renderThreadTabs([fields], () => threadAccess(store, 'task', task.id, names), {
        names,
      });
  return [
    makeDiv('tw-main', head, !isPhone && makeDiv('tw-main-in', about, steps, attachments)),
    makeDiv('tw-side', side, footer(view)),
  ];
}
