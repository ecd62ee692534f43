import './planned-day.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { isToday } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { nearPart } from '#foundation/ui/parts.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import type { Task } from '#plan/document/task-types.ts';
import { longDayWord } from '#plan/planning/day-words.ts';
import { plannerTabShown, planViewConfig } from '#plan/planning/planner-prefs.ts';
import { dayPlanOf } from '#plan/planning/suggestions.ts';
import { plannerCard } from '#planning/planner-card.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import { dayAddBar } from './day-add-bar.ts';
import { dayHabitPlanForView, renderHabitRows } from './day-habits.ts';
import { autoScheduleButton, takeOffButton } from './day-times.ts';
import { renderMoveChips } from './move-chips.ts';
import { plannedFilter, plannedFilterToggle } from './planned-filter.ts';
import { renderDoneTask, renderPlannedTask } from './planned-task.ts';

// Sections below the first screen are drawn only when they come near. These are the number of tasks on that screen, and
// the estimated heights of the sections.
const rowsInSight = 12;
const usualTaskPx = 56;
const usualHabitsPx = 200;

/** Whether the menu with more actions for the day's tasks is open. */
const isMenuOpen = new Signal(false);

const section = (title: string, count: number | undefined, ...content: Child[]) =>
  buildElement(
    'section',
    { class: 'planned-section', 'aria-label': title },
    buildElement('h3', null, count === undefined ? title : `${title} · ${count}`),
    content,
  );

/** Shows how many of the day's open tasks have a time. */
function timedBar(open: readonly Task[]): HTMLElement {
  const timed = open.filter(({ scheduledStart }) => scheduledStart).length;
  return makeDiv(
    'planned-progress',
    progressBar(timed / open.length),
    makeSpan('', `${timed} of ${open.length} on the calendar`),
  );
}

/** The day's open tasks: first those without a time, then those with one. Pinned tasks are on top. */
function taskLists(store: PlanStore, day: DayKey, open: readonly Task[]): Child {
  const shown = plannedFilter(isToday(day) ? 'today' : 'tomorrow');
  const rows = [
    ...open.filter(({ starred }) => starred),
    ...(shown === 'pinned' ? [] : open.filter(({ starred }) => !starred)),
  ];
  const takeDrops = (list: HTMLElement) => {
    bindDropTarget(list, {
      kind: 'task',
      accepts: ({ id }) => recordById(store.data.tasks, id)?.scheduledFor !== day,
      drop: ({ id }) => store.moveToDay([id], day),
    });
    return list;
  };
  const listOf = (title: string, tasks: readonly Task[]) => {
    const rows = drawStretches(title, tasks, (some) =>
      some.map((task) => renderPlannedTask(store, task, day)),
    );
    return section(title, tasks.length, takeDrops(makeDiv('planned-tasks', rows)));
  };
  if (rows.length === 0) return takeDrops(makeDiv('planned-tasks planner-none', 'None'));
  const untimed = rows.filter(({ scheduledStart }) => !scheduledStart);
  const timed = rows.filter(({ scheduledStart }) => scheduledStart);
  return [
    untimed.length > 0 && listOf('Still to schedule', untimed),
    timed.length > 0 &&
      nearPart(
        'timed',
        untimed.length <= rowsInSight,
        () => listOf('On the calendar', timed),
        () => buildElement('div', { style: { height: `${timed.length * usualTaskPx}px` } }),
      ),
  ];
}

/** The card with the tasks and habits that are planned for a day, and the done tasks. */
export function renderPlannedDay(
  store: PlanStore,
  day: DayKey,
  hooks: Pick<ShellHooks, 'toast'>,
): HTMLElement {
  const { data } = store;
  const config = planViewConfig(data, 'today');
  const { day: tasks } = dayPlanOf(data, config, day);
  const open = tasks.filter(({ status }) => status === 'open');
  const done = tasks.filter(({ status }) => status === 'done');
  const isOpen = isMenuOpen.value;
  const more = buildElement(
    'button',
    {
      class: isOpen ? 'icon-btn on' : 'icon-btn',
      type: 'button',
      'aria-label': 'More',
      'aria-expanded': String(isOpen),
      onClick: () => {
        isMenuOpen.value = !isOpen;
      },
    },
    '⋯',
  );
  const card = plannerCard(
    'planned-day',
    `Planned for ${longDayWord(day)}`,
    [autoScheduleButton(store, day, open, hooks), more],
    isOpen && makeDiv('planned-menu', takeOffButton(store, day, open)),
    dayAddBar(store, day),
    plannedFilterToggle(isToday(day) ? 'today' : 'tomorrow'),
    open.length > 0 && timedBar(open),
    taskLists(store, day, open),
    plannerTabShown(data, 'habits') &&
      nearPart(
        'habits',
        open.length <= rowsInSight,
        () =>
          section(
            'Habits',
            undefined,
            renderHabitRows(store, dayHabitPlanForView(data, config, day).day, day),
          ),
        () => buildElement('div', { style: { height: `${usualHabitsPx}px` } }),
      ),
    renderMoveChips(store, day),
    done.length > 0 &&
      section(
        isToday(day) ? 'Done today' : 'Done',
        undefined,
        buildElement(
          'ul',
          null,
          done.map((task) => renderDoneTask(store, task)),
        ),
      ),
  );
  // The calendar beside this card shows some of the same tasks. With this, the focus stays in the card after a redraw.
  card.dataset.record = `day:${day}`;
  return card;
}
