import './note-links.css';
import type { ItemLink } from '#foundation/basic-types.ts';
import { latest, recordById } from '#foundation/records.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { LinkChip } from '#foundation/ui/link-chips.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalsOfNote, listsOfNote, pillarIdsOf } from '#plan/links/record-links.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { tasksOfNote, taskTitleFromNote } from '#plan/notes/note-tasks.ts';
import { routeText } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import { goalLinkChoices } from '#tasks/pickers/link-choices.ts';
import { buildPillarChips } from '#tasks/pillar-chips.ts';
import { setTaskDone } from '#tasks/row/tick-press.ts';
import { itemLinksField } from '#tasks/window/item-links.ts';
import type { NoteView } from './note-parts.ts';

/** The pillars that a note gets from its notebook, or else from a linked list. */
function inheritedPillars({ store, note }: NoteView): { ids: readonly string[]; from: string } | undefined {
  const notebook = store.notepad(note.notebookId);
  const lists = listsOfNote(note).map((id) => recordById(store.data.lists, id));
  const source = [notebook, ...lists].find((record) => record && pillarIdsOf(record).length > 0);
  return source && { ids: pillarIdsOf(source), from: `From ${source.name}` };
}

function linkedTask({ store, close }: NoteView, task: Task): HTMLElement {
  const isDone = task.status === 'done';
  const tick = makeButton('step-tick', () => setTaskDone(store, task.id, !isDone), isDone ? '☑' : '☐');
  tick.title = isDone ? 'Done — press to undo' : 'Mark done';
  tick.role = 'checkbox';
  tick.ariaChecked = String(isDone);
  tick.ariaLabel = task.title;
  const open = () => {
    close();
    openScreen('openTaskWindow', store, task.id);
  };
  return makeDiv(
    isDone ? 'note-task is-done' : 'note-task',
    tick,
    makeButton('note-task-name', open, task.title),
    makeSpan('pillar-chip-kind', 'Task'),
  );
}

/** The links and tasks of a note, with buttons for adding links and for creating a task from the note. */
export function noteLinks(view: NoteView): HTMLElement {
  const { store, note, close } = view;
  const { data } = store;
  const { id } = note;
  const pillars = buildPillarChips(store, {
    ids: pillarIdsOf(note),
    inherited: inheritedPillars(view),
    idsNow: () => pillarIdsOf(recordById(data.notes, id)),
    open: (pillarId) => {
      close();
      moveToHash(routeText('pillar', pillarId));
    },
    onChange: (ids) => store.batch('Changed the pillars', () => store.setPillars('note', id, ids)),
  });
  const lists = listsOfNote(note);
  const goals = goalsOfNote(note);
  const chips: LinkChip[] = [
    ...lists.map((list) => ({
      key: `list:${list}`,
      label: recordById(data.lists, list)?.name ?? 'A list',
      kind: 'List',
    })),
    ...goals.map((goal) => ({
      key: `goal:${goal}`,
      label: recordById(data.goals, goal)?.title ?? 'A goal',
      kind: 'Goal',
    })),
  ];
  const freeLists = listBoards(data).filter((board) => board.kind === 'list' && !lists.includes(board.id));
  const makeTask = () => {
    close();
    openScreen('openNew', store, {
      kind: 'task',
      title: taskTitleFromNote(latest(data.notes, note)),
      fromNote: id,
      toast: shellToast(store),
    });
  };
  return makeDiv(
    'note-links',
    itemLinksField({
      title: 'Link to this note',
      pillars,
      chips,
      kinds: [
        { kind: 'List', options: freeLists.map((list) => ({ key: `list:${list.id}`, label: list.name })) },
        goalLinkChoices(data, new Set(goals)),
      ],
      link: (kind, linked, on) => store.setLink('note', id, { kind, id: linked } as ItemLink, on),
    }),
    tasksOfNote(data, id).map((task) => linkedTask(view, task)),
    makeButton('add-btn', makeTask, '+ Make this a task'),
  );
}
