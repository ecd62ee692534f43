import { earnedHiddenViews } from '#plan/navigation/empty-pages.ts';
import { mergeNavOrder } from '#plan/navigation/nav-order.ts';
import { pagesAlwaysShown } from '#plan/pages/page-catalog.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What pages are called, and which of them are hidden. */
export const navigationReads = {
  isViewHidden(this: PlanStore, page: string): boolean {
    // An earlier version offered to hide any page.
    return !pagesAlwaysShown.has(page) && (this.data.settings.hiddenViews?.includes(page) ?? false);
  },

  /** The name that the person gave a page, or else its usual one. */
  viewName(this: PlanStore, page: string, usual: string): string {
    return this.data.settings.viewNames?.[page] || usual;
  },
};

/** The names of pages, their places in the navigation, and which of them are hidden. */
export const navigationOperations = {
  /** Renames a page. An empty name brings back the usual one. */
  setViewName(this: PlanStore, page: string, typed: string): void {
    const { [page]: _, ...others } = this.data.settings.viewNames ?? {};
    const name = typed.trim();
    this.checkpoint('Renamed the page');
    this.data.settings.viewNames = name ? { ...others, [page]: name } : others;
  },

  /** Stores the order in which the person arranged the visible entries. */
  setNavOrder(this: PlanStore, keys: readonly string[]): void {
    this.data.settings.navOrder = mergeNavOrder(this.data.settings.navOrder, keys);
  },

  /** Hides a page from the navigation or shows it. From then on the page is no longer shown or hidden automatically. */
  toggleViewHidden(this: PlanStore, page: string): void {
    const { settings } = this.data;
    const hidden = settings.hiddenViews ?? [];
    const others = hidden.filter((other) => other !== page);
    settings.hiddenViews = others.length < hidden.length ? others : [...hidden, page];
    if (settings.autoHidden) settings.autoHidden = settings.autoHidden.filter((other) => other !== page);
  },

  /** Shows the pages that were hidden while they were empty and that have something to show now. */
  revealEarnedViews(this: PlanStore): string[] {
    const earned = earnedHiddenViews(this.data);
    if (!earned.length) return earned;
    const { settings } = this.data;
    const others = (pages: readonly string[] = []) => pages.filter((page) => !earned.includes(page));
    settings.hiddenViews = others(settings.hiddenViews);
    settings.autoHidden = others(settings.autoHidden);
    return earned;
  },
};
