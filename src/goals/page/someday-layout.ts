import type { GroupSortModel } from '#boards/group-sort/group-sort-model.ts';
import type { SomedaySetup } from '#plan/document/settings-types.ts';
import {
  offeredChoices,
  type SomedayLayout,
  somedayGroupings,
  somedayLayout,
  somedaySorts,
} from '#plan/goals/someday-groups.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Changes the layout of the someday goals. An undefined value restores the default. */
function changeSomedaySetup(store: PlanStore, changes: Partial<Record<keyof SomedaySetup, unknown>>): void {
  const setup = { ...store.data.settings.goalsSomeday, ...changes };
  const kept = Object.entries(setup).filter(([, value]) => value !== undefined);
  store.updateSettings({ goalsSomeday: Object.fromEntries(kept) });
}

/** Whether the layout differs from the default. */
export function isSomedayLayoutChosen({ group, show, split, sort }: SomedayLayout): boolean {
  return group !== 'columns' || show !== 'columns' || split !== 'none' || sort !== 'custom';
}

/** Stores the order of the groups of a grouping. Undefined restores the natural order. */
export function keepGroupOrder(store: PlanStore, group: string, order: string[] | undefined): void {
  const { [group]: _, ...others } = store.data.settings.goalsSomeday?.seqs ?? {};
  changeSomedaySetup(store, { seqs: order ? { ...others, [group]: order } : others });
}

/** The grouping and sorting of the someday goals, for the shared Group & Sort editor. */
export function somedayGroupSortModel(store: PlanStore): GroupSortModel {
  const { data } = store;
  const { group, show, split, sort } = somedayLayout(data);
  const groups = offeredChoices(data, somedayGroupings);
  return {
    shows: [
      { id: 'columns', label: 'Columns' },
      { id: 'list', label: 'List' },
    ],
    show,
    setShow: (id) => changeSomedaySetup(store, { show: id }),
    groups,
    group,
    setGroup: (id) => changeSomedaySetup(store, { group: id }),
    splits: groups.filter(({ id }) => id === 'none' || (id !== 'columns' && id !== group)),
    split,
    setSplit: (id) => changeSomedaySetup(store, { split: id === 'none' ? undefined : id }),
    sorts: offeredChoices(data, somedaySorts),
    sort,
    setSort: (id) => store.updateSettings({ goalsSomedaySort: id }),
    ordered: data.settings.goalsSomeday?.seqs?.[group] !== undefined,
    resetOrder: () => keepGroupOrder(store, group, undefined),
    reset() {
      changeSomedaySetup(store, { group: 'columns', show: undefined, split: undefined, seqs: undefined });
      store.updateSettings({ goalsSomedaySort: 'custom' });
    },
  };
}
