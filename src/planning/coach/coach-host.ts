import './coach-host.css';
import { isDockOpen, openDock } from '#assistant/chat/dock.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { closeCoachPopup, isCoachPopupOpen, openCoachPopup } from '#planning/coach-state.ts';
import { registerFollowedWindow } from '#planning/followed-window.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { assistantName, assistantOffered } from '#shell/assistant-offered.ts';
import { registerLayer } from '#shell/layers.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { renderAskBox } from './ask-box.ts';
import { renderCoachBody } from './coach-body.ts';
import { currentCoachCards } from './current-cards.ts';

function renderPopup(context: PlanningContext, close: () => void): HTMLElement {
  const { data } = context.store;
  const name = assistantName(data);
  const closeButton = makeButton('icon-btn', close, '×');
  closeButton.ariaLabel = 'Close Assistant';
  return makeDiv(
    'coach-pop-in',
    buildElement(
      'header',
      { class: 'coach-pop-head' },
      buildIcon(iconPaths.assistant, 16),
      buildElement('h2', null, name),
      closeButton,
    ),
    assistantOffered(data) && renderAskBox(close),
    renderCoachBody(context),
  );
}

const buttonClass = 'coach-button';

/** Shows or updates the coach's button in the corner of every page. A phone has a tab instead. */
function drawCoachButton({ store, current }: ShellCore): void {
  const shown = document.querySelector<HTMLElement>(`.${buttonClass}`);
  if (store.data.settings.coachButtonHidden || current === 'chat' || isPhoneWidth()) {
    shown?.remove();
    return;
  }
  const name = assistantName(store.data);
  const count = currentCoachCards(store).length;
  const label = count > 0 ? `${name}, ${plural(count, 'suggestion')}` : name;
  const expanded = String(isCoachPopupOpen() || isDockOpen());
  if (shown?.ariaLabel === label && shown.ariaExpanded === expanded) return;

  // The button opens one of two windows. If the Assistant's conversation is open, it closes that instead of covering
  // it.
  const press = () => {
    if (isDockOpen()) openDock(false);
    else openCoachPopup();
  };
  const button = shown ?? makeButton(buttonClass, press, buildIcon(iconPaths.assistant, 18), makeSpan(''));
  button.ariaLabel = label;
  button.ariaExpanded = expanded;
  button.classList.toggle('has-dot', count > 0);
  const word = button.querySelector('span');
  if (word) word.textContent = name;
  if (!shown) document.body.append(button);
}

registerLayer(({ store }) => {
  // The button may have been hidden on another device.
  if (store.data.settings.coachButtonHidden) closeCoachPopup();
});
registerFollowedWindow({
  backdrop: 'coach-pop',
  card: 'coach-pop-card',
  label: ({ store }) => assistantName(store.data),
  isOpen: isCoachPopupOpen,
  close: closeCoachPopup,
  draw: renderPopup,
});
registerLayer(drawCoachButton);
