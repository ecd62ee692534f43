import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import { dashboardsFor, ownViewKey } from '#plan/pages/layout-keys.ts';

/** The icons that the phone knows, by their names. */
export type WidgetIcon =
  | 'task'
  | 'event'
  | 'note'
  | 'sketch'
  | 'habit'
  | 'goal'
  | 'plan'
  | 'today'
  | 'week'
  | 'calendar'
  | 'tasks'
  | 'notes'
  | 'inbox'
  | 'find'
  | 'vision'
  | 'pillars'
  | 'list'
  | 'view'
  | 'notebook'
  | 'tag';

/** A button that a quick action bar can carry. */
export interface WidgetAction {
  readonly id: string;
  readonly label: string;
  readonly icon: WidgetIcon;
  readonly group: 'Create' | 'Open';
}

/** The buttons that are there in every plan, in the order in which they are offered. */
export const widgetActions: readonly WidgetAction[] = [
  { id: 'new:task', label: 'Task', icon: 'task', group: 'Create' },
  { id: 'new:event', label: 'Event', icon: 'event', group: 'Create' },
  { id: 'new:note', label: 'Note', icon: 'note', group: 'Create' },
  { id: 'new:sketch', label: 'Sketch', icon: 'sketch', group: 'Create' },
  { id: 'new:habit', label: 'Habit', icon: 'habit', group: 'Create' },
  { id: 'new:goal', label: 'Vision', icon: 'goal', group: 'Create' },
  { id: 'open:today', label: 'Today', icon: 'today', group: 'Open' },
  { id: 'open:week', label: 'The week', icon: 'week', group: 'Open' },
  { id: 'open:dailyplan', label: 'Plan today', icon: 'plan', group: 'Open' },
  { id: 'open:calendar', label: 'Calendar', icon: 'calendar', group: 'Open' },
  { id: 'open:tasks', label: 'All tasks', icon: 'tasks', group: 'Open' },
  { id: 'open:notes', label: 'Notes', icon: 'notes', group: 'Open' },
  { id: 'open:inbox', label: 'Inbox', icon: 'inbox', group: 'Open' },
  { id: 'open:vision', label: 'Vision board', icon: 'vision', group: 'Open' },
  { id: 'open:pillars', label: 'Pillars', icon: 'pillars', group: 'Open' },
  { id: 'find', label: 'Find', icon: 'find', group: 'Open' },
];

/** The kinds of things that a button can open, by the prefix of its id. */
export const widgetActionGroups: readonly {
  readonly prefix: string;
  readonly label: string;
  readonly icon: WidgetIcon;
}[] = [
  { prefix: 'view', label: 'A view', icon: 'view' },
  { prefix: 'list', label: 'A list', icon: 'list' },
  { prefix: 'notebook', label: 'A notebook', icon: 'notebook' },
  { prefix: 'pillar', label: 'A pillar', icon: 'pillars' },
];

/** A thing of the plan that a button can open. */
export interface WidgetActionOption {
  /** The prefix, a colon, and the id of the thing. */
  id: string;
  label: string;
}

function namedThings(plan: PlanDocument, prefix: string): readonly { id: string; name: string }[] {
  switch (prefix) {
    case 'view':
      return dashboardsFor(plan, ownViewKey);
    case 'list':
      return listBoards(plan).filter(({ kind }) => kind === 'list');
    case 'notebook':
      return [...plan.notepads].sort((a, b) => a.order - b.order);
    case 'pillar':
      return userPillars(plan);
    case 'tag': {
      const tags = [...plan.tasks, ...plan.notes].flatMap((record) => record.tags ?? []);
      return [...new Set(tags)].sort().map((tag) => ({ id: tag, name: `#${tag}` }));
    }
    default:
      return [];
  }
}

/** The things of the plan that a button with a certain prefix can open. */
export function widgetActionOptions(plan: PlanDocument, prefix: string): WidgetActionOption[] {
  return namedThings(plan, prefix).map(({ id, name }) => ({ id: `${prefix}:${id}`, label: name }));
}

/** A button as the phone shows it. */
export interface WidgetButton {
  label: string;
  icon: WidgetIcon;
  url: string;
}

/** The address that one of the fixed buttons opens; undefined when the plan has no such thing. */
function linkOfAction(plan: PlanDocument, id: string): string | undefined {
  if (id === 'open:inbox') {
    const inbox = plan.lists.find((list) => list.isInbox);
    return inbox && linkOfThing(plan, 'list', inbox.id);
  }
  return id.startsWith('open:') ? id.slice('open:'.length) : id;
}

function linkOfThing(plan: PlanDocument, prefix: string, id: string): string {
  const notebook = prefix === 'notebook' && recordById(plan.notepads, id);
  const [page, query] = notebook ? notebookRoute(notebook) : [prefix === 'view' ? 'views' : prefix, id];
  return `${page}?q=${encodeURIComponent(query)}`;
}

/** The button with an id; undefined when the thing that it opens no longer exists. */
export function resolveWidgetAction(plan: PlanDocument, id: string): WidgetButton | undefined {
  const action = widgetActions.find((each) => each.id === id);
  if (action) {
    const url = linkOfAction(plan, id);
    return url === undefined ? undefined : { label: action.label, icon: action.icon, url };
  }
  const colon = id.indexOf(':');
  const prefix = id.slice(0, Math.max(0, colon));
  const option = widgetActionOptions(plan, prefix).find((each) => each.id === id);
  if (!option) return undefined;
  const icon = widgetActionGroups.find((group) => group.prefix === prefix)?.icon ?? 'list';
  return { label: option.label, icon, url: linkOfThing(plan, prefix, id.slice(colon + 1)) };
}
