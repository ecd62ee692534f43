import './week-planner.css';
import { readShownDays } from '#calendar/read-shown-days.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNumber, shortDateLabel, todayKey, weekDates } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { isWeekPlanned } from '#plan/planning/planned-periods.ts';
import { finishButton } from '#planning/day/finish-button.ts';
import { planForDay } from '#planning/decisions/decide.ts';
import { renderSuggestionTabs } from '#planning/decisions/suggestion-tabs.ts';
import { markWeekPlanned, unmarkWeekPlanned } from '#planning/mark-planned.ts';
import { renderPlanRange } from '#planning/plan-range.ts';
import { openPlannedSheet } from '#planning/planned-card.ts';
import { plannerCard } from '#planning/planner-card.ts';
import { plannedWeekStart, setWeekPlanState, weekPlanState } from '#planning/planner-state.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { setPlannerTab } from '#shell/planner-tab.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderPlannedColumn } from './planned-column.ts';
import { renderWeekDays } from './week-days.ts';
import { renderWeekLayoutToggle, weekLayout } from './week-layout.ts';

const habitChoices = [
  ['none', 'No habits'],
  ['pinned', 'Priority Pin habits'],
  ['all', 'All habits'],
] as const;

function rangeText(first: DayKey, last: DayKey): string {
  const isOneMonth = first.slice(0, 7) === last.slice(0, 7);
  return `${shortDateLabel(first)} – ${isOneMonth ? dayNumber(last) : shortDateLabel(last)}`;
}

function habitSelect(store: PlanStore): HTMLElement {
  const select = buildElement(
    'select',
    { class: 'cmp-input plan-habits', 'aria-label': 'Habits' },
    habitChoices.map(([value, label]) => buildElement('option', { value }, label)),
  );
  select.value = store.data.settings.weekPlanHabits ?? 'none';
  select.addEventListener('change', () => {
    store.updateSettings({ weekPlanHabits: select.value });
  });
  return select;
}

/** Plans a week: its days, the planned tasks, and the suggestions. */
export function renderWeekPlanner(store: PlanStore, hooks: ShellHooks): HTMLElement {
  const state = weekPlanState();
  const start = plannedWeekStart(state);
  const days = weekDates(start);
  const last = addDays(start, 6);
  readShownDays(store, days);
  const layout = weekLayout();
  const goBy = (weeks: number) => {
    setWeekPlanState({ ...state, week: addDays(start, weeks * 7) });
  };
  const move = (taskId: string) => {
    const today = todayKey();
    const day = days.find((each) => each >= today) ?? start;
    planForDay(store, taskId, day, `Put in the week of ${shortDateLabel(start)}`);
  };
  const close = () => setPlannerTab('today');
  const finish = () => {
    markWeekPlanned(store, state);
    openPlannedSheet(() => hooks.go('today'));
  };
  const closeButton = makeButton('icon-btn', close, '×');
  closeButton.setAttribute('aria-label', 'Close');
  return makeDiv(
    'week-planner',
    makeDiv(
      'week-planner-head wrap-row',
      buildElement('h2', {}, 'Plan the week'),
      renderPlanRange(
        rangeText(start, last),
        { label: 'Previous week', go: () => goBy(-1) },
        { label: 'Next week', go: () => goBy(1) },
      ),
      layout === 'column' && habitSelect(store),
      finishButton('plan-done mini-btn is-main', isWeekPlanned(store.data, start), finish, () =>
        unmarkWeekPlanned(store, state),
      ),
      closeButton,
    ),
    makeDiv(
      'plan-columns',
      plannerCard(
        'week-calendar',
        'Calendar',
        renderWeekLayoutToggle(),
        renderWeekDays(layout, store, days, hooks),
      ),
      part('planned', () =>
        renderPlannedColumn(store, {
          view: 'week',
          first: start,
          last,
          title: 'Planned for this week',
        }),
      ),
      renderSuggestionTabs(store, hooks, {
        day: todayKey(),
        view: 'week',
        span: [start, last],
        move: { label: 'Move to this week', run: move },
      }),
    ),
  );
}
