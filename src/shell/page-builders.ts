import type { PlanStore } from '#store/plan-store.ts';
import type { AccountSync, GoogleSync } from './engines.ts';
import type { ShellHooks } from './hooks.ts';

/** Through this a page shows other pages within itself. */
export interface ViewHost {
  /** Another page without its header bar, or nothing when it may not be shown within a page. */
  render(page: string): HTMLElement | undefined;
  /** The pages that may be shown within a page. */
  embeddable(): { id: string; label: string }[];
  go(route: string): void;
  /** The route that the page with the embedding block was drawn for. */
  readonly page: { readonly view: string; readonly query: string };
}

/** What a page is built from. */
export interface PageContext extends ShellHooks {
  readonly store: PlanStore;
  /** The page asked for, its alias resolved. */
  readonly page: string;
  readonly query: string;
  /** Notes another query in the address without drawing anew. */
  setQuery(query: string): void;
  /** Whether a Google Calendar account is connected. */
  readonly google: boolean;
  readonly host: ViewHost;
  /** The engines; a demo has none. */
  readonly sync: AccountSync | undefined;
  readonly googleSync: GoogleSync | undefined;
}

/** Builds the screen of a page. */
export type PageBuilder = (context: PageContext) => HTMLElement;

const builders = new Map<string, PageBuilder>();

/** Registers the screens of pages by page id. A page without a screen can't be opened, and no menu offers it. */
export function registerPages(added: Readonly<Record<string, PageBuilder>>): void {
  for (const [page, build] of Object.entries(added)) builders.set(page, build);
}

/** What builds the screen of a page. */
export function pageBuilder(page: string): PageBuilder | undefined {
  return builders.get(page);
}
