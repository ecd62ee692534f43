import { boardState } from '#boards/board-state.ts';
import { latest } from '#foundation/records.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { lateLensEditor } from '#pages/rules/late-filter-editor.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The panel for the filter of a page, which applies to all tasks on it. */
export function layoutFilterPanel(store: PlanStore, layout: Dashboard): HTMLElement {
  const close = () => {
    boardState.filterPanelFor = undefined;
  };
  const editor = lateLensEditor({
    store,
    spec: { lens: layout.lens ?? {} },
    hideOrder: true,
    onChange(change) {
      const { lens } = change({ lens: latest(store.data.dashboards, layout).lens ?? {} });
      store.updateDashboard(layout.id, { lens });
    },
  });
  return makeDiv('page-filter', editor, makeDiv('page-filter-foot', makeButton('mini-btn', close, 'Close')));
}
