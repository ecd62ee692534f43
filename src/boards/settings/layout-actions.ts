import { boardState } from '#boards/board-state.ts';
import { editableLayoutFor } from '#boards/header/page-subject.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { isEmptyFilter } from '#plan/rules/task-filter.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * The button that opens or closes the filter above a page. It is highlighted while the page has a filter. `leave` is
 * called to close what would cover the filter.
 */
export function filterButton(
  layout: Dashboard | null | undefined,
  title: string,
  layoutId: () => string,
  leave: () => void = () => {},
): HTMLButtonElement {
  const isOn = !isEmptyFilter(layout?.lens);
  const button = makeButton(
    isOn ? 'mini-btn on' : 'mini-btn',
    () => {
      const id = layoutId();
      const isToOpen = boardState.filterPanelFor !== id;
      boardState.filterPanelFor = isToOpen ? id : undefined;
      if (isToOpen) leave();
    },
    isOn ? 'Filtered' : 'Filter',
  );
  button.title = title;
  return button;
}

/** The actions for the layout of a page as a whole: filtering it, and restoring the default layout. */
export function layoutActions(store: PlanStore, target: string, leave: () => void): HTMLElement {
  const standard = store.defaultLayout(target);
  const picked = store.pickedLayout(target);
  const reset = () => {
    store.batch('Deleted the view', () => {
      if (picked && picked !== standard?.id) store.setActiveLayout(target, null);
      store.resetDefaultLayout(target);
    });
    undoToast(store, 'Reset the page');
  };
  return makeDiv(
    'layout-actions',
    filterButton(
      store.activeLayout(target),
      'Narrow everything on this layout.',
      () => editableLayoutFor(store, target).id,
      leave,
    ),
    (standard || picked) &&
      confirmButton({
        label: 'Reset',
        confirm: 'Put the built-in page back',
        title:
          'Throws away your arrangement of this page and restores the one Orvane ships. No task, note or goal is touched.',
        onConfirm: reset,
        key: `reset-layout:${target}`,
      }),
  );
}
