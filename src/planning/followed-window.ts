import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { giveFocusBack } from '#foundation/ui/focus.ts';
import { keepFilled, placeChildren } from '#foundation/ui/parts.ts';
import { openWindow } from '#foundation/ui/windows.ts';
import { registerLayer } from '#shell/layers.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanningContext } from './planning-context.ts';

/** A window over the page that is open as long as `isOpen` returns true, whoever changes that state. */
export interface FollowedWindow {
  /** The classes of the backdrop and of the window itself. */
  readonly backdrop: string;
  readonly card: string;
  readonly label: (context: PlanningContext) => string;
  readonly isOpen: () => boolean;
  /** Changes the state so that `isOpen` returns false. The next redraw removes the window. */
  readonly close: () => void;
  readonly draw: (context: PlanningContext, close: () => void) => HTMLElement;
}

function show(
  { backdrop: backdropClass, card, label, close, draw }: FollowedWindow,
  context: PlanningContext,
): (isPageLeft: boolean) => void {
  const dialog = buildElement('div', {
    class: card,
    role: 'dialog',
    'aria-modal': 'true',
    'aria-label': label(context),
    tabIndex: -1,
  });
  let isPageLeft = false;
  const opened = openWindow({
    box: dialog,
    backdrop: makeDiv(backdropClass, dialog),
    onLeave: close,
    // After a move to another page, the focus belongs to that page.
    returnFocus: (opener) => giveFocusBack(isPageLeft ? undefined : opener),
  });
  keepFilled(dialog, () => placeChildren(dialog, [draw(context, close)]));
  return (isLeft) => {
    isPageLeft = isLeft;
    opened.close();
  };
}

/** Registers a window. It is opened and closed whenever the layers of the page are drawn. */
export function registerFollowedWindow(window: FollowedWindow): void {
  let takeAway: ((isPageLeft: boolean) => void) | undefined;
  const hide = (isPageLeft = false) => {
    const last = takeAway;
    takeAway = undefined;
    last?.(isPageLeft);
  };
  registerLayer(({ store, go }) => {
    if (window.isOpen()) takeAway ??= show(window, { store, go });
    else hide();
  });
  onLeavePage(
    () => {
      window.close();
      hide(true);
    },
    (from, to) => from.page !== to.page,
  );
  // A sign-in page or another gate draws no layers, so the window has to be removed here.
  onLeavePage(() => {
    window.close();
    hide();
  });
}
