import { minutesNow } from '#foundation/dates.ts';
import { Remembered } from '#foundation/reads.ts';
import type { SavedFocusSession } from '#plan/document/settings-types.ts';
import { focusSession, focusStatusText } from '#plan/planning/focus-session.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { clockNow, dropEndedSession } from './session-changes.ts';

/** The minute of the day as focus mode shows it: what was drawn for one is drawn anew in the next. */
export const shownMinute = new Remembered(0);

/** Whether the session is shown as one whose time is over. */
export const isShownOver = new Remembered(false);

/** Marks the texts that say how the session stands. */
export const statusMark = 'data-focus-status';

type Listener = (session: SavedFocusSession | undefined) => void;

const listeners = new Set<Listener>();
let timer: ReturnType<typeof setInterval> | undefined;
let followed: PlanStore | undefined;

/** Tells of every second of a session, and of its end. */
export function onFocusTick(listener: Listener): void {
  listeners.add(listener);
}

/** Has what is drawn from now on go by this moment. */
export function noteMoment(session: SavedFocusSession | undefined): void {
  shownMinute.value = minutesNow();
  isShownOver.value = session !== undefined && clockNow(session).isOver;
}

function stop(): void {
  clearInterval(timer);
  timer = undefined;
}

function tick(): void {
  const session = followed && focusSession(followed.data);
  noteMoment(session);
  if (session) {
    const text = focusStatusText(clockNow(session));
    for (const status of document.querySelectorAll(`[${statusMark}]`)) status.textContent = text;
  } else {
    stop();
    if (followed) dropEndedSession(followed);
  }
  for (const listener of listeners) listener(session);
}

/** Keeps what shows the session up to date until there is none any more. Only texts change, not what holds them. */
export function followFocusSession(store: PlanStore): void {
  if (store !== followed) stop();
  followed = store;
  timer ??= setInterval(tick, 1000);
}
