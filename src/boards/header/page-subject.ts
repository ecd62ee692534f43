import { recordById } from '#foundation/records.ts';
import { openArrange } from '#pages/arrange/arrange-mode.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { type BoardIdentity, boardHeader } from '#plan/lists/board-identity.ts';
import { ownViewKey } from '#plan/pages/layout-keys.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import type { HeaderBarOptions } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a page of blocks is about. */
export interface PageSubject {
  /** The goal, project or list whose page it is. */
  board: BoardIdentity | undefined;
  /** The own view that it is. */
  view: Dashboard | undefined;
  /** The layout that it is drawn from; a page that nobody has arranged has none. */
  layout: Dashboard | undefined;
  name: string;
  /** What it is in a word: "goal", "list", "view" or "page". */
  word: string;
  /** Whether there is a layout to change: the page of all own views has none itself. */
  hasLayout: boolean;
}

const viewsPage = 'views';

/** Works out what the page shows. */
export function pageSubject({ store, target, defaultLabel, page }: HeaderBarOptions): PageSubject {
  const board = boardHeader(store.data, page.view, page.query);
  const asked = target === viewsPage ? recordById(store.dashboards, page.query) : undefined;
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

/** The layout of a page that takes its changes. It is the one shown from then on. */
export function editableLayoutFor(store: PlanStore, target: string): Dashboard {
  const active = store.activeLayout(target);
  return active && !active.isDefault && active.target === target ? active : store.editableDefault(target);
}

const plainKinds: ReadonlySet<string> = new Set(['items', 'header']);

/** Whether the page of a list holds nothing but its tasks, so that there is little to arrange. */
export function isPlainListPage(store: PlanStore, board: BoardIdentity | undefined, target: string): boolean {
  return (
    board?.kind === 'list' &&
    store
      .layouts(target)
      .flatMap(layoutColumns)
      .every(({ blocks }) => blocks.every(({ kind }) => plainKinds.has(kind)))
  );
}

/** Begins to arrange a page, and tells whether it could. */
export function arrangePage(options: HeaderBarOptions): boolean {
  const subject = pageSubject(options);
  if (!subject.hasLayout) return false;
  const layout = subject.view ?? editableLayoutFor(options.store, options.target);
  openArrange(options.store, layout.id);
  return true;
}

/** The key of the side window that holds the settings of a page. */
export function pageSettingsKey({ target, page }: Pick<HeaderBarOptions, 'target' | 'page'>): string {
  return `page:${target}:${page.query}`;
}
