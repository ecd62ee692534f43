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

/** How many notes the question names. */
const mostNamed = 5;

/** What a secluded list keeps out of sight beside its tasks. It moves with these, or is deleted with them. */
function hiddenOn(plan: PlanDocument, list: PlanList): string[] {
  if (!list.secluded) return [];
  const habits = plan.habits.filter(({ listId }) => listId === list.id).length;
  const notes = notesOfSecludedList(plan, list).onlyThere.length;
  return [habits && plural(habits, 'habit'), notes && plural(notes, 'note')].filter((text) => text !== 0);
}

function fateOfHabits(plan: PlanDocument, list: PlanList, tasks: number): string | false {
  const habits = list.secluded ? 0 : habitsUnder(plan, 'list', list.id).length;
  const counted = plural(habits, 'habit');
  return (
    habits > 0 &&
    (tasks
      ? `Its ${counted} move with them, or stay on no list if you delete the tasks.`
      : `Its ${counted} move there, or stay on no list.`)
  );
}

/** Names the notes of a secluded list that can be seen in another place once it is gone. */
function notesToBeSeen(plan: PlanDocument, list: PlanList): string | false {
  const notes = notesOfSecludedList(plan, list).alsoElsewhere;
  const named = notes.slice(0, mostNamed).map((note) => `“${noteLabel(note)}”`);
  if (notes.length > mostNamed) named.push(`${notes.length - mostNamed} more`);
  return (
    notes.length > 0 &&
    `Some notes are in another place too, and will be seen there unless they move to a secluded list: ${named.join(', ')}.`
  );
}

/** Warns of what AI can read when a list that it isn't told of is gone. */
function toldToAi({ settings, notes, habits }: PlanDocument, list: PlanList, tasks: number): string | false {
  if (list.secluded || !isPrivateItem(settings.coach, 'list', list.id)) return false;
  const isKept =
    tasks > 0 ||
    habits.some(({ listId }) => listId === list.id) ||
    notes.some((note) => listsOfNote(note).includes(list.id));
  return (
    isKept &&
    'It’s one of your private items. The Assistant and AI apps can read what you keep of it, unless that moves to another private or secluded list.'
  );
}

function noteOn(plan: PlanDocument, list: PlanList, tasks: number): string {
  const people = boardPieces.sharedWith?.({ kind: 'list', id: list.id }) ?? 0;
  return [
    fateOfHabits(plan, list, tasks),
    notesToBeSeen(plan, list),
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
    beside: hiddenOn(data, list),
    move: (targetId) => report(store.deleteList(listId, targetId)),
    remove: () => report(store.deleteList(listId)),
    empty: () => report(store.deleteList(listId)),
  };
  if (!isInbox) {
    openDeleteSheet(spec);
    return;
  }
  // New tasks on a secluded list would be missing on every page from which they are added.
  const heirs = others.filter((other) => !other.isDefault && !other.secluded);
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
