import { assistantOffered } from '#shell/assistant-offered.ts';
import { type FramePieces, framePieces } from '#shell/frame-pieces.ts';
import { isModeShown } from '#shell/rail/rail-buttons.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { isModeTab, phoneBarSlotCount, resolveTabOrder, splitPhoneTabs } from '#shell/tables/tabs.ts';

/** The tab of the Assistant on a phone. */
export interface CoachTab {
  readonly on: boolean;
  /** Whether there are any suggestions. */
  readonly dot: boolean;
  open(): void;
}

/** How the tabs are distributed on a phone. */
export interface PhoneTabs {
  /** The tabs in the bar at the bottom of the screen. */
  readonly bar: readonly string[];
  /** The tabs in the sheet behind the person's picture. */
  readonly more: readonly string[];
  /** Whether the + button is in the middle of the bar. */
  readonly center: boolean;
  readonly coach: CoachTab;
  /** Whether holding the + button also offers the Assistant. */
  readonly addCoach: boolean;
}

/** The panel that the Assistant's tab opens on a phone. The tab is there for it even without test features. */
export function coachPanelOf({ store }: Pick<ShellCore, 'store'>): FramePieces['coachPanel'] | undefined {
  return store.data.settings.coachButtonHidden ? undefined : framePieces.coachPanel;
}

function coachTab(shell: ShellCore): CoachTab {
  const { store, current, go } = shell;
  const panel = coachPanelOf(shell);
  return {
    on: current === 'chat' || (panel?.isOpen() ?? false),
    dot: panel?.hasSuggestions(store) ?? false,
    open: () => {
      if (!panel) return go('chat');
      panel.open();
    },
  };
}

function mayShow(shell: ShellCore, tab: string): boolean {
  if (tab === 'coach') return coachPanelOf(shell) !== undefined || isModeShown(shell, tab);
  if (isModeTab(tab)) return isModeShown(shell, tab);
  const page = { settings: 'settings', trash: 'trash', help: 'start' }[tab];
  if (page) return shell.allowed(page);
  return (tab !== 'sync' && tab !== 'alerts') || shell.sync !== undefined;
}

/** Distributes the person's tabs between the tab bar and the sheet behind their picture. */
export function phoneTabs(shell: ShellCore): PhoneTabs {
  const { settings } = shell.store.data;
  const { bar, more } = splitPhoneTabs(
    resolveTabOrder(settings, 'phone'),
    (tab) => mayShow(shell, tab),
    phoneBarSlotCount(settings.addButton),
  );
  return {
    bar,
    more,
    center: settings.addButton !== 'corner',
    coach: coachTab(shell),
    addCoach: assistantOffered(shell.store.data) && shell.allowed('chat'),
  };
}
