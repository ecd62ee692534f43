import { presetNewListLink } from '#boards/pages/new-list-draft.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { openLinkPicker } from '#foundation/ui/link-picker.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { sortBoardTasks } from '#plan/boards/board-order.ts';
import { normalizeBoardView } from '#plan/boards/board-view.ts';
import { groupTasks } from '#plan/boards/item-groups.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { itemLensTest } from '#plan/feeds/feed.ts';
import { habitItem, noteItem, taskItem } from '#plan/feeds/feed-item.ts';
import { collectLinkedItems, type LinkedTests, withoutSecluded } from '#plan/links/linked-items.ts';
import {
  defaultListOfGoal,
  goalsOfHabit,
  goalsOfNote,
  goalsOfTask,
  goalsServedByList,
  linkIdsOf,
  listsOfCalendar,
} from '#plan/links/record-links.ts';
import { ownListIds } from '#plan/lists/lists-on-pages.ts';
import { listLabelById } from '#plan/lists/owned-lists.ts';
import { routeText } from '#shell/hooks.ts';
import { type NewItemOptions, openScreen } from '#shell/openers.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { isLinkable, isOfferedForLinks } from '#tasks/linkable-items.ts';
import { noteLabel } from '#tasks/note-label.ts';
import { type LinkedColumnsOptions, renderLinkedColumns } from './linked-columns.ts';

/** Tests for what belongs to a goal, either by a link or through a list that serves the goal. */
function goalTests(store: PlanStore, goalId: string): LinkedTests {
  const lists = new Set(
    store.data.lists
      .filter((list) => list.goalId === goalId || goalsServedByList(list).includes(goalId))
      .map(({ id }) => id),
  );
  const calendars = new Set(
    store.data.calendar.sources
      .filter(
        (source) =>
          linkIdsOf(source, 'goal').includes(goalId) || listsOfCalendar(source).some((id) => lists.has(id)),
      )
      .map(({ id }) => id),
  );
  return {
    lists: ({ id }) => lists.has(id),
    tasks: (task) => lists.has(task.listId) || goalsOfTask(task).includes(goalId),
    habits: (habit) => goalsOfHabit(habit).includes(goalId),
    notes: (note) => goalsOfNote(note).includes(goalId),
    events: ({ sourceId, boardId }) => calendars.has(sourceId) || (!!boardId && lists.has(boardId)),
    goals: () => false,
  };
}

/** The functions that create new items for a goal. */
function addForGoal(
  store: PlanStore,
  goalId: string,
  go: (page: string) => void,
): LinkedColumnsOptions['add'] {
  const create =
    (options: Pick<NewItemOptions, 'kind' | 'order' | 'board' | 'goalId' | 'eventListId'>) => () =>
      openScreen('openNew', store, { ...options, toast: shellToast(store) });
  const list = defaultListOfGoal(store.data, goalId);
  return {
    lists() {
      presetNewListLink('goal', goalId);
      go('newboard');
    },
    tasks: create({
      kind: 'task',
      order: ['task', 'event', 'note', 'habit'],
      // On a list that serves the goal if there is one, else under the goal itself.
      board: list ? { kind: 'list', id: list.id } : { kind: 'goal', id: goalId },
      goalId,
    }),
    habits: create({ kind: 'habit', goalId }),
    notes: create({ kind: 'note', goalId }),
    events: create({ kind: 'event', eventListId: list?.id }),
  };
}

/** The functions that link existing items to a goal. */
function linkToGoal(
  store: PlanStore,
  goalId: string,
  { lists, tasks, habits, notes }: LinkedTests,
): LinkedColumnsOptions['link'] {
  const { data } = store;
  const name = recordById(data.goals, goalId)?.title ?? 'this goal';
  const picker =
    (
      kind: 'list' | 'task' | 'habit' | 'note',
      options: () => readonly { id: string; label: string; sub?: string | undefined }[],
    ) =>
    () =>
      openLinkPicker(`Link a ${kind} to ${name}`, options(), (id) =>
        store.setLink(kind, id, { kind: 'goal', id: goalId }, true),
      );
  return {
    lists: picker('list', () =>
      store
        .visibleLists()
        .filter((list) => !list.archivedAt && !list.isInbox && !lists(list))
        .map(({ id, name: label }) => ({ id, label })),
    ),
    tasks: picker('task', () =>
      data.tasks
        .filter((task) => isLinkable(data, task) && !tasks(task))
        .map(({ id, title, listId }) => ({ id, label: title, sub: listLabelById(data, listId) })),
    ),
    habits: picker('habit', () =>
      data.habits
        .filter(
          (habit) => habit.status !== 'graduated' && !habits(habit) && isOfferedForLinks(data, { habit }),
        )
        .map(({ id, label }) => ({ id, label })),
    ),
    notes: picker('note', () =>
      data.notes
        .filter((note) => !notes(note) && isOfferedForLinks(data, { note }))
        .map((note) => ({ id: note.id, label: noteLabel(note) })),
    ),
  };
}

/** Everything that belongs to a goal and passes the filter of its page, with buttons that add more. */
export function renderGoalColumns(
  store: PlanStore,
  goalId: string,
  host: ViewHost | undefined,
  lens?: TaskLens,
): HTMLElement {
  const go = (page: string, query = '') => {
    const route = routeText(page, query);
    if (host) host.go(route);
    else moveToHash(route);
  };
  const tests = goalTests(store, goalId);
  const inSight = withoutSecluded(store.data, tests, ownListIds(store.data, goalId));
  const passes = itemLensTest(store.data, lens);
  const shown: LinkedTests = {
    ...inSight,
    tasks: (task) => inSight.tasks(task) && passes(taskItem(task)),
    habits: (habit) => inSight.habits(habit) && passes(habitItem(habit)),
    notes: (note) => inSight.notes(note) && passes(noteItem(note)),
  };
  const items = collectLinkedItems(store.data, shown);
  const view = normalizeBoardView(store.mainBlockView('goal', goalId));
  const at = { plan: store.data, today: todayKey() };
  // Until the person chooses an order, tasks are sorted as wherever linked items are listed.
  const tasks =
    view.sort === 'manual'
      ? items.tasks
      : sortBoardTasks(items.tasks, view.sort, view.dir, view.pinnedFirst !== false);
  return renderLinkedColumns(
    store,
    { ...items, tasks },
    {
      go,
      taskGroups:
        view.group === 'column'
          ? undefined
          : groupTasks('board', tasks, view.group, at).filter((group) => group.items.length > 0),
      hide: ['goals'],
      add: addForGoal(store, goalId, go),
      addLabel: { lists: 'Create', tasks: 'Task', habits: 'Create', notes: 'Create', events: 'Create' },
      link: linkToGoal(store, goalId, tests),
    },
  );
}
