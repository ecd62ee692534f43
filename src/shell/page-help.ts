import './page-help.css';
import { makeButton } from '#foundation/ui/element.ts';
import { calledLate } from '#foundation/ui/late.ts';
import { removeWindows } from '#foundation/ui/windows.ts';
import { hasPageHelp, helpBulbIcon, pageHelpKind } from './helped-pages.ts';
import { onLeavePage } from './shell-state.ts';

const buttonLabel = 'How this page works';

/** Opens the sheet that explains a page. */
export const openPageHelp = calledLate(async () => (await import('./page-help-sheet.ts')).openHelpSheet);

/** Closes the help that is open. */
export function closePageHelp(): void {
  removeWindows(({ kind }) => kind === pageHelpKind);
}

/** Adds the help button beside the title of a page. */
export function addPageHelpButton(page: string, screen: HTMLElement): void {
  const title = screen.querySelector('.page-title, .bbar-title, .cal-title');
  if (!title || !hasPageHelp(page) || screen.querySelector('.page-help-btn')) return;
  const button = makeButton('icon-btn page-help-btn', () => openPageHelp(page), helpBulbIcon());
  button.ariaLabel = buttonLabel;
  button.dataset.tip = buttonLabel;
  // The accessible name of the heading must not include the button.
  title.ariaLabel ??= title.textContent;
  title.append(button);
}

onLeavePage(closePageHelp);
