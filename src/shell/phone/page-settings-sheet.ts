import { recordById } from '#foundation/records.ts';
import type { Child } from '#foundation/ui/element.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import { allLayoutBlocks } from '#plan/pages/layout-model.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import { hasPageHelp } from '#shell/helped-pages.ts';
import { openPageHelp } from '#shell/page-help.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { renderCheckInsSidebar } from '#shell/sidebar/check-ins.ts';
import { listShapeOf } from '#store/list-shape.ts';
import { phoneName } from './phone-title.ts';
import { renderPhoneSheetHead, sheetRow } from './sheet-rows.ts';

function row(label: string, icon: IconName, run: () => void, on = false): HTMLElement {
  return sheetRow({ label, mark: buildIcon(iconPaths[icon], 18), run, on });
}

const isArranging = () => framePieces.arranging.isOpen();

function arrangingRows(): Child {
  const close = (keep: boolean) => () => framePieces.arranging.close(keep);
  return [row('Save', 'check', close(true), true), row('Cancel', 'x', close(false))];
}

/** Whether the current page is that of all notes, with its Feed Box. A notebook is shown on the same page. */
function hasNotesFeed({ store, current, query }: ShellCore): boolean {
  if (current !== 'notes' || query.startsWith('nb:')) return false;
  const layout = store.activeLayout(layoutKeyFor(current));
  // Without a layout of the person's own, the page has its usual blocks.
  return !layout || allLayoutBlocks(layout).some(({ kind }) => kind === 'feed');
}

/** Finds a button above the notes. */
const feedTool = (selector: string) => document.querySelector<HTMLElement>(`main .feed-bar ${selector}`);

/** The settings and actions of the current page. */
function settingsRows(shell: ShellCore): Child {
  const { store, current, query, go } = shell;
  const entry = framePieces.pageSettingsEntry({
    store,
    target: layoutKeyFor(current, query),
    defaultLabel: phoneName(shell),
    page: { view: current, query },
    go,
  });
  const rows: Child[] = [];
  if (entry) rows.push(row(`${entry.name} Settings`, 'gear', () => entry.open()));
  if (entry && isArranging()) return [renderPhoneSheetHead(entry.head), rows];
  const { arrange } = entry ?? {};
  if (entry && arrange) rows.push(row(entry.head.replace(/^This /, 'Arrange this '), 'arrange', arrange));
  const list = current === 'list' ? recordById(store.data.lists, query) : undefined;
  if (list) {
    const { openListGroupSort } = framePieces;
    const isRows = listShapeOf(store, list.id) === 'list';
    rows.push(
      row('Group & Sort', 'sort', () => openListGroupSort(store, list.id)),
      row(`Add a ${isRows ? 'segment' : 'column'}`, 'plus', () =>
        openListGroupSort(store, list.id, 'custom'),
      ),
    );
  }
  if (hasNotesFeed(shell)) {
    rows.push(row('Group & Sort', 'sort', () => feedTool('.feed-tool')?.click()));
    // Notes alone have no columns of the person's own.
    if (feedTool('.is-add')) rows.push(row('Add a column', 'plus', () => feedTool('.is-add')?.click()));
  }
  return rows.length > 0 && [renderPhoneSheetHead(entry?.head ?? 'This list'), rows];
}

function calendarBlock(shell: ShellCore): Child {
  const { store, go } = shell;
  const sync = () => void framePieces.syncCalendars(store);
  return framePieces.renderCalendarSidebar({ store, go, sync, month: false });
}

/** Whether the sheet of the current page has any content. */
export function hasPageSheet(shell: ShellCore): boolean {
  const { current, mode } = shell;
  const hasOwn = mode === 'calendar' || mode === 'coach' || hasPageHelp(current);
  return hasOwn || isArranging() || settingsRows(shell) !== false;
}

/** The sheet of the current page. */
export function pageSheet(shell: ShellCore): Child {
  const { current, mode } = shell;
  return [
    isArranging() && arrangingRows(),
    mode === 'calendar' && calendarBlock(shell),
    mode === 'coach' && renderCheckInsSidebar(shell),
    settingsRows(shell),
    hasPageHelp(current) && row('How this page works', 'help', () => openPageHelp(current)),
  ];
}
