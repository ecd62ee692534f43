import { googleClient } from '#cloud/google/calendar-client.ts';
import { minutesNow, thisHour, todayKey } from '#foundation/dates.ts';
import { type CoachCard, type CoachContext, liveCoachCards } from '#plan/planning/coach-cards.ts';
import { hasScreen } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the current suggestions depend on, besides the plan. Some of them only fit certain hours. */
export function coachContextNow(store: PlanStore): CoachContext {
  return {
    day: todayKey(),
    minutes: minutesNow(thisHour()),
    google: Boolean(store.data.calendar.connectedAs),
  };
}

// Some suggestions need a screen or an account that isn't always there.
const needs: Readonly<Record<string, () => boolean>> = {
  pillars: () => hasScreen('pillars'),
  vision: () => hasScreen('vision'),
  google: () => googleClient().isConfigured(),
};

/** Whether the person can use a kind of suggestion here. */
export function isKindPossible(kind: string): boolean {
  return needs[kind]?.() ?? true;
}

/** The current suggestions. */
export function currentCoachCards(store: PlanStore): CoachCard[] {
  return liveCoachCards(store.data, coachContextNow(store)).filter(({ kind }) => isKindPossible(kind));
}
