import { configSectionHead, limitField, selectRow } from '#foundation/ui/setting-rows.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';
import { lensRows } from '#pages/settings/filter-rows.ts';
import {
  type GridObject,
  gridColumnOrders,
  gridConfig,
  gridGroupingLabel,
  gridObjects,
  gridSortLabels,
  withGridObjects,
} from '#plan/pages/grid-query.ts';
import { stagesOn } from '#plan/settings/test-features.ts';

const offeredObjects = (Object.keys(gridObjects) as GridObject[])
  .filter((id) => gridObjects[id].label)
  .map((id) => ({ id, label: gridObjects[id].label }));

/** The settings for what a grid shows, and how it is laid out. */
export function gridSettingsRows(context: BlockSettingsContext): BlockSettingsRows {
  const { store, block, write } = context;
  const { objects, columns, sections, columnSort, sort, limit } = gridConfig(block.config);
  const { groupings, sorts } = gridObjects[objects];
  const offered = groupings
    .filter((id) => id !== 'tag' && (id !== 'status' || stagesOn(store.data)))
    .map((id) => ({ id, label: gridGroupingLabel(id) }));
  return {
    content: [
      selectRow('Show', objects, offeredObjects, (id) => write(withGridObjects(block.config, id))),
      configSectionHead('Layout'),
      selectRow('Group by', columns, offered, (id) => write({ columns: id })),
      selectRow('Split columns by', sections, offered, (id) => write({ sections: id })),
      selectRow('Column order', columnSort, gridColumnOrders, (id) => write({ columnSort: id })),
      selectRow(
        'Sort by',
        sort,
        sorts.map((id) => ({ id, label: gridSortLabels[id] ?? id })),
        (id) => write({ sort: id }),
      ),
      limitField(limit, (most) => write({ limit: most })),
    ],
    filters: lensRows(context),
  };
}
