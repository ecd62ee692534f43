import '#tasks/row/task-row.css';
import { columnKeys } from '#boards/strip/keys.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { clockText, relativeDay, todayKey } from '#foundation/dates.ts';
import { cutText } from '#foundation/text.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { impactChip } from '#foundation/ui/impact-cube.ts';
import { settledPart } from '#foundation/ui/parts.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import type { SharedTask } from '#plan/sharing/share-state.ts';
import { assigneeChip } from '#sharing/people/assignee-face.ts';
import type { AssigneeOption } from '#sharing/people/assignee-options.ts';
import { priorityPinToggle } from '#tasks/row/priority-pin.ts';
import { makeTickMark } from '#tasks/row/tick-marks.ts';
import { tickPress } from '#tasks/row/tick-press.ts';
import type { SharedBoardFlags } from './board-flags.ts';
import { openSharedTaskWindow } from './shared-task-window.ts';

/** The kind of a dragged task that belongs to a share. */
export const sharedTaskDrag = 'shared-task';

const chip = (className: string, title: string, text: string) =>
  buildElement('span', { class: `chip ${className}`, title }, text);

/** The line with the date, the impact and the assignee of a shared task. */
function sharedTaskFacts({ data }: SharedTask, assignee: AssigneeOption | undefined): HTMLElement {
  const { scheduledStart, scheduledFor, deadline, impact, status } = data;
  const lateOn = (day: string) => (status === 'open' && day < todayKey() ? ' is-late' : '');
  return makeDiv(
    'meta',
    scheduledStart && makeSpan('chip m-time', clockText(scheduledStart)),
    scheduledFor && chip(`m-when${lateOn(scheduledFor)}`, scheduledFor, relativeDay(scheduledFor)),
    deadline && chip(`m-due${lateOn(deadline)}`, `Due ${deadline}`, `due ${relativeDay(deadline)}`),
    impact && impact !== 'low' && impactChip(impact),
    assigneeChip(assignee),
  );
}

function pinButton(
  engine: ShareEngine,
  shareId: string,
  { record_id: id, data }: SharedTask,
  canEdit: boolean,
): HTMLButtonElement {
  const isPinned = Boolean(data.starred);
  const pin = priorityPinToggle(isPinned, () => void engine.editTask(shareId, id, { starred: !isPinned }));
  if (!canEdit) {
    pin.disabled = true;
    pin.title = isPinned ? 'Priority Pin' : 'Only people who can edit can pin';
    pin.ariaLabel = pin.title;
  }
  return pin;
}

function drawSharedTaskRow(
  engine: ShareEngine,
  shareId: string,
  record: SharedTask,
  flags: SharedBoardFlags,
  assignee: AssigneeOption | undefined,
): HTMLElement {
  const { record_id: id, data } = record;
  const { title, note, starred } = data;
  const { canDone, canEdit, canDelete } = flags;
  const open = () => openSharedTaskWindow(engine, shareId, id);

  const show = (isDone: boolean) => {
    row.classList.toggle('done', isDone);
    setChildren(tick, isDone && makeTickMark());
    tick.ariaLabel = isDone ? 'Mark not done' : 'Mark done';
    tick.title = canDone ? tick.ariaLabel : 'You can view this task';
  };
  const isDone = data.status === 'done';
  const change = (isDone: boolean) => {
    void engine.setDone(shareId, id, isDone);
    if (isDone) sayAloud(() => `Marked done: ${title}`);
  };
  const tick = makeButton('tick', tickPress({ row: () => row, isDone, show, change }));
  tick.disabled = !canDone;

  const titleButton = makeButton('title', open, makeSpan('title-t', title));
  titleButton.title = 'Open';
  const deleteNow = async () => {
    // Only the owner can bring it back, so the person must know which task it was.
    if (await engine.deleteTask(shareId, id)) showPlainToast(`Deleted “${cutText(title, 40)}”`);
  };
  const remove = makeButton('icon-btn danger', () => void deleteNow(), buildIcon(iconPaths.release, 13));
  remove.title = 'Delete';
  remove.ariaLabel = `Delete: ${title}`;
  const grip = buildElement('span', { class: 'task-grip', 'aria-hidden': 'true' }, '⠿');

  const row = makeDiv(
    starred ? 'task is-starred' : 'task',
    canDone && grip,
    tick,
    makeDiv('task-body', titleButton, note && makeDiv('task-note', note), sharedTaskFacts(record, assignee)),
    canDelete && makeDiv('task-actions', remove),
    pinButton(engine, shareId, record, canEdit),
  );
  show(isDone);
  // The buttons have the same names in all rows, so the row is a group with the task's title.
  row.role = 'group';
  row.ariaLabel = title;
  Object.assign(row.dataset, { sharedTask: id, record: `shared-task:${id}` });
  if (canDone) titleButton.setAttribute('aria-keyshortcuts', columnKeys);
  wholeCardOpener(row, open);
  return canDone ? makeDraggable(row, id, sharedTaskDrag) : row;
}

/** The row of a shared task on its board. It is redrawn only when the task has changed. */
export function renderSharedTaskRow(
  engine: ShareEngine,
  shareId: string,
  record: SharedTask,
  flags: SharedBoardFlags,
): HTMLElement {
  const { canDone, canEdit, canDelete } = flags;
  const assignee = flags.assignee(record.data.assignee);
  return settledPart(`task ${record.record_id}`, [record.data, assignee, canDone, canEdit, canDelete], () =>
    drawSharedTaskRow(engine, shareId, record, flags, assignee),
  );
}
