import type { ScreenKind } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { buildDefaultLayout, defaultLayoutIds, hasDefaultLayout } from '#plan/pages/default-layouts.ts';
import { copyLayout } from '#plan/pages/layout-copies.ts';
import { dashboardsFor, isItemLayoutKey, layoutKeyKind } from '#plan/pages/layout-keys.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import type { PlanStore } from '#store/plan-store.ts';

const defaultName = 'Default Preset';

/** Whether a layout consists only of one block with the built-in page, as the first versions made it. */
function isBuiltInPage(layout: Dashboard, target: string): boolean {
  const [block, ...others] = layoutColumns(layout).flatMap((column) => column.blocks);
  return block?.kind === 'view' && !others.length && block.config?.view === layoutKeyKind(target);
}

/**
 * A new default layout for a page that has none: a copy of the one for its kind of board, or the page as it is built
 * in.
 */
function newDefault(store: PlanStore, target: string): Dashboard {
  const inherited = store.inheritedDefault(target);
  if (!inherited) {
    const layout = buildDefaultLayout(defaultLayoutIds(target), target, defaultName);
    return { ...layout, isDefault: true };
  }
  // Copies of different blocks must not get the same ids: they would be merged as if they were one.
  const blocks = layoutColumns(inherited).flatMap((column) => column.blocks.map(({ id }) => id));
  const makeId = defaultLayoutIds([target, ...blocks].join(' '));
  return { ...copyLayout(inherited, makeId, defaultName), target, isDefault: true };
}

// A page is named by its layout key: a page id, "<kind>:<id>" for the page of one board, or a bare kind of board for
// what all boards of that kind share.

/** Which layouts pages and boards have, and which of them a page shows. */
export const layoutReads = {
  /** The layouts of a page, in their order. */
  layouts(this: PlanStore, target: string): readonly Dashboard[] {
    return dashboardsFor(this.data, target);
  },

  defaultLayout(this: PlanStore, target: string): Dashboard | null {
    return this.layouts(target).find((layout) => layout.isDefault) ?? null;
  },

  /** The default layout of a page; a board without one uses that of its kind. */
  inheritedDefault(this: PlanStore, target: string): Dashboard | null {
    const own = this.defaultLayout(target);
    return own ?? (isItemLayoutKey(target) ? this.defaultLayout(layoutKeyKind(target)) : null);
  },

  /** The layouts that can be picked for a page: its own and, for a board, those of its kind. */
  layoutsOffered(this: PlanStore, target: string): Dashboard[] {
    const shared = isItemLayoutKey(target) ? this.layouts(layoutKeyKind(target)) : [];
    return [...this.layouts(target), ...shared];
  },

  /** The id of the layout that was picked for a page. */
  pickedLayout(this: PlanStore, target: string): string | null {
    return this.data.settings.layouts?.[target] ?? null;
  },

  /** The layout that a page shows, on every screen. Without one, the page draws itself. */
  activeLayout(this: PlanStore, target: string): Dashboard | null {
    return recordById(this.data.dashboards, this.pickedLayout(target)) ?? this.inheritedDefault(target);
  },

  /** Whether a page can have a separate layout for a kind of screen. Phones can't have one: they show the desktop's. */
  hasOwnLayout(this: PlanStore, _target: string, screen: ScreenKind): boolean {
    return screen === 'desktop';
  },
};

/** The layouts of pages and boards, and which of them a page shows. */
export const layoutOperations = {
  setActiveLayout(this: PlanStore, target: string, id: string | null, screen: ScreenKind = 'desktop'): void {
    const key = screen === 'phone' ? 'layoutsPhone' : 'layouts';
    this.data.settings[key] = { ...this.data.settings[key], [target]: id };
  },

  /** Adds a layout after all others. */
  appendLayout(this: PlanStore, layout: Dashboard): Dashboard {
    layout.order = this.data.dashboards.length;
    this.data.dashboards.push(layout);
    return layout;
  },

  /** Adds a layout that starts with the built-in content of the page, and shows it. */
  addLayout(this: PlanStore, target: string, name = 'My layout'): Dashboard {
    const layout = this.appendLayout(buildDefaultLayout(this.id, target, name));
    this.setActiveLayout(target, layout.id);
    return layout;
  },

  /** The default layout of a page, for arranging. It is made when missing, and the page shows it from now on. */
  editableDefault(this: PlanStore, target: string): Dashboard {
    const layout = this.edit(this.defaultLayout(target) ?? this.appendLayout(newDefault(this, target)));
    if (isBuiltInPage(layout, target) && hasDefaultLayout(target)) {
      layout.rows = buildDefaultLayout(this.id, target, layout.name).rows;
    }
    this.setActiveLayout(target, layout.id);
    return layout;
  },

  /** Restores the page as it was before anybody arranged it. */
  resetDefaultLayout(this: PlanStore, target: string): void {
    // In older plans, several devices may each have made one.
    const arranged = this.layouts(target).filter((layout) => layout.isDefault);
    if (arranged.length === 0) return;
    this.batch('Deleted the view', () => {
      for (const { id } of arranged) this.deleteDashboard(id);
    });
  },

  /** Copies a layout; its page shows the copy from now on. */
  duplicateLayout(this: PlanStore, id: string, name = ''): Dashboard | null {
    const source = recordById(this.data.dashboards, id);
    if (!source) return null;
    const copy = this.appendLayout(copyLayout(source, this.id, name.trim() || `${source.name} copy`));
    if (copy.target) this.setActiveLayout(copy.target, copy.id);
    return copy;
  },
};
