/*
 * Opens the settings window of a page and decides what it contains. The window calls the draw
 * function, which looks up the page's subject afresh and picks the panes for a board, one of the
 * person's own views, or a built-in page, in that order. The panes share one settings object,
 * whose `leave` closes the window.
 */
import { arrangePage, type PageSubject, pageSettingsKey, pageSubject } from '#boards/header/page-subject.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { openSideWindow, type SideWindowLayout } from '#foundation/ui/side-window.ts';
import { hasBlockLayout } from '#plan/pages/layout-keys.ts';
import type { HeaderBarOptions } from '#shell/page-builders.ts';
import { boardSettingsPanes } from './board-settings.ts';
import { layoutActions } from './layout-actions.ts';
import { builtInPagePanes, ownViewPanes, type PageSettings } from './page-panes.ts';

/**
 * The window closes only if `arrangePage` reports success; otherwise the settings stay open.
 */
function arrangeButton(options: HeaderBarOptions, { word }: PageSubject, leave: () => void): HTMLElement {
  const arrange = () => {
    if (arrangePage(options)) leave();
  };
  const button = makeButton('mini-btn is-main', arrange, `Arrange this ${word}`);
  button.title = 'Move, add and remove blocks. Save or Discard at the top of the page when you are done.';
  return button;
}

/** The current content of a page's settings. Undefined if the view was deleted, which closes the window. */
function drawPageSettings(options: HeaderBarOptions, close: () => void): SideWindowLayout | undefined {
  const { store, target, page } = options;
  const subject = pageSubject(options);
  const { board, view, name } = subject;
  // Without a query no particular view was asked for, so a missing view then doesn't count as
  // deleted.
  if (target === 'views' && page.query && !view) return undefined;
  // Views get no `layoutActions`, because their panes make a filter button of their own and have
  // no built-in layout to go back to.
  const settings: PageSettings = {
    ...options,
    subject,
    leave: close,
    arrangeButton: subject.hasLayout ? arrangeButton(options, subject, close) : undefined,
    layoutActions: target === 'views' ? undefined : layoutActions(store, target, close),
  };
  if (board) {
    return {
      kind: board.kind === 'goal' ? 'Goal' : 'List',
      name,
      glyph: board.glyph ? renderGlyph(board.glyph, board.colour, 24) : undefined,
      panes: boardSettingsPanes(settings, board),
    };
  }
  return view
    ? { kind: 'View', name, panes: ownViewPanes(settings, view) }
    : { kind: 'Page', name, panes: builtInPagePanes(settings) };
}

/** Opens the settings of a page, at a pane if one is given. */
export function openPageSettings(options: HeaderBarOptions, pane?: string): void {
  // For a page that can't have a block layout, the call does nothing.
  if (!hasBlockLayout(options.target)) return;
  openSideWindow({
    key: pageSettingsKey(options),
    pane,
    draw: (close) => drawPageSettings(options, close),
  });
}
