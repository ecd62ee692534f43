import { switchRow } from '#foundation/ui/setting-rows.ts';
import type { BlockSettingsContext } from '#pages/block-kinds.ts';
import { lateLensEditor } from '#pages/rules/late-filter-editor.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { FilterFacet } from '#plan/rules/task-filter.ts';

/**
 * The switch for the filter of a block, and below it the filter itself. A block that shows no tasks names the facets
 * that its items have.
 */
export function lensRows(
  { store, block, write }: BlockSettingsContext,
  facets?: readonly FilterFacet[],
): HTMLElement[] {
  const lens = block.config.lens as TaskLens | undefined;
  const filter = switchRow({
    label: 'Filter',
    on: lens !== undefined,
    title: lens ? 'Only what the filter below matches.' : 'Switch on to filter this block down.',
    flip: () => write({ lens: lens ? undefined : {} }),
  });
  if (!lens) return [filter];
  const editor = lateLensEditor({
    store,
    spec: { lens },
    onChange: (change) => write((stored) => ({ lens: change({ lens: stored.lens ?? {} }).lens })),
    hideOrder: true,
    ...(facets && { facets }),
  });
  return [filter, editor];
}
