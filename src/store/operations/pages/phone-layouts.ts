import { recordById } from '#foundation/records.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import { findTwinBlock } from '#plan/pages/block-copies.ts';
import { copyLayout } from '#plan/pages/layout-copies.ts';
import { singleColumnRows } from '#plan/pages/layout-edits.ts';
import { findLayoutBlock } from '#plan/pages/layout-model.ts';
import type { PlanStore } from '#store/plan-store.ts';

const phonePick = (store: PlanStore, target: string): Dashboard | undefined =>
  recordById(store.data.dashboards, store.data.settings.layoutsPhone?.[target]);

/** The block on the other kind of screen that corresponds to a given one. */
export interface ScreenTwin {
  board: Dashboard;
  block: Block;
  screen: 'Desktop' | 'Mobile';
}

/** The layouts that phones had of their own. */
export const phoneLayoutReads = {
  /** The block on the other kind of screen that corresponds to a block of a layout. */
  otherScreenTwin(this: PlanStore, layoutId: string, blockId: string): ScreenTwin | null {
    const layout = recordById(this.data.dashboards, layoutId);
    const board = layout?.target ? this.activeLayout(layout.target) : null;
    const block = layout && findLayoutBlock(layout, blockId);
    const twin = block && board && board !== layout && findTwinBlock(board, block);
    return twin ? { board, block: twin, screen: layout.mobile ? 'Desktop' : 'Mobile' } : null;
  },
};

/**
 * Separate layouts for the phone, which earlier versions had. Plans still hold some of them; today a page shows the
 * same layout on every screen.
 */
export const phoneLayoutOperations = {
  clearPhoneLayout(this: PlanStore, target: string): void {
    const picks = this.data.settings.layoutsPhone;
    if (!picks || !(target in picks)) return;
    delete picks[target];
  },

  /** The phone layout of a page. If there is none, it is made from what the page shows. */
  forkPhoneLayout(this: PlanStore, target: string): Dashboard {
    const shown = this.activeLayout(target);
    const own = phonePick(this, target);
    if (own && own !== shown && !own.isDefault) return own;
    const copy = singleColumnRows(copyLayout(shown ?? this.editableDefault(target), this.id, 'Mobile'));
    assignChanges(copy, { target, isDefault: undefined, mobile: true });
    this.appendLayout(copy);
    this.setActiveLayout(target, copy.id, 'phone');
    return copy;
  },

  /** Removes the phone layout of a page, and deletes it unless another page shows it. */
  resetPhoneLayout(this: PlanStore, target: string): void {
    const own = phonePick(this, target);
    const picks = Object.values(this.data.settings.layouts ?? {});
    if (!own || own.isDefault || picks.includes(own.id)) {
      this.clearPhoneLayout(target);
      return;
    }
    this.batch('Deleted the view', () => {
      this.clearPhoneLayout(target);
      this.deleteDashboard(own.id);
    });
  },
};
