import { minutesNow } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import type { SavedFocusSession } from '#plan/document/settings-types.ts';
import { focusSession, focusStatusText } from '#plan/planning/focus-session.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { clockNow, dropEndedSession } from './session-changes.ts';

/** The current minute of the day. What shows it is redrawn when it changes. */
export const shownMinute = new Signal(0);

/** Whether the session has run over its time. */
export const isShownOver = new Signal(false);

/** The attribute of texts that show the state of the session. They are updated every second without a redraw. */
export const statusMark = 'data-focus-status';

type Listener = (session: SavedFocusSession | undefined) => void;

const listeners = new Set<Listener>();
let timer: ReturnType<typeof setInterval> | undefined;
let followed: PlanStore | undefined;

/** Calls a listener every second of a session, and when it has ended. */
export function onFocusTick(listener: Listener): void {
  listeners.add(listener);
}

/** Updates the current minute and whether the session is over its time. */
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

/**
 * Updates everything that shows the session every second, until the session ends. Only texts change, so that nothing is
 * redrawn.
 */
export function followFocusSession(store: PlanStore): void {
  if (store !== followed) stop();
  followed = store;
  timer ??= setInterval(tick, 1000);
}

/** Follows the session that the plan has when the page starts. If it ended with its day or its task, it is removed. */
export function followStoredSession(store: PlanStore): void {
  if (store.data.settings.focusSession) followFocusSession(store);
}
