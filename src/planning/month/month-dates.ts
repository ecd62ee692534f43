import './month-dates.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, shortDateLabel, yearIfFar } from '#foundation/dates.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeButton, makeSpan } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { GoalDateMark } from '#plan/goals/milestones.ts';
import { pinnedFirst, tasksDueOn } from '#plan/planning/day-items.ts';
import { monthMarks } from '#plan/planning/month-items.ts';
import { openScreen } from '#shell/openers.ts';
import type { MonthWindow } from './month-days.ts';

const mostDeadlines = 8;

interface DateRow {
  readonly day: DayKey;
  readonly title: string;
  readonly state: string;
  readonly isOn?: boolean;
  readonly open: () => void;
}

function dateRow({ day, title, state, isOn, open }: DateRow): HTMLElement {
  return makeButton(
    'month-date-row',
    open,
    makeSpan('month-date-day', shortDateLabel(day)),
    makeSpan('month-date-title', title),
    makeSpan(isOn ? 'month-date-state on' : 'month-date-state', state),
  );
}

function dateList(title: string, rows: readonly HTMLElement[], none: string): HTMLElement {
  return buildElement(
    'section',
    { class: 'month-dates', 'aria-label': title },
    buildElement('h3', {}, title),
    rows.length ? rows : buildElement('p', { class: 'planned-none' }, none),
  );
}

const markState = ({ kind, reached, goal }: GoalDateMark) =>
  kind === 'goal' ? 'Goal' : reached ? 'Reached' : goal.title;

/** The lists of goal dates and deadlines in the shown weeks. */
export function renderMonthDates({ store, first, last, filter }: MonthWindow): HTMLElement[] {
  const lists: HTMLElement[] = [];
  if (filter.goals !== 'none') {
    const rows = pinnedFirst(monthMarks(store.data, first, last, filter)).map((mark) =>
      dateRow({
        day: mark.day,
        title: mark.title,
        state: markState(mark),
        open: () => openScreen('openGoalPopover', store, mark.goal.id),
      }),
    );
    lists.push(dateList('Goals and milestones', rows, 'None in these weeks.'));
  }
  if (filter.deadlines) {
    const due: [DayKey, Task][] = [];
    for (let day = first; day <= last; day = addDays(day, 1)) {
      due.push(...tasksDueOn(store.data, day).map((task): [DayKey, Task] => [day, task]));
    }
    const rows = due.slice(0, mostDeadlines).map(([day, { id, title, scheduledFor }]) =>
      makeDraggable(
        dateRow({
          day,
          title,
          state: scheduledFor
            ? `Planned ${shortDateLabel(scheduledFor)}${yearIfFar(scheduledFor)}`
            : 'Not planned',
          isOn: !!scheduledFor,
          open: () => openScreen('openTaskWindow', store, id),
        }),
        id,
      ),
    );
    const more = due.length - rows.length;
    if (more > 0) rows.push(buildElement('p', { class: 'planned-none' }, `and ${more} more`));
    lists.push(dateList('Deadlines', rows, 'Nothing due in these weeks.'));
  }
  return lists;
}
