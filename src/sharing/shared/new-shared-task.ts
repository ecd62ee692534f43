import type { NewSharedTask } from '#cloud/sharing/record-operations.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { todayKey } from '#foundation/dates.ts';
import { DraftOfTabs } from '#foundation/draft-of-tabs.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { actionToast, showLightToast } from '#foundation/ui/toasts.ts';
import { columnDropPatch } from '#plan/boards/column-rules.ts';
import type { SharedBoardFlags } from './board-flags.ts';
import { sharedTaskDetails } from './shared-task-fields.ts';
import { openSharedTaskSheet } from './shared-task-window.ts';

const addedMs = 1_800;

/** What was typed in the sheet for a new task. */
type BegunTask = NewSharedTask & { title?: string };

/** The task that was being typed when the page was closed, with the id of its share. */
const draft = new DraftOfTabs<BegunTask & { shareId: string; isOpen: boolean }>('orvane.shared.draft');

function draftOf(shareId: string): BegunTask | undefined {
  const stored = draft.read();
  if (draft.isWrittenElsewhere || stored?.shareId !== shareId) return undefined;
  const { shareId: _, isOpen: __, ...begun } = stored;
  return begun;
}

/** What a new task gets so that it fits a column with a rule. */
function askedBy(engine: ShareEngine, shareId: string, laneId: string | null, board?: string): BegunTask {
  const rule = recordById(engine.lanesFor(shareId, board), laneId)?.rule;
  const { scheduledFor, starred } = (rule && columnDropPatch(rule, { scheduledFor: null })) || {};
  return { ...(scheduledFor && { scheduledFor }), ...(starred && { starred }) };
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

/**
 * Opens the sheet that adds a task to a column. On a shared view, `board` is the board with the column. `begun`
 * restores the content of a sheet that was closed by mistake, or together with the page.
 */
export function openNewSharedTask(
  engine: ShareEngine,
  shareId: string,
  laneId: string | null,
  board: string | undefined,
  flags: SharedBoardFlags,
  begun: BegunTask = { ...askedBy(engine, shareId, laneId, board), ...draftOf(shareId) },
): void {
  const { title: begunTitle = '', ...typed } = begun;
  let isSaved = false;
  const name = textInput('Task name', begunTitle);
  name.ariaLabel = 'Name';
  const problem = buildElement('p', { class: 'shared-task-problem', role: 'alert' });
  const save = () => {
    const title = name.value.trim();
    if (!title) {
      problem.textContent = 'Give it a name.';
      name.focus();
      return;
    }
    isSaved = true;
    close();
    // If the task can't be added, an error message replaces this one.
    if (engine.can(shareId, 'create')) showLightToast('Task added', addedMs);
    void engine.addTask(shareId, title, laneId, board, detailsToSend(typed));
  };
  const hasContent = () => Boolean(name.value.trim() || typed.note?.trim());
  const keep = (isOpen = true) => draft.write({ ...typed, title: name.value, shareId, isOpen });
  const leave = () => hasContent() && keep(false);
  name.addEventListener('input', () => {
    problem.textContent = '';
    keep();
  });
  name.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    save();
  });
  const details = sharedTaskDetails(engine, shareId, {
    data: typed,
    showsAssignee: flags.canEdit,
    set(changes) {
      Object.assign(typed, changes);
      keep();
    },
  });
  const closed = () => {
    removeEventListener('pagehide', leave);
    if (!draft.isWrittenElsewhere) draft.clear();
    const title = name.value.trim();
    if (isSaved || !hasContent()) return;
    const reopen = () => openNewSharedTask(engine, shareId, laneId, board, flags, { ...typed, title });
    actionToast('Discarded', 'Undo', reopen);
  };
  const foot = makeDiv('key-sheet-foot', makeButton('mini-btn is-main', save, 'Save'));
  const close = openSharedTaskSheet({
    label: 'New task',
    head: [name],
    body: [details, problem, foot],
    focus: name,
    onClose: closed,
  });
  addEventListener('pagehide', leave);
  if (hasContent()) keep();
}
