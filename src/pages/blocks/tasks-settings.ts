import { recordById } from '#foundation/records.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { configNote, limitField, recordRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';
import { renderLensEditor } from '#pages/rules/lens-editor.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { sortedPillars } from '#plan/goals/pillars.ts';
import { taskBlockScopes } from '#plan/pages/task-block.ts';
import { limitOf } from './limit.ts';

const filterMark = 'filter:';

/** The menu of what a tasks block can show: the usual things, and the filters that the person saved. */
function scopeMenu({ store, block, write }: BlockSettingsContext): HTMLElement {
  const { scope = 'today', filterId } = block.config;
  const option = (value: string, label: string) => buildElement('option', { value }, label);
  const select = buildElement(
    'select',
    { class: 'cmp-input', 'aria-label': 'Show' },
    [...taskBlockScopes]
      .filter(([id]) => id !== 'lens' || scope === 'lens')
      .map(([id, { label }]) => option(id, label)),
    store.filters.length > 0 &&
      buildElement(
        'optgroup',
        { label: 'Saved filters' },
        store.filters.map(({ id, name }) => option(filterMark + id, name)),
      ),
  );
  select.value = scope === 'filter' ? `${filterMark}${filterId}` : String(scope);
  select.addEventListener('change', () => {
    const picked = select.value;
    if (picked.startsWith(filterMark)) write({ scope: 'filter', filterId: picked.slice(filterMark.length) });
    else write({ scope: picked, filterId: null });
  });
  return settingsRow('Show', select);
}

/** What a tasks block shows. */
export function tasksSettingsRows(context: BlockSettingsContext): BlockSettingsRows {
  const { store, block, write } = context;
  const { scope, filterId, pillarId, limit, lens, sort, group } = block.config;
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
      renderLensEditor({
        store,
        spec: {
          lens: (lens ?? {}) as TaskLens,
          sort: typeof sort === 'string' ? sort : undefined,
          group: typeof group === 'string' ? group : undefined,
        },
        onChange: (spec) =>
          write({ lens: spec.lens, sort: spec.sort ?? 'manual', group: spec.group ?? 'none' }),
      }),
  };
}
