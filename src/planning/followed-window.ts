import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { giveFocusBack, holdTab, noteOpener } from '#foundation/ui/focus.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';
import { Screen } from '#foundation/ui/parts.ts';
import { onPressBeside } from '#foundation/ui/pointer-press.ts';
import { onLeavePage } from '#shell/cells.ts';
import { registerLayer } from '#shell/layers.ts';
import type { PlanningContext } from './planning-context.ts';

/** A window that lies over the page for as long as what it goes by says so. */
export interface FollowedWindow {
  /** The classes of what it lies on, and its own. */
  readonly backdrop: string;
  readonly card: string;
  readonly label: (context: PlanningContext) => string;
  readonly isOpen: () => boolean;
  /** Has it closed from the next drawing on. */
  readonly close: () => void;
  readonly draw: (context: PlanningContext, close: () => void) => HTMLElement;
}

interface Shown {
  refresh(): void;
  takeAway(isPageLeft: boolean): void;
}

function show(
  { backdrop: backdropClass, card, label, close: closeSoon, draw }: FollowedWindow,
  context: PlanningContext,
): Shown {
  const opener = noteOpener();
  const close = () => {
    closeSoon();
    context.rerender();
  };
  const dialog = buildElement('div', {
    class: card,
    role: 'dialog',
    'aria-modal': 'true',
    'aria-label': label(context),
    tabIndex: -1,
  });
  const backdrop = makeDiv(backdropClass, dialog);
  onPressBeside(backdrop, close);
  const listening = new AbortController();
  const onKey = (event: KeyboardEvent) => {
    // Keys belong to what was opened last.
    if ([...document.querySelectorAll('[aria-modal="true"]')].at(-1) !== dialog) return;
    holdTab(dialog, event);
    if (event.key !== 'Escape' || event.isComposing) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    close();
  };
  document.addEventListener('keydown', onKey, { capture: true, signal: listening.signal });

  const screen = new Screen(dialog, context.rerender);
  dialog.append(screen.draw(() => draw(context, close)));
  document.body.append(backdrop);
  const releaseBack = pushOverlayHistory(close);
  dialog.focus({ preventScroll: true });
  return {
    refresh: () => void screen.refresh(),
    takeAway(isPageLeft) {
      listening.abort();
      screen.end();
      backdrop.remove();
      releaseBack();
      // Whoever was led to another page goes on there.
      giveFocusBack(isPageLeft ? undefined : opener);
    },
  };
}

/**
 * Registers a window that is drawn with the layers of the page: it opens, follows the plan and closes with them. Gives
 * what brings it up to date in between.
 */
export function registerFollowedWindow(window: FollowedWindow): () => void {
  let shown: Shown | undefined;
  const hide = (isPageLeft = false) => {
    const last = shown;
    shown = undefined;
    last?.takeAway(isPageLeft);
  };
  registerLayer(({ store, go, follow }) => {
    if (!window.isOpen()) hide();
    else if (shown) shown.refresh();
    else shown = show(window, { store, go, rerender: follow });
  });
  onLeavePage(
    () => {
      window.close();
      hide(true);
    },
    (from, to) => from.page !== to.page,
  );
  // A gate that comes before the plan draws no layers.
  onLeavePage(() => {
    window.close();
    hide();
  });
  return () => shown?.refresh();
}
