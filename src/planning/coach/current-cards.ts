import { googleClient } from '#cloud/google/calendar-client.ts';
import { minutesNow, todayKey } from '#foundation/dates.ts';
import { Remembered } from '#foundation/reads.ts';
import { type CoachCard, type CoachContext, liveCoachCards } from '#plan/planning/coach-cards.ts';
import { hasScreen } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

const hourNow = () => Math.floor(minutesNow() / 60);

/** The hour for which suggestions are drawn: what fits one may be out of place in the next. */
const shownHour = new Remembered(hourNow());

/** Has suggestions go by the present hour. */
export function noteHour(): void {
  shownHour.value = hourNow();
}

// A page may stand open overnight, and nothing else of it changes in the morning.
setInterval(noteHour, 60_000);

/** What suggestions go by at this moment. */
export function coachContextNow(store: PlanStore): CoachContext {
  return { day: todayKey(), minutes: shownHour.value * 60, google: Boolean(store.calendar.connectedAs) };
}

// What some kinds of suggestions lead to is not there for everybody.
const needs: Readonly<Record<string, () => boolean>> = {
  pillars: () => hasScreen('pillars'),
  vision: () => hasScreen('vision'),
  google: () => googleClient().isConfigured(),
};

/** Whether a kind of suggestion leads anywhere here. */
export function isKindPossible(kind: string): boolean {
  return needs[kind]?.() ?? true;
}

/** What is suggested now. */
export function currentCoachCards(store: PlanStore): CoachCard[] {
  return liveCoachCards(store.data, coachContextNow(store)).filter(({ kind }) => isKindPossible(kind));
}
