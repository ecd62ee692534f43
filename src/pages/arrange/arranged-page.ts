import { recordById } from '#foundation/records.ts';
import { drawNow } from '#foundation/ui/following.ts';
import { placeAmong, sayAloud } from '#foundation/ui/spoken.ts';
import { kindLabel } from '#pages/engine/block-title.ts';
import type { ArrangeHooks } from '#pages/page-state.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { boardHeader } from '#plan/lists/board-identity.ts';
import { type BlockStep, moveBlockBeside, neighbourOfStep } from '#plan/pages/arrange-moves.ts';
import { blockBoardRef } from '#plan/pages/layout-model.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A page while it is arranged. */
export interface ArrangedPage {
  readonly store: PlanStore;
  readonly layout: Dashboard;
  readonly hooks: ArrangeHooks;
}

/** An edit of a layout, which tells whether it changed anything. */
export type LayoutEdit = (layout: Dashboard) => boolean;

/**
 * Runs an edit on the layout as it is stored by now, as one step that can be taken back. An edit that changes nothing
 * leaves no trace. Gives whether it changed something.
 */
export function changeLayout(
  { store, layout }: Omit<ArrangedPage, 'hooks'>,
  label: string,
  edit: LayoutEdit,
): boolean {
  const copy = structuredClone(recordById(store.dashboards, layout.id) ?? layout);
  if (!edit(copy)) return false;
  store.batch(label, () => store.updateDashboard(layout.id, { rows: copy.rows }));
  return true;
}

const tileOf = (blockId: string) =>
  document.querySelector<HTMLElement>(`[data-arrange-block="${CSS.escape(blockId)}"]`);

/**
 * Changes the layout from a control of a block; the focus goes with the block to where that stands afterwards. Gives
 * whether it changed something.
 */
export function changeFromBlock(
  page: ArrangedPage,
  blockId: string,
  label: string,
  edit: LayoutEdit,
): boolean {
  const held = document.activeElement?.getAttribute('name');
  if (!changeLayout(page, label, edit)) return false;
  if (!held) return true;
  drawNow();
  const find = (name: string) =>
    tileOf(blockId)?.querySelector<HTMLElement>(`[name="${name}"]:not(:disabled)`);
  (find(held) ?? find('edit'))?.focus();
  return true;
}

/** What a block is called while it is arranged. One that shows a list or goal goes by its name. */
export function arrangedName({ store }: Pick<ArrangedPage, 'store'>, block: Block): string {
  const shown = blockBoardRef(block);
  return block.title || (shown && boardHeader(store.data, shown.kind, shown.id)?.name) || kindLabel(block);
}

/** Moves a block by one place, from one of its controls. */
export function stepBlock(page: ArrangedPage, blockId: string, step: BlockStep): void {
  const isMoved = changeFromBlock(page, blockId, 'Moved a block', (layout) => {
    const to = neighbourOfStep(layout, blockId, step);
    return to !== undefined && moveBlockBeside(layout, blockId, to.targetId, to.side);
  });
  if (!isMoved) return;
  sayAloud(() => {
    const tile = tileOf(blockId);
    return tile ? placeAmong([...document.querySelectorAll('[data-arrange-block]')], tile) : undefined;
  });
}
