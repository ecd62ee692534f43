import { addDays, longDateLabel, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { boardRecord, boardTitleOf } from '#plan/lists/board-reads.ts';
import { showsTitleDate, titleDateKey } from '#plan/navigation/title-date.ts';
import { pageDateScope, pageDates } from '#plan/pages/page-dates.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { pageTable } from '#shell/tables/pages.ts';
import { settingsSections } from '#shell/tables/sections.ts';

/** The names of pages that show a single record or a tool. For an empty name, the usual name of the page is used. */
const recordNames: Readonly<Record<string, (shell: ShellCore) => string | null | undefined>> = {
  goal: boardName,
  project: boardName,
  list: boardName,
  views: ({ store, query }) => recordById(store.data.dashboards, query)?.name,
  pillar: ({ store, query }) => recordById(store.data.pillars, query)?.name || 'Pillar',
  tag: ({ query }) => `#${query}`,
  notepad: ({ store, query }) => recordById(store.data.notepads, query)?.name || 'Notebook',
  notes: ({ store, query }) =>
    query.startsWith('nb:')
      ? recordById(store.data.notepads, query.slice('nb:'.length))?.name || 'Notes'
      : undefined,
  folder: ({ store, query }) => recordById(store.data.boardFolders, query)?.name,
  trash: () => 'Trash',
  profile: () => 'Account',
  admin: () => 'Admin',
  newboard: () => 'New list',
  shared: ({ store, query }) =>
    framePieces
      .sharing?.(store)
      ?.incoming()
      .find(({ id }) => id === query)?.name || 'Shared',
  start: ({ query }) => framePieces.helpTitle?.(query) || 'Help',
  settings: ({ query }) => settingsSections.find(({ id }) => id === query)?.label || 'Global Settings',
};

function boardName({ store, current, query }: ShellCore): string | undefined {
  if (current !== 'goal' && current !== 'project' && current !== 'list') return undefined;
  return boardRecord(store.data, { kind: current, id: query }) && boardTitleOf(store.data, query);
}

/** The name of the current page. */
export function phoneName(shell: ShellCore): string {
  const { store, current } = shell;
  const usual = pageTable.find(({ id }) => id === current)?.label ?? pageLabel(current);
  return recordNames[current]?.(shell) || store.viewName(current, usual);
}

/** The day of the current page, if it shows a single day. */
export function phoneDate({ store, current, query }: ShellCore): string | undefined {
  const { settings } = store.data;
  const view = current === 'views' ? recordById(store.data.dashboards, query) : undefined;
  if (!showsTitleDate(settings, titleDateKey(current, view?.id))) return undefined;
  const isTomorrow = (view ? pageDateScope(settings, view) : pageDates(settings, current)) === 'tomorrow';
  return longDateLabel(isTomorrow ? addDays(todayKey(), 1) : todayKey());
}

/** The name of the current page with its day. */
export function phoneTitle(shell: ShellCore): string {
  return [phoneName(shell), phoneDate(shell)].filter(Boolean).join(' - ');
}
