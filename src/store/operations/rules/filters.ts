import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { SavedFilter } from '#plan/document/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Which filters a page offers. */
export const filterReads = {
  quickFiltersFor(this: PlanStore, page: string): SavedFilter[] {
    const ids = this.data.settings.quickFilters?.[page] ?? [];
    return ids.flatMap((id) => recordById(this.data.filters, id) ?? []);
  },
};

/** Saved filters, and those that a page offers as quick filters. */
export const filterOperations = {
  /** Saves a search as a filter. If the same search was saved before, its filter gets the new name. */
  saveFilter(this: PlanStore, typedName: string, typedQuery: string): SavedFilter {
    const query = typedQuery.trim();
    const name = typedName.trim() || query;
    let filter = this.data.filters.find((other) => other.query === query);
    if (filter) this.edit(filter).name = name;
    else {
      filter = { id: this.id('f'), name, query, order: this.data.filters.length, createdAt: todayKey() };
      this.data.filters.push(filter);
    }
    return filter;
  },

  updateFilter(this: PlanStore, id: string, changes: Partial<Omit<SavedFilter, 'id'>>): void {
    const filter = this.edit('filters', id);
    if (!filter) return;
    Object.assign(filter, changes);
    if (!filter.name.trim()) filter.name = filter.query;
  },

  deleteFilter(this: PlanStore, id: string): void {
    this.checkpoint('Deleted the filter');
    this.data.filters = this.data.filters.filter((filter) => filter.id !== id);
    this.pruneShortcuts();
    const quickFilters = this.data.settings.quickFilters ?? {};
    for (const [page, ids] of Object.entries(quickFilters)) {
      if (ids.includes(id)) quickFilters[page] = ids.filter((other) => other !== id);
    }
  },

  /** Offers a filter as a quick filter of a page, or stops offering it. */
  toggleQuickFilter(this: PlanStore, page: string, id: string): void {
    const { settings } = this.data;
    const ids = settings.quickFilters?.[page] ?? [];
    const others = ids.filter((other) => other !== id);
    const next = others.length < ids.length ? others : [...ids, id];
    settings.quickFilters = { ...settings.quickFilters, [page]: next };
  },
};
