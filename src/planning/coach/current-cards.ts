import { googleClient } from '#cloud/google/calendar-client.ts';
import { minutesNow, todayKey } from '#foundation/dates.ts';
import { Remembered } from '#foundation/reads.ts';
import { type CoachCard, type CoachContext, liveCoachCards } from '#plan/planning/coach-cards.ts';
import { hasScreen } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

const hourNow = () => Math.floor(minutesNow() / 60);

/** The hour for which suggestions are drawn. Some suggestions only fit certain hours. */
const shownHour = new Remembered(hourNow());

/** Updates the hour, which redraws the suggestions if it has changed. */
export function noteHour(): void {
  shownHour.value = hourNow();
}

// A page may stand open overnight, and nothing else in it changes in the morning.
setInterval(noteHour, 60_000);

/** What the current suggestions depend on, besides the plan. */
export function coachContextNow(store: PlanStore): CoachContext {
  return { day: todayKey(), minutes: shownHour.value * 60, google: Boolean(store.calendar.connectedAs) };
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
