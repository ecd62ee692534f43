import type { Dashboard } from '#plan/document/layout-types.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The key under which the settings store how phones show the rows of a layout. */
const keyOf = ({ target, id }: Dashboard): string => target ?? id;

/** Whether a phone shows the columns of a row as tabs, and not below one another. */
export function showsRowsAsTabs(
  { rowsStacked }: Pick<PlanSettings, 'rowsStacked'>,
  layout: Dashboard,
): boolean {
  return !rowsStacked?.includes(keyOf(layout));
}

/** Sets whether a phone shows the rows of a layout as tabs. */
export function setRowsAsTabs(store: PlanStore, layout: Dashboard, on: boolean): void {
  const key = keyOf(layout);
  const others = (store.data.settings.rowsStacked ?? []).filter((each) => each !== key);
  store.updateSettings({ rowsStacked: on ? others : [...others, key] });
}
