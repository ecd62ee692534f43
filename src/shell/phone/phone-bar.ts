import './phone.css';
import { type Child, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';
import { onPressBeside } from '#foundation/ui/pointer-press.ts';
import { cells, closePhoneSheet, type PhoneSheet } from '#shell/cells.ts';
import { openFindPalette } from '#shell/find/find-palette.ts';
import { buildFace, personName } from '#shell/rail/account-button.ts';
import { saveWarning } from '#shell/save-warning.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { meSheet } from './me-sheet.ts';
import { pageSheet } from './page-sheet.ts';
import { pagesSheet } from './pages-sheet.ts';
import { phoneMenu } from './phone-menu.ts';
import { phoneDate, phoneName } from './phone-title.ts';
import { rowPressed } from './sheet-rows.ts';

const smallestScroll = 8;
const hidesFrom = 90;

let isWatching = false;

/** Lets the bar slide away while the person scrolls down the page, and come back on the way up. */
function watchScrollForPhoneBar(): void {
  if (isWatching) return;
  isWatching = true;
  let last = window.scrollY;
  const onScroll = () => {
    const { scrollY } = window;
    if (Math.abs(scrollY - last) < smallestScroll) return;
    document.documentElement.classList.toggle('pbar-away', scrollY > last && scrollY > hidesFrom);
    last = scrollY;
  };
  window.addEventListener('scroll', onScroll, { passive: true });
}

/** The day behind the name; a small phone leaves out the end of the weekday, all of it, or the day as well. */
function dateAfterName(date: string): HTMLElement {
  const weekdayEnd = date.indexOf(' ');
  return makeSpan(
    'pbar-date',
    ' - ',
    makeSpan('pbar-weekday', date.slice(0, 3), makeSpan('pbar-weekday-rest', date.slice(3, weekdayEnd)), ' '),
    date.slice(weekdayEnd + 1),
  );
}

const sheetNames: Readonly<Record<PhoneSheet, string>> = {
  nav: 'Go to',
  page: 'This page',
  me: 'You and the app',
};

// The sheet of the last drawing: one that stays does not arrive again.
let drawnSheet: PhoneSheet | undefined;
let stopFollowing: (() => void) | undefined;

/** Lets the phone's Back button close the sheet in place of leaving the page, and Escape wherever the focus is. */
function followKeys(shell: ShellCore): void {
  if (!drawnSheet) {
    stopFollowing?.();
    stopFollowing = undefined;
    return;
  }
  if (stopFollowing) return;
  const onKey = ({ key }: KeyboardEvent) => {
    // What was opened from the sheet and lies over it goes first.
    const isCovered = document.querySelector('[aria-modal="true"]') !== null;
    if (key === 'Escape' && drawnSheet && !isCovered) leaveSheet(shell, drawnSheet);
  };
  document.addEventListener('keydown', onKey);
  const releaseBack = pushOverlayHistory(() => putPhoneSheetAway(shell));
  stopFollowing = () => {
    document.removeEventListener('keydown', onKey);
    releaseBack();
  };
}

function buildPhoneSheet(shell: ShellCore, sheet: PhoneSheet, content: Child): HTMLElement {
  const panel = makeDiv(sheet === drawnSheet ? 'psheet' : 'psheet is-arriving', content);
  panel.role = 'dialog';
  panel.ariaLabel = sheetNames[sheet];
  const scrim = makeDiv('pbar-scrim', panel);
  onPressBeside(scrim, () => leaveSheet(shell, sheet));
  scrim.addEventListener(rowPressed, () => leaveSheet(shell, sheet));
  return scrim;
}

/** Closes the sheet, if one is open, for a press that is meant for something beside it. */
export function putPhoneSheetAway(shell: ShellCore): void {
  if (closePhoneSheet()) renderPhoneBar(shell);
}

/** Closes a sheet. Nothing else changes with it, and the button that opened it gets the focus back. */
function leaveSheet(shell: ShellCore, sheet: PhoneSheet): void {
  putPhoneSheetAway(shell);
  shell.sidebar.querySelector<HTMLElement>(`[data-sheet="${sheet}"]`)?.focus({ preventScroll: true });
}

function buildPhoneTopBar(shell: ShellCore): HTMLElement {
  const open = cells.phoneSheetMode;
  const sheetButton = (
    sheet: PhoneSheet,
    className: string,
    name: string | undefined,
    ...content: Child[]
  ) => {
    const button = makeButton(
      className,
      () => {
        cells.phoneSheetMode = open === sheet ? undefined : sheet;
      },
      content,
    );
    if (name) button.ariaLabel = name;
    button.dataset.sheet = sheet;
    button.ariaHasPopup = 'dialog';
    button.ariaExpanded = String(open === sheet);
    return button;
  };

  const date = phoneDate(shell);
  const title = sheetButton(
    'nav',
    'pbar-title',
    undefined,
    buildIcon(iconPaths.week, 20),
    makeSpan('pbar-name', phoneName(shell), date && dateAfterName(date)),
  );
  title.title = sheetNames.nav;
  const thisPage = pageSheet(shell);
  const openFind = () => {
    putPhoneSheetAway(shell);
    openFindPalette(shell);
  };
  const find = makeButton('pbar-btn', openFind, buildIcon(iconPaths.search, 20));
  find.ariaLabel = 'Find anything';
  const hasDot = phoneMenu(shell).some(({ dot }) => dot);
  const bar = makeDiv(
    'pbar',
    title,
    thisPage.length > 0 && sheetButton('page', 'pbar-btn', sheetNames.page, '⋯'),
    find,
    sheetButton(
      'me',
      'pbar-btn pbar-face',
      sheetNames.me,
      buildFace(shell.store, personName(shell)),
      hasDot && makeSpan('rail-dot'),
    ),
  );

  const content = { nav: () => pagesSheet(shell), page: () => thisPage, me: () => meSheet(shell) };
  return makeDiv('pbar-wrap', saveWarning(shell), bar, open && buildPhoneSheet(shell, open, content[open]()));
}

/** Draws the bar above the page on a phone: the page's title, from which the sheets open. */
export function renderPhoneBar(shell: ShellCore): void {
  watchScrollForPhoneBar();
  document.documentElement.classList.toggle('pbar-open', cells.phoneSheetMode !== undefined);
  setChildren(shell.sidebar, buildPhoneTopBar(shell));
  drawnSheet = cells.phoneSheetMode;
  followKeys(shell);
  if (!drawnSheet) return;
  // What stands above the bar, as a warning does, pushes it down, and the sheet with it.
  const bar = shell.sidebar.querySelector('.pbar');
  const end = Math.round(bar?.getBoundingClientRect().bottom ?? 0);
  shell.sidebar.style.setProperty('--phone-bar-end', `${end}px`);
}
