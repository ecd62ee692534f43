import type { AccountSync, GoogleSync } from '#cloud/engines.ts';
import { remembered } from '#foundation/reads.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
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
  /** The pages that the person may rename and hide. */
  settingsPages(): SettingsPage[];
}

/** A page as Global Settings lists it. */
export interface SettingsPage {
  readonly id: string;
  readonly label: string;
  readonly blurb: string;
  /** Can't be hidden. */
  readonly required: boolean;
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

/** Pages that the shell puts together from pieces of several rooms around a page of blocks. */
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

/** What rooms give to the pages that the shell puts together. */
export interface PagePieces {
  /** A page of blocks. */
  renderDashboard(store: PlanStore, layout: Dashboard, host: ViewHost): HTMLElement;
  /** The bar on top of a page of blocks. */
  renderPageHeaderBar(options: HeaderBarOptions): HTMLElement | undefined;
  /** What the page of own views shows while there are none. */
  renderNoViewsPage(store: PlanStore, host: ViewHost): HTMLElement;
  /** Forgets the row chosen in the settings of a page. */
  forgetRowPick(): void;
  renderTaskComposeLine(store: PlanStore, hooks: Pick<ShellHooks, 'toast'>): HTMLElement;
  renderNoteComposer(store: PlanStore): HTMLElement;
  /** What a list is linked to. */
  renderListLinkedStrip(store: PlanStore, listId: string): HTMLElement | undefined;
  /** A goal with how far it has come. */
  renderGoalCard(store: PlanStore, goal: Goal): HTMLElement;
  /** The lists that serve a goal. */
  renderGoalListsStrip(store: PlanStore, goalId: string, go: ShellHooks['go']): HTMLElement | undefined;
}

/** What the bar on top of a page is built from. */
export interface HeaderBarOptions {
  store: PlanStore;
  /** The page, with the id of its record where it shows one: "list:<id>". */
  target: string;
  defaultLabel: string;
  page: { readonly view: string; readonly query: string };
  go: ShellHooks['go'];
}

/** The pieces there are. */
export const pagePieces = remembered<Partial<PagePieces>>({});

/** Registers pieces of pages. */
export function registerPagePieces(added: Partial<PagePieces>): void {
  Object.assign(pagePieces, added);
}

/** Whether a page can be drawn. */
export function hasScreen(page: string): boolean {
  if (builders.has(page)) return true;
  // Notes are made and read by a room of their own.
  const piece = page === 'notes' ? pagePieces.renderNoteComposer : pagePieces.renderDashboard;
  return composedPages.has(page) && piece !== undefined;
}
