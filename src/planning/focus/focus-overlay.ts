import './focus-overlay.css';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { focusSession } from '#plan/planning/focus-session.ts';
import { registerFollowedWindow } from '#planning/followed-window.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { registerLayer } from '#shell/layers.ts';
import { renderDoneScreen } from './done-screen.ts';
import { focusedLast, focusScreen } from './focus-state.ts';
import { followFocusSession, noteMoment, onFocusTick } from './focus-ticker.ts';
import { renderPickScreen } from './pick-screen.ts';
import { renderRunScreen, showClock } from './run-screen.ts';

function renderFocusMode(context: PlanningContext, close: () => void): HTMLElement {
  const session = focusSession(context.store.data);
  if (session) followFocusSession(context.store);
  const closeButton = makeButton('icon-btn fm-close', close, '×');
  closeButton.title = session ? 'Hide (the session keeps running)' : 'Close';
  closeButton.ariaLabel = closeButton.title;
  const isRunning = session && focusScreen.value === 'run';
  const render = focusScreen.value === 'done' ? renderDoneScreen : renderPickScreen;
  return makeDiv(
    'fm-in',
    closeButton,
    isRunning ? renderRunScreen(context, session) : render(context, close),
  );
}

registerLayer(({ store }) => {
  if (focusScreen.value) noteMoment(focusSession(store.data));
});
registerFollowedWindow({
  backdrop: 'key-sheet-back fm',
  card: 'key-sheet fm-card',
  label: () => 'Focus mode',
  isOpen: () => focusScreen.value !== undefined,
  close() {
    focusScreen.value = undefined;
    focusedLast.value = undefined;
  },
  draw: renderFocusMode,
});

onFocusTick((session) => {
  if (session) showClock(session);
});
