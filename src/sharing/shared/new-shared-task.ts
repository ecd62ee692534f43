import { holdsSoFar } from '#cloud/sharing/next-try.ts';
import type { NewSharedTask } from '#cloud/sharing/record-operations.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { clockText, shortDayOrYear, todayKey } from '#foundation/dates.ts';
import { DraftOfTabs } from '#foundation/draft-of-tabs.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { isTouchScreen } from '#foundation/ui/screen-mode.ts';
import { configNote } from '#foundation/ui/setting-rows.ts';
import { actionToast, showLightToast, showPlainToast } from '#foundation/ui/toasts.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import type { SharedBoardFlags } from './board-flags.ts';
import { readSharedLine } from './shared-line.ts';
import { sharedTaskDetails } from './shared-task-fields.ts';
import { openSharedTaskSheet } from './shared-task-window.ts';

const addedMs = 1_800;

/** What was typed in the sheet for a new task. */
export interface BegunTask extends NewSharedTask {
  title?: string;
  /** When the title was typed, in milliseconds. */
  titleAt?: number;
  /** The name of the list, if the person is on another page. */
  listName?: string;
}

/** The task that was being typed when the page was closed, with the id of its share. */
const draft = new DraftOfTabs<BegunTask & { shareId: string; isOpen: boolean }>('orvane.shared.draft');

function draftOf(shareId: string): BegunTask | undefined {
  const stored = draft.read();
  if (draft.isWrittenElsewhere || stored?.shareId !== shareId) return undefined;
  const { shareId: _, isOpen: __, ...begun } = stored;
  return begun;
}

/** The details of a new task, without those that have their default value. */
function detailsToSend(typed: NewSharedTask): NewSharedTask {
  const { scheduledFor, scheduledStart, deadline, impact, starred, assignee, note } = typed;
  return {
    ...((scheduledFor || scheduledStart) && { scheduledFor: scheduledFor ?? todayKey() }),
    ...(scheduledStart && { scheduledStart }),
    ...(deadline && { deadline }),
    ...(impact && impact !== 'low' && { impact }),
    ...(starred && { starred }),
    ...(assignee && { assignee }),
    ...(note?.trim() && { note }),
  };
}

/** Says that a task was added, and when it is planned if its name said so. */
function tellAdded(
  { scheduledFor: day, scheduledStart: start }: NewSharedTask,
  limits: string,
  listName?: string,
): void {
  const says = listName ? `Task added to ${listName}` : 'Task added';
  const when = day && shortDayOrYear(day) + (start ? ` at ${clockText(start)}` : '');
  if (limits) showPlainToast(`${says}: ${[when, limits].filter(Boolean).join('. ')}`);
  else showLightToast(says, addedMs);
}

/**
 * Opens the sheet that adds a task to a column. On a shared view, `board` is the board with the column. `begun`
 * is what was already entered, in a sheet that was closed by mistake or in another one.
 */
export function openNewSharedTask(
  engine: ShareEngine,
  shareId: string,
  laneId: string | null,
  board: string | undefined,
  flags: SharedBoardFlags,
  begun?: BegunTask,
): void {
  const { title: begunTitle = '', titleAt = Date.now(), ...typed } = begun ?? draftOf(shareId) ?? {};
  let typedAt = titleAt;
  let isSaved = false;
  const name = textInput('Task name', begunTitle);
  // If the person has chosen a day, a date in the name must mean something else.
  const readName = () => readSharedLine(engine.store, name.value, typedAt, typed.scheduledFor !== undefined);
  const shown = new Signal(readName().said);
  const readAgain = () => {
    const { said } = readName();
    if (!sameJson(said, shown.value)) shown.value = said;
  };
  name.ariaLabel = 'Name';
  // A phone's keyboard closes with the sheet, so nobody could go on typing there.
  const staysForNext = isTouchScreen() && !typed.listName;
  name.enterKeyHint = staysForNext ? 'next' : 'done';
  const problem = buildElement('p', { class: 'shared-task-problem', role: 'alert' });
  const save = (thenNext = false) => {
    const { title, said } = readName();
    if (!title) {
      problem.textContent = 'Give it a name.';
      name.focus();
      return;
    }
    isSaved = true;
    close();
    const { listName } = typed;
    if (thenNext && engine.can(shareId, 'create')) {
      openNewSharedTask(engine, shareId, laneId, board, flags, { ...(listName && { listName }) });
    }
    const details = detailsToSend({ ...said.details, ...typed });
    const added = engine.addTask(shareId, title, laneId, board, details);
    void holdsSoFar(added).then((isAdded) => isAdded && tellAdded(details, said.limits, typed.listName));
  };
  const hasContent = () => Boolean(name.value.trim() || typed.note?.trim());
  const keep = (isOpen = true) =>
    draft.write({ ...typed, title: name.value, titleAt: typedAt, shareId, isOpen });
  const leave = () => hasContent() && keep(false);
  name.addEventListener('input', () => {
    problem.textContent = '';
    typedAt = Date.now();
    readAgain();
    keep();
  });
  name.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    save(staysForNext);
  });
  const remark = () =>
    [typed.listName && `It goes to ${typed.listName}.`, shown.value.limits].filter(Boolean).join(' ');
  const details = followedDiv('', () => [
    ...(remark() ? [configNote(remark())] : []),
    sharedTaskDetails(engine, shareId, {
      data: { ...shown.value.details, ...typed },
      showsAssignee: flags.canEdit,
      set(changes) {
        const { scheduledStart } = shown.value.details;
        // The time in the name then no longer counts, but it was shown.
        const keepsTime = changes.scheduledFor && scheduledStart && typed.scheduledStart === undefined;
        Object.assign(typed, keepsTime && { scheduledStart }, changes);
        readAgain();
        keep();
      },
    }),
  ]);
  const closed = () => {
    removeEventListener('pagehide', leave);
    if (!draft.isWrittenElsewhere) draft.clear();
    const title = name.value.trim();
    if (isSaved || !hasContent()) return;
    const reopen = () =>
      openNewSharedTask(engine, shareId, laneId, board, flags, { ...typed, title, titleAt: typedAt });
    actionToast('Discarded', 'Undo', reopen);
  };
  const foot = makeDiv(
    'key-sheet-foot',
    makeButton('mini-btn is-main', () => save(), 'Save'),
  );
  const close = openSharedTaskSheet({
    label: 'New task',
    head: [name],
    body: [details, problem, foot],
    focus: name,
    onClose: closed,
  });
  // What is left from last time gives way to the first letter.
  if (!begun) name.select();
  addEventListener('pagehide', leave);
  if (hasContent()) keep();
}
