import './phone.css';
import { computed } from '#foundation/signals.ts';
import { type Child, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { late } from '#foundation/ui/late.ts';
import { part, placeChildren, standingDiv } from '#foundation/ui/parts.ts';
import { openFindPalette } from '#shell/find/find-palette.ts';
import { buildFace, personName } from '#shell/rail/account-button.ts';
import { saveWarning } from '#shell/save-warning.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { phoneMenu } from './account-menu.ts';
import { meSheet } from './account-sheet.ts';
import { watchScrollForPhoneBar } from './bar-scroll.ts';
import { hasPageSheet, pageSheet } from './page-settings-sheet.ts';
import { closePhoneSheet, openPhoneSheet, type PhoneSheet, showPhoneSheet } from './phone-sheet.ts';
import { phoneDate, phoneName } from './phone-title.ts';
import { rowPressed } from './sheet-rows.ts';

const pagesSheet = late(async () => (await import('./pages-sheet.ts')).pagesSheet);

const sheetNames: Readonly<Record<PhoneSheet, string>> = {
  nav: 'Go to',
  page: 'This page',
  me: 'You and the app',
};

/** The content of the open sheet. It keeps its scroll position through redraws. */
function buildPhoneSheet(shell: ShellCore, sheet: PhoneSheet): HTMLElement {
  const content = { nav: () => pagesSheet()?.(shell), page: pageSheet, me: meSheet };
  const panel = standingDiv('psheet');
  setChildren(panel, content[sheet](shell));
  panel.role = 'dialog';
  panel.ariaModal = 'true';
  panel.tabIndex = -1;
  panel.ariaLabel = sheetNames[sheet];
  return standingDiv('pbar-scrim', [panel], (scrim) => {
    scrim.addEventListener(rowPressed, closePhoneSheet);
  });
}

function buildPhoneTopBar(shell: ShellCore): HTMLElement {
  const open = openPhoneSheet();
  const sheetButton = (
    sheet: PhoneSheet,
    className: string,
    name: string | undefined,
    ...content: Child[]
  ) => {
    const flip = () => (open === sheet ? closePhoneSheet() : showPhoneSheet(sheet));
    const button = makeButton(className, flip, content);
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
    makeSpan('pbar-name', phoneName(shell), date && makeSpan('pbar-date', ` - ${date}`)),
  );
  title.title = sheetNames.nav;
  const openFind = () => {
    closePhoneSheet();
    openFindPalette(shell);
  };
  const find = makeButton('pbar-btn', openFind, buildIcon(iconPaths.search, 20));
  find.ariaLabel = 'Find anything';
  const hasDot = computed(() => phoneMenu(shell).some(({ dot }) => dot));
  return makeDiv(
    'pbar',
    title,
    computed(() => hasPageSheet(shell)) && sheetButton('page', 'pbar-btn', sheetNames.page, '⋯'),
    find,
    sheetButton(
      'me',
      'pbar-btn pbar-face',
      sheetNames.me,
      buildFace(shell.store, personName(shell)),
      hasDot && makeSpan('rail-dot'),
    ),
  );
}

/** Draws the bar above the page on a phone. It shows the title of the page, and its buttons open the sheets. */
export function renderPhoneBar(shell: ShellCore): void {
  watchScrollForPhoneBar();
  const sheet = openPhoneSheet();
  document.documentElement.classList.toggle('pbar-open', sheet !== undefined);
  const bar = part('bar', () => buildPhoneTopBar(shell));
  const scrim = sheet && part(`sheet ${sheet}`, () => buildPhoneSheet(shell, sheet));
  const content = [saveWarning(shell), bar, scrim].filter((each) => each !== undefined);
  placeChildren(shell.sidebar, [standingDiv('pbar-wrap', content)]);
  if (!sheet) return;
  // A warning above the bar moves the bar down, and the sheet has to follow.
  const end = Math.round(bar.getBoundingClientRect().bottom);
  shell.sidebar.style.setProperty('--phone-bar-end', `${end}px`);
}
