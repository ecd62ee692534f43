import { recordById } from '#foundation/records.ts';
import { configNote, limitField, recordRow, selectControl } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';
import type { LensSpec } from '#pages/rules/filter-editor.ts';
import { lateLensEditor } from '#pages/rules/late-filter-editor.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { sortedPillars } from '#plan/goals/pillars.ts';
import { taskBlockScopes } from '#plan/pages/task-block.ts';
import { limitOf } from './limit.ts';

const filterMark = 'filter:';

const lensSpec = ({ lens, sort, group }: BlockConfig): LensSpec => ({
  lens: (lens ?? {}) as TaskLens,
  sort: typeof sort === 'string' ? sort : undefined,
  group: typeof group === 'string' ? group : undefined,
});

/** The menu for what a tasks block shows: the built-in choices, and the person's saved filters. */
function scopeMenu({ store, block, write }: BlockSettingsContext): HTMLElement {
  const { scope = 'today', filterId } = block.config;
  const choices = [...taskBlockScopes]
    .filter(([id]) => id !== 'lens' || scope === 'lens')
    .map(([id, { label }]) => ({ id: String(id), label }));
  const saved = store.data.filters.map(({ id, name }) => ({ id: filterMark + id, label: name }));
  const chosen = scope === 'filter' ? `${filterMark}${filterId}` : String(scope);
  const pick = (id: string) => {
    if (id.startsWith(filterMark)) write({ scope: 'filter', filterId: id.slice(filterMark.length) });
    else write({ scope: id, filterId: null });
  };
  const groups = [{ label: 'Saved filters', choices: saved }];
  return settingsRow('Show', selectControl('Show', chosen, choices, pick, groups));
}

/** The settings for which tasks a block shows. */
export function tasksSettingsRows(context: BlockSettingsContext): BlockSettingsRows {
  const { store, block, write } = context;
  const { scope, filterId, pillarId, limit } = block.config;
  const isFilterGone = scope === 'filter' && !recordById(store.data.filters, String(filterId));
  const pillars = sortedPillars(store.data).map(({ id, name }) => ({ id, label: name }));
  return {
    content: [
      scopeMenu(context),
      isFilterGone && configNote('That saved filter was deleted. Pick another.'),
      scope === 'pillar' &&
        recordRow('Pillar', pillarId, 'Pick a pillar', pillars, (id) => write({ pillarId: id })),
      limitField(limitOf(limit, 8), (typed) => write({ limit: typed })),
    ],
    filters:
      scope === 'lens' &&
      lateLensEditor({
        store,
        spec: lensSpec(block.config),
        onChange: (change) =>
          write((stored) => {
            const { lens, sort = 'manual', group = 'none' } = change(lensSpec(stored));
            return { lens, sort, group };
          }),
      }),
  };
}
