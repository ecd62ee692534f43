import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { buildDefaultLayout } from '#plan/pages/default-layouts.ts';
import { dashboardsFor, hasBlockLayout, layoutKeyFor, ownViewKey } from '#plan/pages/layout-keys.ts';
import { layoutWidth } from '#plan/pages/layout-model.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { parseRoute } from './hooks.ts';
import {
  type PageContext,
  pageBuilder,
  pagePieces,
  type SettingsPage,
  type ViewHost,
} from './page-builders.ts';
import { assignedToday } from './shared-rows.ts';
import type { ShellCore } from './shell-core.ts';
import { pagesInSettings, pageTable, resolveAlias } from './tables/pages.ts';

const requiredPages: readonly string[] = ['today', 'settings'];
const notEmbeddable: readonly string[] = ['views', 'settings', 'chat'];

const recordPageLabels: Readonly<Record<string, string>> = { goal: 'This goal', project: 'This project' };

/** The pages that can be renamed and hidden in Global Settings. */
function settingsPages(shell: ShellCore): SettingsPage[] {
  return pagesInSettings
    .filter((id) => shell.allowed(id))
    .map((id) => ({
      id,
      label: shell.store.viewName(id, pageLabel(id)),
      blurb: '',
      required: requiredPages.includes(id),
    }));
}

/** The default layout of a page. Its ids are the same every time, so that its blocks are recognised after a redraw. */
export function builtInLayout(page: string): Dashboard {
  let count = 0;
  return buildDefaultLayout((kind) => `builtin-${page}-${kind}-${++count}`, page, 'Default Preset');
}

/** Returns the functions with which a page shows other pages within itself. */
export function viewHost(shell: ShellCore): ViewHost {
  const embeddable = () => pageTable.filter(({ id }) => !notEmbeddable.includes(id) && shell.allowed(id));
  return {
    render(page) {
      const isOffered = embeddable().some(({ id }) => id === page);
      if (page === 'settings' || !(isOffered || hasBlockLayout(page))) return undefined;
      // The query in the address belongs to the page around this one.
      return buildView(shell, page, '');
    },
    embeddable: () => embeddable().map(({ id, label }) => ({ id, label })),
    go(route) {
      const { page, query } = parseRoute(route);
      shell.go(page, query);
    },
    page: { view: shell.current, query: shell.query },
  };
}

function blocks({ store, host }: PageContext, layout: Dashboard): HTMLElement {
  return pagePieces.renderDashboard(store, layout, host);
}

/** The parts above the blocks. They are shown on arranged pages too. */
function aboveBlocks(context: PageContext): Child {
  const { store, page, query, go } = context;
  if (page === 'goal') return pagePieces.renderGoalListsStrip?.(store, query, go);
  if (page === 'list' && query) return pagePieces.renderListLinkedStrip(store, query);
  if (page === 'tasks') {
    return [assignedToday(context, 'tasks'), pagePieces.renderTaskComposeLine(store, context)];
  }
  return page === 'notes' && !query && pagePieces.renderNoteComposer(store);
}

/** A page of blocks, by default with the layout that it has at first. */
function layoutScreen(context: PageContext, layout = builtInLayout(context.page)): HTMLElement {
  return makeDiv(
    context.page === 'goal' ? 'view layout-view goal-page' : 'view layout-view',
    aboveBlocks(context),
    blocks(context, layout),
  );
}

function ownView({ data }: PlanStore, query: string): Dashboard | undefined {
  return dashboardsFor(data, ownViewKey).find(({ id }) => id === query);
}

function viewsPage(context: PageContext): HTMLElement {
  const { store, query, host } = context;
  const view = ownView(store, query);
  if (view) return makeDiv('view layout-view', blocks(context, view));
  return pagePieces.renderNoViewsPage(store, host);
}

/** A page without its own screen shows the content of Today. */
function anyOtherPage(context: PageContext): HTMLElement {
  return makeDiv('view layout-view', assignedToday(context), blocks(context, builtInLayout('today')));
}

const composed: Readonly<Record<string, (context: PageContext) => HTMLElement>> = {
  today: layoutScreen,
  week: layoutScreen,
  tasks: layoutScreen,
  habits: layoutScreen,
  notes: layoutScreen,
  goal: layoutScreen,
  list: layoutScreen,
  views: viewsPage,
};

/** The page with the cards of a notebook uses the address of the notes page. */
function isNotebookCards(page: string, query: string): boolean {
  return page === 'notes' && query.startsWith('nb:');
}

/** Whether a room draws the page because of its query. Without the query, it is a page of blocks. */
function isRoomsOwn(page: string, query: string): boolean {
  return isNotebookCards(page, query) || (page === 'tasks' && query !== '');
}

/** Draws the default screen of a page, without a header bar and without the person's own layout. */
function buildView(shell: ShellCore, asked: string, query = shell.query): HTMLElement {
  const page = resolveAlias(asked);
  const context = contextOf(shell, page, query);
  const ownScreen = pageBuilder(page);
  const usual = isRoomsOwn(page, query) ? undefined : composed[page];
  return (usual ?? ownScreen ?? anyOtherPage)(context);
}

function contextOf(shell: ShellCore, page: string, query: string): PageContext {
  const { store, go, goRaw, toast, setQuery, sync, google } = shell;
  return {
    store,
    page,
    query,
    go,
    goRaw,
    toast,
    setQuery,
    google: Boolean(store.data.calendar.connectedAs),
    host: viewHost(shell),
    sync,
    googleSync: google,
    settingsPages: () => settingsPages(shell),
  };
}

/** The page for a goal or list that no longer exists. */
function gonePage({ go }: ShellCore, word: string): HTMLElement {
  const screen = makeDiv(
    'view',
    buildElement('h1', { class: 'page-title' }, `That ${word} is gone`),
    emptyText('It may have been deleted. Everything you have to do is under All tasks.'),
    makeButton('mini-btn', () => go('tasks'), 'All tasks'),
  );
  screen.dataset.width = 'reading';
  screen.dataset.height = 'page';
  return screen;
}

/**
 * Draws what is below the header bar. The page of a goal waits until all its parts have loaded: one that came later
 * would push down what a person is about to press.
 */
function buildContent(shell: ShellCore, page: string, layout: Dashboard | null): HTMLElement {
  if (page === 'goal' && !pagePieces.hasGoalPieces()) return makeDiv('view');
  return layout ? layoutScreen(contextOf(shell, page, shell.query), layout) : buildView(shell, page);
}

/** Draws the current page. */
export function buildScreen(shell: ShellCore): HTMLElement {
  const { store, current: page, query, go } = shell;
  const isBoard = (page === 'goal' || page === 'list') && query !== '';
  if (isBoard && !boardRecord(store.data, { kind: page, id: query })) return gonePage(shell, page);
  const target = layoutKeyFor(page, query);
  const isOfBlocks = hasBlockLayout(target);
  const mayBeArranged = isOfBlocks && page !== 'views' && !isRoomsOwn(page, query);
  const layout = mayBeArranged ? store.activeLayout(target) : null;
  const screen = buildContent(shell, page, layout);

  // Without a view, the header bar has nothing to name or change.
  const isNoView = page === 'views' && !ownView(store, query);
  if (isOfBlocks && !isNotebookCards(page, query) && !isNoView) {
    const entry = pageTable.find(({ id }) => id === page);
    const bar = part(
      'bar',
      () =>
        pagePieces.renderPageHeaderBar({
          store,
          target,
          defaultLabel: entry ? store.viewName(page, entry.label) : (recordPageLabels[page] ?? 'This page'),
          page: { view: page, query },
          go,
        }),
      // On a phone, the title in this bar is hidden if the top bar shows the same, so the page depends on it.
      (drawn) => isPhoneWidth() && drawn.querySelector('.bbar-title'),
    );
    if (bar) {
      screen.prepend(bar);
      screen.dataset.bar = 'on';
    }
  }
  const shown = page === 'views' ? ownView(store, query) : layout;
  screen.dataset.width = isOfBlocks ? layoutWidth(shown ?? {}) : 'reading';
  screen.dataset.height = shown?.height ?? 'page';
  return screen;
}
