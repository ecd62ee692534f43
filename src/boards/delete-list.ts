import { recordById } from '#foundation/records.ts';
import { plural } from '#foundation/text.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import { habitsUnder } from '#plan/habits/habit-owners.ts';
import { tasksOnBoard } from '#plan/lists/board-tasks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { boardPieces } from './board-pieces.ts';
import { type DeleteSheetSpec, openDeleteSheet } from './delete-sheet.ts';

function noteOn(list: PlanList, tasks: number, habits: number): string {
  const counted = plural(habits, 'habit');
  const people = boardPieces.sharedWith?.({ kind: 'list', id: list.id }) ?? 0;
  return [
    habits > 0 &&
      (tasks
        ? `Its ${counted} move with them, or stay on no list if you delete the tasks.`
        : `Its ${counted} move there, or stay on no list.`),
    people > 0 &&
      `It’s shared with ${plural(people, 'person', 'people')}. They’ll see it was deleted; restoring it from the Trash brings it back for them.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/**
 * Deletes a list after asking what should happen to its tasks. `report` is called with the reason if that is not
 * possible, and without one when the list has been deleted.
 */
export function confirmDeleteList(
  store: PlanStore,
  listId: string,
  report: (refusal: string | undefined) => void,
): void {
  const { data } = store;
  const list = recordById(data.lists, listId);
  if (!list) {
    report('That list no longer exists.');
    return;
  }
  const { name, isInbox } = list;
  const count = () => tasksOnBoard(data, 'list', listId).length;
  const note = noteOn(list, count(), habitsUnder(data, 'list', listId).length);
  const others = data.lists
    .filter((other) => other !== list && !other.archivedAt && (!other.isDefault || other.isInbox))
    .sort((a, b) => Number(b.isInbox) - Number(a.isInbox));

  const spec: DeleteSheetSpec = {
    what: 'list',
    name,
    noun: 'task',
    count,
    others,
    pick: others[0]?.id,
    note,
    move: (targetId) => report(store.deleteList(listId, targetId)),
    remove: () => report(store.deleteList(listId)),
    empty: () => report(store.deleteList(listId)),
  };
  if (!isInbox) {
    openDeleteSheet(spec);
    return;
  }
  const heirs = others.filter((other) => !other.isDefault);
  const [heir] = heirs;
  if (!heir) {
    report(`Make another list first: when ${name} goes, new tasks need a list to go to.`);
    return;
  }
  openDeleteSheet({
    ...spec,
    note: [note, 'New tasks go to the default list (Settings › Tasks).'].filter(Boolean).join(' '),
    home: {
      others: heirs,
      pick: heir.id,
      done: (newDefaultId, moveToId) => report(store.deleteList(listId, moveToId, newDefaultId)),
    },
  });
}
