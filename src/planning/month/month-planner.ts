import './month-planner.css';
import { readShownDays } from '#calendar/read-shown-days.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, shortDateLabel, todayKey, weekStart } from '#foundation/dates.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import type { MonthFilter } from '#plan/planning/month-items.ts';
import { plannedFilter } from '#planning/day/planned-filter.ts';
import { planForDay } from '#planning/decisions/decide.ts';
import { openDateField } from '#planning/decisions/decision-chips.ts';
import { renderSuggestionTabs } from '#planning/decisions/suggestion-tabs.ts';
import { keepScrolled } from '#planning/keep-scrolled.ts';
import { renderPlanRange } from '#planning/plan-range.ts';
import { monthWindowStart } from '#planning/planner-state.ts';
import { renderPlannedColumn } from '#planning/week/planned-column.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderMonthDates } from './month-dates.ts';
import { type MonthWindow, renderMonthDays } from './month-days.ts';
import { readMonthPlannerPrefs, saveMonthPlannerPrefs } from './month-prefs.ts';

const windowDays = 35;

interface Toggle {
  readonly label: string;
  readonly isOn: (prefs: MonthFilter) => boolean;
  readonly flip: (prefs: MonthFilter) => Partial<MonthFilter>;
}

const toggles: readonly Toggle[] = [
  {
    label: 'All-day & pinned events',
    isOn: ({ events }) => events === 'key' || events === 'all',
    flip: ({ events }) => ({ events: events === 'none' || events === 'pinned' ? 'key' : 'none' }),
  },
  {
    label: 'All events',
    isOn: ({ events }) => events === 'all',
    flip: ({ events }) => ({ events: events === 'all' ? 'key' : 'all' }),
  },
  {
    label: 'Priority Pin habits',
    isOn: ({ habits }) => habits !== 'none',
    flip: ({ habits }) => ({ habits: habits === 'none' ? 'pinned' : 'none' }),
  },
  {
    label: 'All habits',
    isOn: ({ habits }) => habits === 'all',
    flip: ({ habits }) => ({ habits: habits === 'all' ? 'pinned' : 'all' }),
  },
  {
    label: 'Goals & milestones',
    isOn: ({ goals }) => goals !== 'none',
    flip: ({ goals }) => ({ goals: goals === 'none' ? 'both' : 'none' }),
  },
  {
    label: 'Deadlines',
    isOn: ({ deadlines }) => deadlines,
    flip: ({ deadlines }) => ({ deadlines: !deadlines }),
  },
];

function renderHead({ first, last }: MonthWindow): HTMLElement {
  const now = weekStart(todayKey());
  const isNow = monthWindowStart.value === undefined;
  const goTo = (start: DayKey) => {
    monthWindowStart.value = start > now ? start : undefined;
  };
  const prefs = readMonthPlannerPrefs();
  const shows = buildElement(
    'div',
    { class: 'month-shows wrap-row', role: 'group', 'aria-label': 'Show' },
    makeSpan('month-shows-label', 'Show'),
    toggles.map(({ label, isOn, flip }) =>
      buildElement(
        'button',
        {
          class: isOn(prefs) ? 'mini-btn on' : 'mini-btn',
          type: 'button',
          'aria-pressed': String(isOn(prefs)),
          onClick: () => {
            saveMonthPlannerPrefs({ ...prefs, ...flip(prefs) });
          },
        },
        label,
      ),
    ),
  );
  keepScrolled('shows', shows);
  return makeDiv(
    'month-planner-head wrap-row',
    renderPlanRange(
      isNow ? 'Next 5 weeks' : `${shortDateLabel(first)} – ${shortDateLabel(last)}`,
      { label: 'Previous five weeks', go: isNow ? undefined : () => goTo(addDays(first, -windowDays)) },
      { label: 'Next five weeks', go: () => goTo(addDays(first, windowDays)) },
    ),
    shows,
  );
}

/** Plans the next five weeks: their days, the planned tasks, and the suggestions. */
export function renderMonthPlanner(store: PlanStore, hooks: ShellHooks): HTMLElement {
  const first = monthWindowStart.value ?? weekStart(todayKey());
  const last = addDays(first, windowDays - 1);
  readShownDays(store, [first, last]);
  // The days and the list beside them show the same tasks.
  const filter: MonthFilter = {
    ...readMonthPlannerPrefs(),
    tasks: plannedFilter('month') === 'all' ? 'all' : 'key',
  };
  const shown: MonthWindow = { store, first, last, filter };
  return makeDiv(
    'month-planner',
    renderHead(shown),
    makeDiv(
      'plan-columns',
      part('days', () => renderMonthDays(shown)),
      part('planned', () =>
        renderPlannedColumn(store, {
          view: 'month',
          first,
          last,
          title: 'Planned for this month',
          below: renderMonthDates(shown),
        }),
      ),
      renderSuggestionTabs(store, hooks, {
        day: todayKey(),
        view: 'month',
        span: [first, last],
        move: {
          label: 'Pick a day',
          run: (id, button) => openDateField(button, (day) => planForDay(store, id, day)),
        },
      }),
    ),
  );
}
