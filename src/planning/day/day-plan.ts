import './day-plan.css';
import { scrollingGrid } from '#calendar/grid/grid-scrolls.ts';
import { renderTimeGrid } from '#calendar/grid/time-grid.ts';
import { zoneHintRibbon } from '#calendar/zones/zone-hint-ribbon.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { isToday, minutesNow } from '#foundation/dates.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { planViewConfig } from '#plan/planning/planner-choices.ts';
import { plannerCalendarIds, plannerTabShown } from '#plan/planning/planner-prefs.ts';
import { renderSuggestionTabs } from '#planning/decisions/suggestion-tabs.ts';
import { plannerCard } from '#planning/planner-card.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { dayHabitPlanForView, renderSuggestedHabit } from './day-habits.ts';
import { renderPlannedDay } from './planned-day.ts';

const mostSuggestedHabits = 5;

function renderCalendar(store: PlanStore, day: DayKey, rerender: () => void): HTMLElement {
  const sources = plannerCalendarIds(store.data);
  return plannerCard(
    'day-calendar',
    'Calendar',
    undefined,
    part('zone hint', () => zoneHintRibbon(store, rerender, day)),
    scrollingGrid(
      renderTimeGrid(store, day, minutesNow() / 60, rerender, {
        foot: false,
        row: 48,
        startHour: 6,
        endHour: 23,
        ...(sources && { sources }),
      }),
    ),
  );
}

function renderSuggestedHabits(store: PlanStore, day: DayKey, rerender: () => void): HTMLElement | undefined {
  if (!plannerTabShown(store.data, 'habits')) return undefined;
  const { suggested } = dayHabitPlanForView(store.data, planViewConfig(store.data, 'today'), day);
  if (suggested.length === 0) return undefined;
  const cards = suggested
    .slice(0, mostSuggestedHabits)
    .map((habit) => renderSuggestedHabit(store, habit, day, rerender));
  return plannerCard(
    '',
    'Suggested habits',
    undefined,
    buildElement('ul', { class: 'suggested-habits' }, cards),
  );
}

/** A day as it is being planned: its hours, what is planned for it, and what could be. */
export function renderDayPlan(store: PlanStore, day: DayKey, hooks: ShellHooks): HTMLElement {
  const { rerender } = hooks;
  return makeDiv(
    'day-plan',
    part(`calendar ${day}`, () => renderCalendar(store, day, rerender)),
    part('planned', () => renderPlannedDay(store, day, hooks)),
    makeDiv(
      'day-offers',
      renderSuggestionTabs(store, rerender, hooks, { day, view: isToday(day) ? 'today' : 'tomorrow' }),
      part('offered habits', () => renderSuggestedHabits(store, day, rerender)),
    ),
  );
}
