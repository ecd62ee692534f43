import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { effect, placeChildren } from '#foundation/ui/parts.ts';
import { type OpenWindow, openWindow } from '#foundation/ui/windows.ts';
import { registerLayer } from '#shell/layers.ts';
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

/** Registers a window. It is opened and closed whenever the layers of the page are drawn. */
export function registerFollowedWindow(window: FollowedWindow): void {
  let opened: OpenWindow | undefined;
  const open = (context: PlanningContext) => {
    const dialog = buildElement('div', {
      class: window.card,
      role: 'dialog',
      'aria-modal': 'true',
      'aria-label': window.label(context),
      tabIndex: -1,
    });
    opened = openWindow({
      box: dialog,
      backdrop: makeDiv(window.backdrop, dialog),
      onClose: window.close,
    });
    effect(dialog, () => placeChildren(dialog, [window.draw(context, window.close)]));
  };
  registerLayer(({ store, go }) => {
    if (!window.isOpen()) opened?.close();
    else if (!opened?.isOpen) open({ store, go });
  });
}
