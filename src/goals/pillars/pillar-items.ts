import { type LinkedColumnsOptions, renderLinkedColumns } from '#boards/linked/linked-columns.ts';
import { presetNewListLink } from '#boards/pages/new-list-draft.ts';
import { latest, recordById } from '#foundation/records.ts';
import { type LinkOption, openLinkPicker } from '#foundation/ui/link-picker.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import { pillarItemTests } from '#plan/goals/pillar-items.ts';
import { collectLinkedItems, type LinkedTests, withoutSecluded } from '#plan/links/linked-items.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { listLabelById } from '#plan/lists/owned-lists.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { type CreateKind, openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { isLinkable, isOfferedForLinks } from '#tasks/linkable-items.ts';
import { noteLabel } from '#tasks/note-label.ts';

/** Opens the Create sheet for a new item of a pillar. */
export function createForPillar(store: PlanStore, kind: CreateKind, pillarId: string): void {
  openScreen('openNew', store, { kind, pillarId, toast: shellToast(store) });
}

/** For each kind of item, a function that opens a picker to link an existing one to the pillar. */
function linkToPillar(store: PlanStore, pillar: Pillar, shown: LinkedTests): LinkedColumnsOptions['link'] {
  const { data } = store;
  const { id: pillarId } = pillar;
  const nameNow = () => latest(store.data.pillars, pillar).name;
  const picker = (
    kind: 'list' | 'task' | 'habit' | 'note',
    records: () => readonly { id: string; pillarId?: string | null; pillarIds?: string[] }[],
    options: () => readonly LinkOption[],
  ) => {
    const link = (id: string) => {
      const ids = pillarIdsOf(recordById(records(), id));
      // The time of a list's tasks counts for its first pillar, so a further pillar is added at the end.
      const pillarIds = kind === 'list' ? [...ids, pillarId] : [pillarId, ...ids];
      store.batch(`Linked to ${nameNow()}`, () => store.setPillars(kind, id, pillarIds));
    };
    return () => openLinkPicker(`Link a ${kind} to ${nameNow()}`, options(), link);
  };
  return {
    lists: picker(
      'list',
      () => store.data.lists,
      () =>
        store
          .visibleLists()
          .filter((list) => !list.archivedAt && !list.isInbox && !shown.lists(list))
          .map((list) => ({ id: list.id, label: list.name })),
    ),
    tasks: picker(
      'task',
      () => data.tasks,
      () =>
        data.tasks
          .filter((task) => isLinkable(data, task) && !shown.tasks(task))
          .map(({ id, title, listId }) => ({ id, label: title, sub: listLabelById(data, listId) })),
    ),
    habits: picker(
      'habit',
      () => data.habits,
      () =>
        data.habits
          .filter(
            (habit) =>
              habit.status !== 'graduated' && !shown.habits(habit) && isOfferedForLinks(data, { habit }),
          )
          .map(({ id, label }) => ({ id, label })),
    ),
    notes: picker(
      'note',
      () => data.notes,
      () =>
        data.notes
          .filter((note) => !shown.notes(note) && isOfferedForLinks(data, { note }))
          .map((note) => ({ id: note.id, label: noteLabel(note) })),
    ),
  };
}

/** Everything that belongs to a pillar except its goals, with buttons to add or link more. */
export function renderPillarItems(
  store: PlanStore,
  pillar: Pillar,
  { go }: Pick<ShellHooks, 'go'>,
): HTMLElement {
  const tests = pillarItemTests(store.data, pillar.id);
  const create = (kind: CreateKind) => () => createForPillar(store, kind, pillar.id);
  const items = collectLinkedItems(store.data, withoutSecluded(store.data, tests));
  return renderLinkedColumns(store, items, {
    go,
    hide: ['goals'],
    add: {
      lists() {
        presetNewListLink('pillar', pillar.id);
        go('newboard');
      },
      tasks: create('task'),
      habits: create('habit'),
      notes: create('note'),
      events: create('event'),
    },
    addLabel: { lists: 'Create', tasks: 'Task', habits: 'Create', notes: 'Create', events: 'Create' },
    link: linkToPillar(store, pillar, tests),
  });
}
