import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { laneRuleOf } from '#plan/boards/column-rules.ts';
import { sharedBoardLanes } from '#plan/sharing/board-task.ts';
import { incomingShares, shareName } from '#shell/shared-rows.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type NewItem, readTitle } from '#tasks/capture/new-item.ts';
import { namesDay } from '#tasks/capture/typed-task.ts';
import type { SharedListOption } from '#tasks/pickers/list-picker.ts';
import { sharedBoardFlags } from './board-flags.ts';
import { type BegunTask, openNewSharedTask } from './new-shared-task.ts';
import { sharedPageHooks } from './page-hooks.ts';

/** The function that begins a new task on a shared list or view. Undefined if the person can't add any there. */
export function sharedTaskAdder(
  store: PlanStore,
  shareId: string,
): ((begun?: BegunTask) => void) | undefined {
  const engine = getShareEngine();
  const share = engine?.share(shareId);
  if (!engine || !share || share.meta?.gone) return undefined;
  const flags = sharedBoardFlags(engine, shareId, sharedPageHooks(store));
  if (!flags.canAdd) return undefined;
  // On a view, the task goes to the first board.
  const columns = share.meta?.view?.rows.flatMap((row) => row.columns) ?? [];
  const box = columns.flatMap(({ blocks }) => blocks).find((block) => block.kind === 'list');
  if (engine.isView(share) && !box) return undefined;
  const lanes = sharedBoardLanes(box ? box.lanes : share.meta?.lanes);
  const lane = lanes.find((each) => laneRuleOf(each) === null);
  return (begun) => openNewSharedTask(engine, shareId, lane?.id ?? null, box?.board, flags, begun);
}

/** What was entered for a new task of the person's own plan, as far as a shared task can have it. */
function begunWith(item: NewItem): BegunTask {
  const { options, task, typed, keptWords, isPinned } = item;
  const { title, titleAt, description: note } = typed;
  const { deadline, impact, time } = task;
  const line = readTitle(item);
  const named = namesDay(line) ? line.scheduledFor : null;
  const day = task.day === undefined ? (named ?? options.day ?? line.scheduledFor) : task.day;
  // Otherwise, the day is understood there as it was here.
  const isChosen = task.day !== undefined || keptWords.length > 0 || day !== line.scheduledFor;
  const start = time ?? (isChosen && line.scheduledStart);
  return {
    title,
    titleAt,
    ...(isChosen && { scheduledFor: day }),
    ...(start && { scheduledStart: start }),
    ...(deadline && { deadline }),
    ...(impact && { impact }),
    ...(isPinned && { starred: true }),
    ...(note.trim() && { note }),
  };
}

/** Says what was chosen for a new task, but stays behind. */
function tellLeft({ task: { files, links, reminder, repeat } }: NewItem): void {
  const left = [
    files.length > 0 && 'files',
    links.length > 0 && 'links',
    reminder && 'reminder',
    repeat && 'repetition',
  ].filter(Boolean);
  if (left.length > 0) showPlainToast(`Only the owner can add these to a shared task: ${left.join(', ')}.`);
}

/** The lists of others for the Create sheet. */
export function sharedListOptions(item: NewItem, finish: () => void): SharedListOption[] {
  return incomingShares(item.store).flatMap((share) => {
    const add = share.board_kind !== 'view' && sharedTaskAdder(item.store, share.id);
    if (!add) return [];
    const label = shareName(share);
    const open = () => {
      const begun = begunWith(item);
      finish();
      add({ ...begun, listName: label });
      tellLeft(item);
    };
    return { id: share.id, label, open };
  });
}
