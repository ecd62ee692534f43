import { recordById } from '#foundation/records.ts';
import { matchScore } from '#foundation/text-match.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import { dashboardsFor, ownViewKey } from '#plan/pages/layout-keys.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import { type SearchResult, type SearchResultKind, searchResultRoute } from '#plan/search/search.ts';
import { experimentalViewBlocked } from '#plan/settings/test-features.ts';
import { parseRoute, routeText } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import { isPlannerTab, plannerTabEntries } from '#shell/planner-tab.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { type ModeId, modeTable } from '#shell/tables/modes.ts';

/** The parts of the shell that the palette uses. */
export type PaletteShell = Pick<ShellCore, 'store' | 'allowed' | 'go' | 'goRaw' | 'toast'>;

/** The word before the title of each kind of result. */
export const paletteKindLabels: Readonly<Record<SearchResultKind, string>> = {
  task: 'Task',
  note: 'Note',
  goal: 'Goal',
  project: 'Project',
  pillar: 'Pillar',
  habit: 'Habit',
  list: 'List',
  notepad: 'Notebook',
  view: 'Page',
  dashboard: 'View',
  page: 'Page',
  help: 'Help',
  tag: 'Tag',
};

/** The prefix of the ids of results that open a tab of the planner. */
const planShortcutPrefix = '__plan:';

const startPages: readonly (readonly [mode: ModeId, pages: readonly string[]])[] = [
  ['orvane', ['planhome', 'reviewnow', 'habitreview', 'belt', 'balance', 'vision', 'goals', 'pillars']],
  ['do', ['today', 'matrix', 'week', 'tasks', 'habits']],
  ['notes', ['notes']],
  ['calendar', ['calendar']],
];

const mostLists = 8;
const mostViews = 6;

const item = (
  kind: SearchResultKind,
  id: string,
  title: string,
  detail: string,
  score = 0,
): SearchResult => ({
  kind,
  id,
  title,
  detail,
  score,
  muted: false,
});

/** The tabs of the planner that match the typed text. Without any text, these are all tabs. */
export function plannerShortcuts(shell: Pick<PaletteShell, 'allowed'>, typed = ''): SearchResult[] {
  if (!shell.allowed('planner')) return [];
  const ofPage = matchScore(pageLabel('planner'), typed);
  return plannerTabEntries
    .map(({ tab, label }) =>
      item('view', planShortcutPrefix + tab, label, 'Orvane', Math.max(ofPage, matchScore(label, typed))),
    )
    .filter(({ score }) => score > 0 || !typed);
}

/** The most common places, for a palette without any text. */
export function paletteStartItems(shell: Pick<PaletteShell, 'store' | 'allowed'>): SearchResult[] {
  const { store } = shell;
  const { data: plan } = store;
  const allowed = (page: string) => shell.allowed(page);
  const modeLabel = (mode: ModeId) => modeTable.find(({ id }) => id === mode)?.label ?? '';
  const isOffered = (page: string) =>
    allowed(page) && !store.isViewHidden(page) && !experimentalViewBlocked(plan, page);
  return [
    ...plannerShortcuts(shell),
    ...startPages.flatMap(([mode, pages]) =>
      pages.filter(isOffered).map((page) => item('view', page, pageLabel(page), modeLabel(mode))),
    ),
    ...(allowed('list') ? plan.lists : [])
      .filter(({ isDefault, archivedAt }) => !isDefault && !archivedAt)
      .slice(0, mostLists)
      .map(({ id, name }) => item('list', id, name.trim() || 'Untitled list', 'List')),
    ...(allowed('views') ? dashboardsFor(plan, ownViewKey) : [])
      .slice(0, mostViews)
      .map(({ id, name }) => item('dashboard', id, name.trim() || 'Untitled view', 'View')),
    ...(allowed('settings') ? [item('view', 'settings', pageLabel('settings'), '')] : []),
  ];
}

/** What opens in a window, on any page. */
const inWindows: ReadonlySet<SearchResultKind> = new Set(['task', 'habit', 'note']);

/** Whether there is a screen that can show a result. */
export function canShowResult(
  shell: Pick<PaletteShell, 'allowed'>,
  result: Pick<SearchResult, 'kind' | 'id' | 'shareId'>,
): boolean {
  if (result.shareId) return shell.allowed('shared');
  return inWindows.has(result.kind) || shell.allowed(parseRoute(searchResultRoute(result)).page);
}

/** The address of a notebook. It will open at the given page. */
function notebookPageRoute({ store }: PaletteShell, noteId: string): string {
  const { notebookId, sectionId } = recordById(store.data.notes, noteId) ?? {};
  if (!notebookId) return 'notepads';
  openScreen('presetNotebookPage', notebookId, sectionId ?? '', noteId);
  return routeText('notepad', notebookId);
}

/** Opens a result. */
export function openResult(shell: PaletteShell, result: SearchResult): void {
  const { store, go, goRaw } = shell;
  const { kind, id, shareId } = result;
  if (shareId) {
    go('shared', shareId);
    // The window opens above the page, once that is drawn.
    if (kind === 'task') setTimeout(() => openScreen('openSharedTask', shareId, id));
    return;
  }
  const notebook = kind === 'notepad' && recordById(store.data.notepads, id);
  const tab = id.startsWith(planShortcutPrefix) ? id.slice(planShortcutPrefix.length) : '';
  // A project has no page of its own. It is a part of its goal.
  const goalId = kind === 'project' && recordById(store.data.projects, id)?.goalId;
  const route = searchResultRoute(goalId ? { kind: 'goal', id: goalId } : result);
  if (isPlannerTab(tab)) go('planner', tab);
  else if (notebook) go(...notebookRoute(notebook));
  else if (kind === 'page') goRaw(notebookPageRoute(shell, id));
  // No help page has this id, so all of them are offered.
  else if (kind === 'help') go('start', 'customize');
  else if (shell.allowed(parseRoute(route).page)) goRaw(route);

  if (kind === 'task') openScreen('openTaskWindow', store, id);
  else if (kind === 'habit') openScreen('openHabitWindow', store, id);
  else if (kind === 'note') openScreen('openNote', store, id, undefined, { large: true });
}
