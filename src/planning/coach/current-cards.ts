import { googleClient } from '#cloud/google/calendar-client.ts';
import { minutesNow, todayKey } from '#foundation/dates.ts';
import { type CoachCard, type CoachContext, liveCoachCards } from '#plan/planning/coach-cards.ts';
import { hasScreen } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What suggestions go by at this moment. */
export function coachContextNow(store: PlanStore): CoachContext {
  return { day: todayKey(), minutes: minutesNow(), google: Boolean(store.calendar.connectedAs) };
}

/** Whether a suggestion leads anywhere here. */
function isPossible({ kind, action }: CoachCard, { google }: CoachContext): boolean {
  // Lists can't be linked to Google Tasks: there is nothing to do once the calendar is connected.
  if (kind === 'google') return !google && googleClient().isConfigured();
  return action.kind !== 'go' || hasScreen(action.view);
}

/** What is suggested now. */
export function currentCoachCards(store: PlanStore): CoachCard[] {
  const context = coachContextNow(store);
  return liveCoachCards(store.data, context).filter((card) => isPossible(card, context));
}
