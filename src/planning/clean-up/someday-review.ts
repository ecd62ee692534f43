import { todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { emptyText, sectionHead } from '#foundation/ui/page-text.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { Task } from '#plan/document/task-types.ts';
import { somedayLists, somedayTasks } from '#plan/planning/clean-up.ts';
import { decideWithUndo, doWithUndo } from '#planning/decisions/decide.ts';
import { quietButton, taskPlaceLabel } from '#planning/decisions/decision-chips.ts';
import { decisionRow, rowTitle } from '#planning/decisions/decision-row.ts';
import { routeText } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeTask } from '#tasks/change-task.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';

function listRow(store: PlanStore, { id, name, open }: ReturnType<typeof somedayLists>[number]): HTMLElement {
  const activate = () => {
    store.setListSomeday(id, false);
    return `${name} is active`;
  };
  return decisionRow(
    `list:${id}`,
    buildElement('a', { class: 'decision-row-title', href: `#${routeText('list', id)}` }, name),
    plural(open, 'open task'),
    makeButton('mini-btn', () => doWithUndo(store, activate), 'Make active'),
  );
}

function taskRow(store: PlanStore, task: Task): HTMLElement {
  const { id, title } = task;
  const bringBack = (label: string, says: string, changes: Changes<Task>) => () =>
    doWithUndo(store, () => {
      changeTask(store, id, label, { reviewOff: false, ...changes });
      return says;
    });
  return decisionRow(
    `task:${id}`,
    rowTitle(title, () => openScreen('openTaskWindow', store, id)),
    taskPlaceLabel(store, task),
    makeButton('mini-btn', bringBack('Back on today', 'On today', { scheduledFor: todayKey() }), 'Today'),
    makeButton('mini-btn', bringBack('Out of Someday', 'Back in Clean up tasks', {}), 'Bring back'),
    makeButton('mini-btn', () => decideWithUndo(store, id, 'done'), 'Mark done'),
    quietButton('Delete', () => decideWithUndo(store, id, 'delete')),
  );
}

/** A section with a heading. There may be hundreds of items, so only the rows in sight are drawn. */
function section<Item>(title: string, items: readonly Item[], row: (item: Item) => HTMLElement): Child {
  if (items.length === 0) return undefined;
  const rows = drawStretches(title, items, (some) => some.map(row));
  return buildElement('section', { 'aria-label': title }, sectionHead(title), rows);
}

/** The tasks and lists in Someday, with buttons to bring them back or delete them. */
export function renderSomedayReview(store: PlanStore): HTMLElement {
  const lists = somedayLists(store.data);
  const tasks = somedayTasks(store.data);
  return makeDiv(
    'someday-review',
    section('Lists', lists, (list) => listRow(store, list)),
    section('Tasks', tasks, (task) => taskRow(store, task)),
    lists.length + tasks.length === 0 && emptyText('Nothing in Someday'),
  );
}
