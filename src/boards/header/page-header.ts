import './page-header.css';
import { boardSettingsToOpen, boardState } from '#boards/board-state.ts';
import {
  buildGroupSortModel,
  groupSortButton,
  listShapeSwitch,
  openAddLane,
} from '#boards/group-sort/board-group-sort.ts';
import { openGroupSort } from '#boards/group-sort/group-sort.ts';
import { filterButton } from '#boards/settings/layout-actions.ts';
import { longDateLabel } from '#foundation/dates.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { makeGlyphButton } from '#foundation/ui/glyph-picker.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { isSideWindowOpen } from '#foundation/ui/side-window.ts';
import { renderArrangeRibbon } from '#pages/arrange/arrange-mode.ts';
import { isArranging } from '#pages/page-state.ts';
import type { BoardIdentity } from '#plan/lists/board-identity.ts';
import { showsTitleDate, titleDateKey } from '#plan/navigation/title-date.ts';
import { hasBlockLayout } from '#plan/pages/layout-keys.ts';
import { scopeAnchorDay } from '#plan/pages/page-dates.ts';
import { isEmptyFilter } from '#plan/rules/task-filter.ts';
import type { PageSettingsEntry } from '#shell/frame-pieces.ts';
import { openScreen } from '#shell/openers.ts';
import { type HeaderBarOptions, hasScreen } from '#shell/page-builders.ts';
import { takeNewPageMark } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { layoutFilterPanel } from './filter-panel.ts';
import { showNewPageIntro } from './new-page-intro.ts';
import {
  arrangePage,
  datesOfPage,
  isPlainListPage,
  type PageSubject,
  pageSettingsKey,
  pageSubject,
} from './page-subject.ts';

/** The icon or dot before the name of a board. If the board is in the sidebar, the person can change it here. */
function boardMark({ store }: HeaderBarOptions, board: BoardIdentity): Child {
  const { kind, id, glyph, colour } = board;
  const face = glyph
    ? renderGlyph(glyph, colour, 17)
    : buildElement('span', { class: 'bbar-dot', style: { background: colour } });
  const entry = store.boards(true).find((other) => other.id === id && other.kind === kind);
  if (!entry) return face;
  return makeGlyphButton('bbar-glyph', face, {
    value: entry.glyph,
    hue: entry.hue,
    onPick: (picked) => store.setBoardGlyph(kind, id, picked ?? ''),
    onHue: (hue) => store.setBoardHue(kind, id, hue),
  });
}

/** Renames the board, view or page. */
function renamePage({ store, target }: HeaderBarOptions, { board, view }: PageSubject, name: string): void {
  if (board) store.renameBoard(board.kind, board.id, name);
  else if (view) store.updateDashboard(view.id, { name });
  else store.setViewName(target, name);
}

/** The day that the page is about, if the person wants to see it beside the name. */
function titleDate(options: HeaderBarOptions, subject: PageSubject): Child {
  const { store, target } = options;
  const { board, view } = subject;
  if (board || !showsTitleDate(store.data.settings, titleDateKey(target, view?.id))) return null;
  return makeSpan('bbar-date', `- ${longDateLabel(scopeAnchorDay(datesOfPage(options, subject)))}`);
}

function barTitle(options: HeaderBarOptions, subject: PageSubject): HTMLElement {
  const { board, name } = subject;
  return makeDiv(
    'bbar-name',
    buildElement(
      'h1',
      { class: 'bbar-title', 'aria-label': name },
      board && boardMark(options, board),
      renameableLabel(name, 'bbar-label', (typed) => renamePage(options, subject, typed)),
    ),
    titleDate(options, subject),
    board?.status && makeSpan('chip', board.status),
  );
}

function backButton({ go }: HeaderBarOptions, { backTo, backLabel }: BoardIdentity): HTMLElement {
  const button = makeButton('icon-btn bbar-back', () => go(backTo), '←');
  button.title = `Back to ${backLabel}`;
  button.ariaLabel = button.title;
  return button;
}

function arrangeButton(options: HeaderBarOptions, { word }: PageSubject): HTMLElement {
  const arrange = () => arrangePage(options);
  const button = makeButton('icon-btn', arrange, buildIcon(iconPaths.arrange, 16));
  button.title = `Arrange this ${word}`;
  button.ariaLabel = button.title;
  return button;
}

function gearButton(options: HeaderBarOptions, { name }: PageSubject): HTMLElement {
  const isOpen = isSideWindowOpen(pageSettingsKey(options));
  const button = makeButton(
    isOpen ? 'icon-btn on' : 'icon-btn',
    () => openScreen('openPageSettings', options),
    buildIcon(iconPaths.gear, 16),
  );
  button.title = `${name} Settings`;
  button.ariaLabel = button.title;
  return button;
}

/** A button that shows only while the page has a filter, and opens it. */
function filterMark({ layout }: PageSubject): Child {
  if (!layout || isEmptyFilter(layout.lens)) return null;
  const says = 'Only what passes the filter of this page is shown. Press to see or change it.';
  return filterButton(layout, says, () => layout.id);
}

function barTools(options: HeaderBarOptions, subject: PageSubject): Child[] {
  const { store, target } = options;
  const { board } = subject;
  return [
    !isPhoneWidth() && filterMark(subject),
    board && groupSortButton(store, board),
    subject.hasLayout && !isPlainListPage(store, board, target) && arrangeButton(options, subject),
    board?.kind === 'list' && listShapeSwitch(store, board.id),
    gearButton(options, subject),
  ];
}

/** Opens settings that were requested before the page was drawn. */
function openAwaitedSettings(options: HeaderBarOptions, { board }: PageSubject): void {
  const { asked } = boardSettingsToOpen;
  if (!board || asked?.id !== board.id) return;
  boardSettingsToOpen.take();
  setTimeout(() => openScreen('openPageSettings', options, asked.section));
}

/** Shows the introduction to a new page, once. */
function welcomeToNewPage(options: HeaderBarOptions, subject: PageSubject): void {
  const { board, view } = subject;
  if (!takeNewPageMark(view?.id ?? board?.id) || !subject.hasLayout) return;
  showNewPageIntro(view ? 'view' : 'list', () => arrangePage(options));
}

/**
 * The bar above a page of blocks: its name, and the controls for the page as a whole. Undefined for pages without
 * blocks.
 */
export function renderPageHeaderBar(options: HeaderBarOptions): HTMLElement | undefined {
  const { store, target } = options;
  if (!hasBlockLayout(target)) return undefined;
  const subject = pageSubject(options);
  const { board, layout, name, hasLayout } = subject;
  openAwaitedSettings(options, subject);
  welcomeToNewPage(options, subject);

  const ribbon = isArranging() && hasLayout && renderArrangeRibbon(name);
  const bar = () =>
    makeDiv(
      'bbar-row wrap-row',
      board && hasScreen(board.backTo) && backButton(options, board),
      barTitle(options, subject),
      makeDiv('bbar-tools', barTools(options, subject)),
    );
  return buildElement(
    'header',
    { class: 'bbar' },
    ribbon || bar(),
    // On phones, where the bar doesn't have this button.
    !ribbon && isPhoneWidth() && filterMark(subject),
    layout && boardState.filterPanelFor === layout.id && layoutFilterPanel(store, layout),
  );
}

/** The entry for the current page in a phone's menu. */
export function pageSettingsEntry(options: HeaderBarOptions): PageSettingsEntry | null {
  const { store, target } = options;
  if (!hasBlockLayout(target)) return null;
  const subject = pageSubject(options);
  const isToArrange = subject.hasLayout && !isPlainListPage(store, subject.board, target);
  return {
    head: `This ${subject.word}`,
    name: subject.name,
    open: () => void openScreen('openPageSettings', options),
    arrange: isToArrange ? () => arrangePage(options) : undefined,
  };
}

/** Opens the Group & Sort editor for the main block of a list, optionally with the field for a new column. */
export function openListGroupSort(store: PlanStore, id: string, add?: 'custom'): void {
  const board = { kind: 'list', id } as const;
  if (add) openAddLane(store, board, undefined);
  else openGroupSort(undefined, () => buildGroupSortModel(store, board));
}
