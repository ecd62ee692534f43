import { pillarColor } from '#foundation/hues.ts';
import { bindSortableDrop, bindTaskDropTarget, currentDragItem } from '#foundation/ui/drag.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { sidebarPillars } from '../model/nav-children.ts';
import type { ShellCore } from '../shell-core.ts';
import { movableRow } from './movable-row.ts';
import { navRow } from './nav-row.ts';

/** The pillars: to open, to put in order, and to drop tasks on. */
export function renderSidebarPillars({ store, current, query, go, rerender }: ShellCore): HTMLElement {
  const pillars = sidebarPillars(store.data);
  const rows = pillars.map((pillar) => {
    const { id, name, glyph } = pillar;
    const color = pillarColor(store.data, pillar);
    const dot = makeSpan('side-dot');
    dot.style.color = color;
    const row = makeDiv(
      'nav-row',
      navRow({
        mark: glyph ? renderGlyph(glyph, color) : dot,
        label: name,
        title: `${name}. Drag to reorder.`,
        on: current === 'pillar' && query === id,
        onClick: () => go('pillar', id),
      }),
    );
    row.dataset.pillar = id;
    bindTaskDropTarget(
      row,
      () => true,
      (taskId) => {
        store.fileTaskUnder(taskId, 'pillar', id);
        rerender();
      },
    );
    return movableRow(row, id, 'pillar');
  });

  const list = makeDiv('side-pillars', rows);
  const ids = pillars.map(({ id }) => id);
  bindSortableDrop(
    list,
    '[data-pillar]',
    (id) => currentDragItem()?.kind === 'pillar' && ids.includes(id),
    (id, index) => {
      store.reorderPillar(ids, id, index);
      rerender();
    },
  );
  return list;
}
