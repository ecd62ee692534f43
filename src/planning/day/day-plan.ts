import './day-plan.css';
import { zoneHintRibbon } from '#calendar/zones/zone-hint-ribbon.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { isToday } from '#foundation/dates.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { plannerTabShown, planViewConfig } from '#plan/planning/planner-prefs.ts';
import { renderSuggestionTabs } from '#planning/decisions/suggestion-tabs.ts';
import { plannerCard } from '#planning/planner-card.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { dayHabitPlanForView, renderSuggestedHabits } from './day-habits.ts';
import { renderDayHours } from './day-hours.ts';
import { renderPlannedDay } from './planned-day.ts';

function renderCalendar(store: PlanStore, day: DayKey): HTMLElement {
  return plannerCard(
    'day-calendar',
    'Calendar',
    undefined,
    part('zone hint', () => zoneHintRibbon(store, day)),
    renderDayHours(store, day, { row: 40, endHour: 23 }),
  );
}

function renderHabitOffers(store: PlanStore, day: DayKey): HTMLElement | undefined {
  if (!plannerTabShown(store.data, 'habits')) return undefined;
  const { suggested } = dayHabitPlanForView(store.data, planViewConfig(store.data, 'today'), day);
  if (suggested.length === 0) return undefined;
  return plannerCard('', 'Suggested habits', undefined, renderSuggestedHabits(store, suggested, day));
}

/** Plans one day: its hours, the tasks planned for it, and the suggestions. */
export function renderDayPlan(store: PlanStore, day: DayKey, hooks: ShellHooks): HTMLElement {
  return makeDiv(
    'day-plan',
    part(`calendar ${day}`, () => renderCalendar(store, day)),
    part('planned', () => renderPlannedDay(store, day, hooks)),
    makeDiv(
      'day-offers',
      renderSuggestionTabs(store, hooks, { day, view: isToday(day) ? 'today' : 'tomorrow' }),
      part('offered habits', () => renderHabitOffers(store, day)),
    ),
  );
}
