import { recordById } from '#foundation/records.ts';
import { plural } from '#foundation/text.ts';
import { isPrivateItem } from '#plan/assistant/assistant-access.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitsUnder } from '#plan/habits/habit-owners.ts';
import { listsOfNote } from '#plan/links/record-links.ts';
import { tasksOnBoard } from '#plan/lists/board-tasks.ts';
import { notesOfSecludedList } from '#plan/lists/notes-of-secluded-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { noteLabel } from '#tasks/note-label.ts';
import { boardPieces } from './board-pieces.ts';
import { type DeleteSheetSpec, openDeleteSheet } from './delete-sheet.ts';

/** What happens to the habits and notes of a list. */
function fateOfOthers(plan: PlanDocument, list: PlanList, tasks: number): string | false {
  const { onlyThere, alsoElsewhere } = notesOfSecludedList(plan, list);
  const habits = habitsUnder(plan, 'list', list.id).length;
  const counted = [habits && plural(habits, 'habit'), onlyThere.length && plural(onlyThere.length, 'note')];
  const things = counted.filter(Boolean).join(' and ');
  if (!list.secluded) {
    return (
      habits > 0 &&
      (tasks
        ? `Its ${things} move with them, or stay on no list if you delete the tasks.`
        : `Its ${things} move there, or stay on no list.`)
    );
  }
  const seen = alsoElsewhere.slice(0, 5).map((note) => `“${noteLabel(note)}”`);
  if (alsoElsewhere.length > seen.length) seen.push(`${alsoElsewhere.length - seen.length} more`);
  const fates = [
    things && `Its ${things} move ${tasks ? 'with them' : 'there'}, or go to the Trash with the list.`,
    seen.length > 0 && `These notes stay in another place, and will be seen there: ${seen.join(', ')}.`,
  ];
  return fates.filter(Boolean).join(' ');
}

/** Warns of what AI can read when a list that it isn't told of is gone. */
function toldToAi({ settings, notes, habits }: PlanDocument, list: PlanList, tasks: number): string | false {
  if (list.secluded || !isPrivateItem(settings.coach, 'list', list.id)) return false;
  const staying =
    tasks +
    habits.filter(({ listId }) => listId === list.id).length +
    notes.filter((note) => listsOfNote(note).includes(list.id)).length;
  return (
    staying > 0 && 'It’s one of your private items: the Assistant and AI apps can read what stays of it.'
  );
}

function noteOn(plan: PlanDocument, list: PlanList, tasks: number): string {
  const people = boardPieces.sharedWith?.({ kind: 'list', id: list.id }) ?? 0;
  return [
    fateOfOthers(plan, list, tasks),
    toldToAi(plan, list, tasks),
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
  const note = noteOn(data, list, count());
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
    ...(list.secluded && { leave: 'Delete them, too' }),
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
