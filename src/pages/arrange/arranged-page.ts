import { latest } from '#foundation/records.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { glideTo } from '#foundation/ui/reduced-motion.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { placeAmong, sayAloud } from '#foundation/ui/screen-reader.ts';
import { kindLabel } from '#pages/engine/block-title.ts';
import type { ArrangeHooks } from '#pages/page-state.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { boardHeader } from '#plan/lists/board-identity.ts';
import { type BlockStep, moveBlockBeside, neighbourOfStep } from '#plan/pages/arrange-moves.ts';
import { blockBoardRef } from '#plan/pages/layout-model.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A page that is being arranged. */
export interface ArrangedPage {
  readonly store: PlanStore;
  readonly layout: Dashboard;
  readonly hooks: ArrangeHooks;
}

/** Edits a layout in place and returns whether it changed anything. */
export type LayoutEdit = (layout: Dashboard) => boolean;

/**
 * Runs an edit on the layout as it is currently stored, as one step to undo. If the edit changes nothing, nothing is
 * stored. Returns whether it changed something.
 */
export function changeLayout(
  { store, layout }: Omit<ArrangedPage, 'hooks'>,
  label: string,
  edit: LayoutEdit,
): boolean {
  const copy = structuredClone(latest(store.data.dashboards, layout));
  if (!edit(copy)) return false;
  store.batch(label, () => store.updateDashboard(layout.id, { rows: copy.rows }));
  return true;
}

/** A block as it is on the canvas now. */
export function tileOf(blockId: string): HTMLElement | null {
  return document.querySelector(`[data-arrange-block="${CSS.escape(blockId)}"]`);
}

/** The name of a block in the editor. A block without a title that shows a list or goal is named after it. */
export function arrangedName({ store }: Pick<ArrangedPage, 'store'>, block: Block): string {
  const shown = blockBoardRef(block);
  return block.title || (shown && boardHeader(store.data, shown.kind, shown.id)?.name) || kindLabel(block);
}

/** Moves a block by one place. If its grip has the focus, it keeps it. */
export function stepBlock(page: ArrangedPage, blockId: string, step: BlockStep): void {
  const grip = () => tileOf(blockId)?.querySelector<HTMLElement>('.arr-grip');
  const isHeld = grip() === document.activeElement;
  const isMoved = changeLayout(page, 'Moved a block', (layout) => {
    const to = neighbourOfStep(layout, blockId, step);
    return to !== undefined && moveBlockBeside(layout, blockId, to.targetId, to.side);
  });
  if (!isMoved) return;
  drawNow();
  if (isHeld) grip()?.focus();
  // On a phone, the panel covers the lower half of the page.
  glideTo(grip()?.parentElement, isPhoneWidth() ? 'start' : 'nearest');
  sayAloud(() => {
    const tile = tileOf(blockId);
    return tile ? placeAmong([...document.querySelectorAll('[data-arrange-block]')], tile) : undefined;
  });
}
