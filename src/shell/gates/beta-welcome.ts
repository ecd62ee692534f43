/*
 * Opens a sheet that explains the beta, unless it is already open or the store has it marked as
 * seen. Both buttons close the sheet, and its `onClose` writes the setting that stops later calls.
 */
import './beta-welcome.css';
import { isDemoHost } from '#foundation/build-settings.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { betaPill } from './brand-marks.ts';

/**
 * Serves as the kind of the sheet and as the class by which an open one is found, so both uses
 * have to match.
 */
const sheetKind = 'bn-back';

const speech =
  'M20.5 12a8 8 0 0 1-8.3 7.7 9 9 0 0 1-3.5-.7L4 20.3l1.3-4A7.4 7.4 0 0 1 4 12a8 8 0 0 1 8.3-7.7A8 8 0 0 1 20.5 12z';

const points = [
  {
    icon: iconPaths.tool,
    heading: 'We’re new and still building',
    line: 'Things may change or move, and you may run into a bug. Your tasks, notes and events stay safe through every update.',
  },
  {
    icon: speech,
    heading: 'Tell us what you think',
    line: 'What works, what doesn’t, what you wish it did. Send feedback from Help any time; we read every message.',
  },
];

/**
 * Welcomes a person and explains the beta. This happens once, on the first device. `force` also shows it in the demo.
 */
export function showBetaWelcome(
  store: PlanStore,
  openFeedback: () => void,
  makeMark: () => HTMLElement,
  force = false,
): void {
  const isOpen = document.querySelector(`.${sheetKind}`) !== null;
  // `force` lifts only the check for the demo. A welcome that was seen or is open still isn't
  // shown.
  if ((isDemoHost() && !force) || store.data.settings.betaNoticeSeen || isOpen) return;
  // `close` is assigned further down, so it is read inside the arrow function on the click.
  // Passing it directly would throw here.
  const start = makeButton('mini-btn is-main', () => close(), 'Get started');
  const sendFeedback = () => {
    close();
    openFeedback();
  };
  const close = openSheet({
    kind: sheetKind,
    head: makeDiv('bn-brand', makeMark(), betaPill()),
    body: [
      buildElement('h2', { class: 'bn-title' }, 'Welcome to the Orvane beta'),
      buildElement(
        'ul',
        { class: 'bn-points' },
        points.map(({ icon, heading, line }) =>
          buildElement(
            'li',
            null,
            buildIcon(icon, 20),
            makeDiv('', buildElement('h3', null, heading), buildElement('p', null, line)),
          ),
        ),
      ),
      makeDiv('key-sheet-foot', makeButton('mini-btn', sendFeedback, 'Send feedback'), start),
    ],
    focus: start,
    // Written on closing, so a welcome that was opened but never closed doesn't count as seen.
    onClose: () => store.updateSettings({ betaNoticeSeen: true }),
  });
}
