import './planned-column.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, isToday, shortDayLabel } from '#foundation/dates.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { memo } from '#foundation/ui/parts.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import type { Task } from '#plan/document/task-types.ts';
import { plannedTasksOf } from '#plan/planning/day-items.ts';
import { planViewConfig } from '#plan/planning/planner-prefs.ts';
import { isListedAsPlanned } from '#plan/planning/suggestions.ts';
import { plannedFilter, plannedFilterToggle } from '#planning/day/planned-filter.ts';
import { doneTick } from '#planning/decisions/done-tick.ts';
import { plannerCard } from '#planning/planner-card.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinButton } from '#tasks/row/priority-pin.ts';

export interface PlannedColumn {
  /** The planner whose filter for pinned tasks applies here. */
  view: 'week' | 'month';
  first: DayKey;
  last: DayKey;
  title: string;
  /** Shown below the list. */
  below?: Child;
}

function daysBetweenKeys(first: DayKey, last: DayKey): DayKey[] {
  const days: DayKey[] = [];
  for (let day = first; day <= last; day = addDays(day, 1)) days.push(day);
  return days;
}

function drawTaskCard(store: PlanStore, task: Task): HTMLElement {
  const { id, title, scheduledFor, starred = false } = task;
  const day = scheduledFor ?? '';
  const open = () => openScreen('openTaskWindow', store, id);
  const card = makeDiv(
    starred ? 'planned-row is-starred' : 'planned-row',
    doneTick(store, task),
    makeButton('planned-row-title', open, title),
    makeSpan('planned-row-day', isToday(day) ? 'Today' : shortDayLabel(day)),
    priorityPinButton(store, 'task', id, starred),
  );
  wholeCardOpener(card, open);
  return makeDraggable(card, id);
}

const taskCard = memo((_store, task) => task.id, drawTaskCard);

/** The tasks that are planned between two days: all of them, or only the pinned ones. */
export function renderPlannedColumn(
  store: PlanStore,
  { view, first, last, title, below }: PlannedColumn,
): HTMLElement {
  const { data } = store;
  const onlyPinned = plannedFilter(view) === 'pinned';
  // The month planner shows the same tasks on its days as here, from all lists.
  const config = view === 'week' && planViewConfig(data, view);
  const all = daysBetweenKeys(first, last).flatMap((day) =>
    plannedTasksOf(data, day)
      .filter((task) => !config || isListedAsPlanned(data, config, task))
      .sort((a, b) => Number(b.starred ?? false) - Number(a.starred ?? false) || a.order - b.order),
  );
  const tasks = onlyPinned ? all.filter(({ starred }) => starred) : all;
  const hidden = all.length - tasks.length;
  return plannerCard(
    'planned-column',
    title,
    undefined,
    plannedFilterToggle(view),
    tasks.length > 0 &&
      makeDiv(
        'planned-list',
        tasks.map((task) => taskCard(store, task)),
      ),
    tasks.length === 0 &&
      buildElement('p', { class: 'planned-none' }, hidden ? 'No Priority Pin tasks' : 'None'),
    hidden > 0 && buildElement('p', { class: 'planned-more' }, `${hidden} more in All`),
    below,
  );
}
