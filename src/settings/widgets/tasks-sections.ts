import type { Child } from '#foundation/ui/element.ts';
import { selectControl, selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { viewBoxes } from '#plan/widgets/view-boxes.ts';
import { widgetActionOptions } from '#plan/widgets/widget-actions.ts';
import type { TasksWidgetFields, WidgetTaskSort } from '#plan/widgets/widget-config.ts';
import {
  chipsRow,
  choicesOf,
  oneOrAnyRow,
  type WidgetEditing,
  widgetListChoices,
  widgetSection,
  yesNoRow,
} from './widget-editing.ts';

type Editing = WidgetEditing<TasksWidgetFields>;

const usualSources = [
  { id: 'today', label: 'Today' },
  { id: 'week', label: 'The week' },
  { id: 'all', label: 'All tasks' },
];

const impacts = [
  { id: 'any', label: 'Any' },
  { id: 'medium', label: 'Medium and up' },
  { id: 'high', label: 'High only' },
] as const;

const groupings = [
  { id: 'none', label: 'None' },
  { id: 'date', label: 'Date' },
  { id: 'list', label: 'List' },
  { id: 'priority', label: 'Impact' },
  { id: 'pinned', label: 'Priority Pin' },
  { id: 'pillar', label: 'Pillar' },
] as const;

const orders: readonly { id: WidgetTaskSort; label: string }[] = [
  { id: 'date', label: 'Date and time' },
  { id: 'priority', label: 'Impact' },
  { id: 'order', label: 'Order on list' },
  { id: 'title', label: 'Name' },
  { id: 'added', label: 'Date added' },
];

const taskTargets = [
  { id: 'task', label: 'Task window' },
  { id: 'list', label: 'Its list' },
] as const;

const titleTargets = [
  { id: 'switch', label: 'Widget Settings' },
  { id: 'open', label: 'This list or view' },
] as const;

function sourceRow({ plan, config, change }: Editing): HTMLElement {
  const groups = [
    { label: 'Your views', choices: widgetActionOptions(plan, 'view') },
    { label: 'Lists', choices: widgetActionOptions(plan, 'list') },
  ];
  const pick = (source: string) => change({ source });
  return settingsRow('Show', selectControl('Show', config.source, usualSources, pick, groups));
}

/** The choice of the box to show, if the view has several. */
function boxRow({ plan, config, change }: Editing): Child {
  const { source, box } = config;
  const boxes = source.startsWith('view:') ? viewBoxes(plan, source.slice('view:'.length)) : [];
  if (boxes.length < 2) return null;
  const shown = boxes.find(({ id }) => id === box) ?? boxes[0];
  return selectRow('Box', shown?.id ?? '', choicesOf(boxes), (id) => change({ box: id }));
}

/**
 * The choice of lists. Selecting all lists or none has the same effect: all lists are included, also those that are
 * added later.
 */
function listsRow({ plan, config, change }: Editing): Child {
  if (config.source.startsWith('list:')) return null;
  const lists = widgetListChoices(plan);
  const picked = config.lists.length > 0 ? config.lists : lists.map(({ id }) => id);
  return chipsRow('Lists', lists, picked, (ids) => change({ lists: ids.length === lists.length ? [] : ids }));
}

/** The settings of a task list widget. */
export function tasksSections(editing: Editing): Child {
  const { plan, config, change } = editing;
  return [
    widgetSection(
      'Shows',
      sourceRow(editing),
      boxRow(editing),
      listsRow(editing),
      oneOrAnyRow('Pillars', 'Any', choicesOf(userPillars(plan)), config.pillars, (pillars) =>
        change({ pillars }),
      ),
      selectRow('Impact', config.priority, impacts, (priority) => change({ priority })),
      yesNoRow('Priority Pin only', config.pinnedOnly, (pinnedOnly) => change({ pinnedOnly })),
      yesNoRow('Overdue tasks', config.overdue, (overdue) => change({ overdue })),
      yesNoRow('Done tasks', config.done, (done) => change({ done })),
      yesNoRow('Habits', config.habits, (habits) => change({ habits })),
    ),
    widgetSection(
      'Arrange',
      selectRow('Group by', config.group, groupings, (group) => change({ group })),
      selectRow('Sort by', config.sort, orders, (sort) => change({ sort })),
      selectRow('Then by', config.thenBy, orders, (thenBy) => change({ thenBy })),
    ),
    widgetSection(
      'Tap',
      yesNoRow('Check box marks done', config.checkDone, (checkDone) => change({ checkDone })),
      selectRow('Task opens', config.taskOpens, taskTargets, (taskOpens) => change({ taskOpens })),
      selectRow('Title opens', config.titleOpens, titleTargets, (titleOpens) => change({ titleOpens })),
    ),
  ];
}
