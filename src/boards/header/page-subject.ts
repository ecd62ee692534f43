import { recordById } from '#foundation/records.ts';
import { openArrange } from '#pages/arrange/arrange-mode.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { type BoardIdentity, boardHeader } from '#plan/lists/board-identity.ts';
import { ownViewKey } from '#plan/pages/layout-keys.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import { pageDateScope, pageDates, type ViewScope } from '#plan/pages/page-dates.ts';
import type { HeaderBarOptions } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a page of blocks is about. */
export interface PageSubject {
  /** The goal, project or list whose page this is. */
  board: BoardIdentity | undefined;
  /** The person's own view, if this is one. */
  view: Dashboard | undefined;
  /** The stored layout of the page. Undefined if nobody has arranged the page. */
  layout: Dashboard | undefined;
  name: string;
  /** The kind of page in a word: "goal", "project", "list", "view" or "page". */
  word: string;
  /** Whether the page has a layout that can be changed. The page for all of the person's own views has none. */
  hasLayout: boolean;
}

const viewsPage = 'views';

/** Determines what a page is about. */
export function pageSubject({ store, target, defaultLabel, page }: HeaderBarOptions): PageSubject {
  const board = boardHeader(store.data, page.view, page.query);
  const asked = target === viewsPage ? recordById(store.data.dashboards, page.query) : undefined;
  const view = asked && (asked.target ?? ownViewKey) === ownViewKey ? asked : undefined;
  return {
    board,
    view,
    layout: view ?? store.activeLayout(target) ?? undefined,
    name: board?.name ?? view?.name ?? store.viewName(target, defaultLabel || 'This page'),
    word: board?.kind ?? (view ? 'view' : 'page'),
    hasLayout: view !== undefined || target !== viewsPage,
  };
}

/** The dates that a page or view shows, if it has any. */
export function datesOfPage({ store, target }: HeaderBarOptions, { view }: PageSubject): ViewScope | null {
  const { settings } = store.data;
  return view ? pageDateScope(settings, view) : pageDates(settings, target);
}

/**
 * The stored layout of a page that can be changed. If there is none yet, it is created, and the page shows it from then
 * on.
 */
export function editableLayoutFor(store: PlanStore, target: string): Dashboard {
  const active = store.activeLayout(target);
  return active && !active.isDefault && active.target === target ? active : store.editableDefault(target);
}

const plainKinds: ReadonlySet<string> = new Set(['items', 'header']);

/** Whether the page of a list only shows its tasks, so that there is nothing to arrange. */
export function isPlainListPage(store: PlanStore, board: BoardIdentity | undefined, target: string): boolean {
  return (
    board?.kind === 'list' &&
    store
      .layouts(target)
      .flatMap(layoutColumns)
      .every(({ blocks }) => blocks.every(({ kind }) => plainKinds.has(kind)))
  );
}

/** Starts arranging a page. Returns whether that is possible. */
export function arrangePage(options: HeaderBarOptions): boolean {
  const subject = pageSubject(options);
  if (!subject.hasLayout) return false;
  const layout = subject.view ?? editableLayoutFor(options.store, options.target);
  openArrange(options.store, layout.id);
  return true;
}

/** The key of the side window with the settings of a page. */
export function pageSettingsKey({ target, page }: Pick<HeaderBarOptions, 'target' | 'page'>): string {
  return `page:${target}:${page.query}`;
}
