import './planned-card.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { isUnderWindow } from '#foundation/ui/windows.ts';
import { makeTickMark } from '#tasks/row/tick-marks.ts';
import {
  plannedCountdownEnd,
  plannedCountdownState,
  startPlannedCountdown,
  stayWithPlan,
  stopPlannedCountdown,
} from './planned-countdown.ts';

const tickMs = 250;

const secondsLeft = () => Math.max(0, Math.ceil((plannedCountdownEnd() - Date.now()) / 1000));

/** Whether a new countdown has to start: there is none, or the last one ran out while the card wasn't shown. */
function isCountDue(): boolean {
  const state = plannedCountdownState();
  return state === 'off' || (state === 'count' && secondsLeft() === 0);
}

/**
 * The card that confirms a finished plan. It opens Today after a few seconds, unless the person stays. A redraw doesn't
 * restart the countdown.
 */
export function renderPlannedCard(goToday: () => void, onStay?: () => void): HTMLElement {
  if (isCountDue()) startPlannedCountdown();

  const leave = () => {
    stopPlannedCountdown();
    goToday();
  };
  const countdown = buildElement('p', { class: 'planned-countdown', role: 'timer' });
  const stay = makeButton(
    'mini-btn',
    () => {
      stayWithPlan();
      show();
      onStay?.();
    },
    'Stay here',
  );
  const card = makeDiv(
    'planned-card',
    makeDiv('planned-ring', makeTickMark()),
    buildElement('h2', null, 'Planned'),
    makeDiv('planned-ways', makeButton('mini-btn is-main', leave, 'Go to Today'), stay),
    countdown,
  );

  const show = () => {
    const isCounting = plannedCountdownState() === 'count';
    countdown.textContent = isCounting ? `Going to Today in ${secondsLeft()}` : '';
    stay.hidden = !isCounting;
  };
  show();
  const timer = setInterval(() => {
    if (!card.isConnected) clearInterval(timer);
    else if (plannedCountdownState() !== 'count') {
      clearInterval(timer);
      show();
    } else if (isUnderWindow(card)) {
      // Opening Today would close the window, with what is being written in it.
      startPlannedCountdown();
    } else if (secondsLeft() === 0) {
      clearInterval(timer);
      leave();
    } else show();
  }, tickMs);
  return card;
}

/** Opens a sheet that confirms a finished plan. */
export function openPlannedSheet(goToday: () => void): void {
  startPlannedCountdown();
  const card = renderPlannedCard(
    () => {
      close();
      goToday();
    },
    () => close(),
  );
  const close = openSheet({
    kind: 'planned-back',
    head: '',
    body: card,
    onClose: () => {
      stopPlannedCountdown();
    },
  });
  card.querySelector('button')?.focus();
}
