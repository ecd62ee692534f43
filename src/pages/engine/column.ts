import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { currentScreen } from '#foundation/ui/screen-mode.ts';
import { blockKind } from '#pages/block-kinds.ts';
import type { Block, DashboardColumn } from '#plan/document/layout-types.ts';
import { shownTitle, showsOn } from '#plan/pages/layout-model.ts';
import { renderBlockFrame } from './block-frame.ts';
import type { DrawnPage } from './drawn-page.ts';
import { bindLensDrop } from './filter-drop.ts';

/** The blocks of a column that show on the current kind of screen. */
export function shownBlocks({ blocks }: DashboardColumn): Block[] {
  const screen = currentScreen();
  return blocks.filter((block) => showsOn(block, screen) && blockKind(block.kind));
}

/**
 * If the only block of a column shows the page's own board, the number of board columns in it, else 0. The layout
 * column then gets as much room as that many columns need.
 */
function lanesOfLoneBox({ span, sized, blocks }: DashboardColumn, frames: readonly HTMLElement[]): number {
  const [frame, ...others] = frames;
  if (!frame || others.length > 0 || sized || (span ?? 1) > 1) return 0;
  const box = blocks.find(({ id }) => id === frame.dataset.blockId);
  if (box?.kind !== 'items' || box.config.board) return 0;
  return frame.querySelectorAll('.is-kanban > .strip-box > .bcol').length;
}

/** A column of a row with its blocks. Undefined if none of them has anything to show. */
export function renderLayoutColumn(page: DrawnPage, column: DashboardColumn): HTMLElement | undefined {
  const frames = shownBlocks(column).flatMap((block) => {
    const frame = renderBlockFrame(page, block);
    return frame ? { frame, isSized: (block.height ?? 0) > 0 } : [];
  });
  if (column.blocks.length > 0 && frames.length === 0) return undefined;
  // The last block without a fixed height fills the column to its bottom.
  frames.findLast(({ isSized }) => !isSized)?.frame.classList.add('is-tail');

  const title = shownTitle(column);
  const element = makeDiv(
    column.card ? 'dash-col is-card' : 'dash-col',
    title && buildElement('h2', { class: 'dash-col-title' }, title),
    frames.map(({ frame }) => frame),
  );
  element.dataset.col = column.id;
  const lanes = lanesOfLoneBox(
    column,
    frames.map(({ frame }) => frame),
  );
  if (title || lanes > 0) element.dataset.headed = '';
  element.style.setProperty('--units', String(lanes || Math.max(1, column.span ?? 1)));
  bindLensDrop(element, column, page);
  return element;
}
