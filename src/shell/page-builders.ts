import type { AccountSync, GoogleSync } from '#cloud/engines.ts';
import { reactive } from '#foundation/signals.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { ShellHooks } from './hooks.ts';

/** The functions with which a page shows other pages within itself. */
export interface ViewHost {
  /** Draws another page without its header bar. Undefined if the page can't be embedded. */
  render(page: string): HTMLElement | undefined;
  /** The pages that can be embedded. */
  embeddable(): { id: string; label: string }[];
  go(route: string): void;
  /** The page that contains the embedded ones. */
  readonly page: { readonly view: string; readonly query: string };
}

/** The data and functions for drawing a page. */
export interface PageContext extends ShellHooks {
  readonly store: PlanStore;
  /** The id of the requested page. Aliases are already resolved. */
  readonly page: string;
  readonly query: string;
  /** Changes the query in the address without a redraw. */
  setQuery(query: string): void;
  readonly google: boolean;
  readonly host: ViewHost;
  /** The sync engines. The demo has none. */
  readonly sync: AccountSync | undefined;
  readonly googleSync: GoogleSync | undefined;
  /** The pages that the person can rename and hide. */
  settingsPages(): SettingsPage[];
}

/** A page in the lists of Global Settings. */
export interface SettingsPage {
  readonly id: string;
  readonly label: string;
  readonly blurb: string;
  /** Whether the page can't be hidden. */
  readonly required: boolean;
}

export type PageBuilder = (context: PageContext) => HTMLElement;

const builders = new Map<string, PageBuilder>();

/** Registers the screens of pages by their ids. A page without a screen can't be opened, and isn't offered in menus. */
export function registerPages(added: Readonly<Record<string, PageBuilder>>): void {
  for (const [page, build] of Object.entries(added)) builders.set(page, build);
}

/** The function that draws a page. */
export function pageBuilder(page: string): PageBuilder | undefined {
  return builders.get(page);
}

/** Pages of blocks that the shell draws itself, with parts from several rooms. */
const composedPages: ReadonlySet<string> = new Set([
  'today',
  'week',
  'tasks',
  'habits',
  'notes',
  'goal',
  'list',
  'views',
]);

/** Functions of rooms for these pages, registered by `rooms.ts`. The optional ones follow when their code has come. */
export interface PagePieces {
  /** Draws a page of blocks. */
  renderDashboard(store: PlanStore, layout: Dashboard, host: ViewHost): HTMLElement;
  /** Draws the bar at the top of a page of blocks. */
  renderPageHeaderBar(options: HeaderBarOptions): HTMLElement | undefined;
  /** Draws the page for own views while there are none. */
  renderNoViewsPage(store: PlanStore, host: ViewHost): HTMLElement;
  renderTaskComposeLine(store: PlanStore, hooks: Pick<ShellHooks, 'toast'>): HTMLElement;
  renderNoteComposer(store: PlanStore): HTMLElement;
  /** The items to which a list is linked. */
  renderListLinkedStrip(store: PlanStore, listId: string): HTMLElement | undefined;
  /** Whether the parts that only the page of a goal shows have loaded. Asking for them loads them. */
  hasGoalPieces(): boolean;
  /** A card with the progress of a goal. */
  renderGoalCard?(store: PlanStore, goal: Goal): HTMLElement;
  /** The lists that are linked to a goal. */
  renderGoalListsStrip?(store: PlanStore, goalId: string, go: ShellHooks['go']): HTMLElement | undefined;
}

/** Options for the bar at the top of a page. */
export interface HeaderBarOptions {
  store: PlanStore;
  /** The id of the page, followed by a colon and the id of its record if it shows one: "list:<id>". */
  target: string;
  defaultLabel: string;
  page: { readonly view: string; readonly query: string };
  go: ShellHooks['go'];
}

/** The registered functions. */
export const pagePieces = reactive({} as PagePieces);

/** Registers functions for these pages. */
export function registerPagePieces(added: Partial<PagePieces>): void {
  Object.assign(pagePieces, added);
}

/** Whether there is a screen for a page. */
export function hasScreen(page: string): boolean {
  return builders.has(page) || composedPages.has(page);
}
