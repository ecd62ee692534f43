import { bindDropTarget, bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { sidebarPillars } from '#plan/navigation/nav-children.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { pillarMark } from './marks.ts';
import { movableRow } from './movable-row.ts';
import { navRow } from './nav-row.ts';

/** The pillars in the sidebar. They can be opened and reordered, and tasks can be dropped on them. */
export function renderSidebarPillars({ store, current, query, go }: ShellCore): HTMLElement {
  const pillars = sidebarPillars(store.data);
  const rows = pillars.map((pillar) => {
    const { id, name } = pillar;
    const row = makeDiv(
      'nav-row',
      navRow({
        mark: pillarMark(store.data, pillar),
        label: name,
        title: `${name}. Drag to reorder.`,
        on: current === 'pillar' && query === id,
        onClick: () => go('pillar', id),
      }),
    );
    row.dataset.pillar = id;
    bindDropTarget(row, {
      kind: 'task',
      drop: (task) => store.fileTaskUnder(task.id, 'pillar', id),
    });
    return movableRow(row, id, 'pillar');
  });

  const list = makeDiv('side-pillars', rows);
  const ids = pillars.map(({ id }) => id);
  bindSortableDrop(list, '[data-pillar]', {
    kind: 'pillar',
    accepts: ({ id }) => ids.includes(id),
    drop: ({ id }, index) => store.reorderPillar(ids, id, index),
  });
  return list;
}
