import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import { ownSignal, part } from '#foundation/ui/parts.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { assistantName } from '#shell/assistant-offered.ts';
import { bellState, toggleBell } from '#shell/bell/bell.ts';
import { openFindPalette } from '#shell/find/find-palette.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { syncNow } from '#shell/sync-now.ts';
import { type ModeId, modeTable } from '#shell/tables/modes.ts';
import { isModeTab, railItemLabels } from '#shell/tables/tabs.ts';
import { jumpGroups, orvaneJumpGroups } from './jump-groups.ts';
import { attachHoldToJump, type JumpGroup } from './jump-list.ts';

const holdGroups: Readonly<Partial<Record<ModeId, (shell: ShellCore) => JumpGroup[]>>> = {
  do: jumpGroups,
  orvane: orvaneJumpGroups,
};

// These pages belong to no mode, because they can be opened from everywhere.
const pagesWithoutMode: ReadonlySet<string> = new Set(['profile', 'admin', 'settings', 'start']);

/** The mode that is highlighted as the current one. */
function markedMode(shell: ShellCore): ModeId | undefined {
  return pagesWithoutMode.has(shell.current) ? undefined : shell.mode;
}

/** Options for a button of the rail or a phone's tab bar. */
export interface RailButton {
  icon: IconName | SVGSVGElement;
  label: string;
  title?: string;
  on?: boolean;
  /** Whether something there needs attention. */
  dot?: boolean | undefined;
  className?: string | undefined;
  onClick: () => void;
}

/** Builds a button of the rail or a phone's tab bar. */
export function railButton(options: RailButton, iconSize: number): HTMLButtonElement {
  const { icon, label, title = label, on, dot, className, onClick } = options;
  return buildElement(
    'button',
    {
      class: ['rail-btn', className, on && 'on'].filter(Boolean).join(' '),
      type: 'button',
      title,
      'aria-current': on && 'page',
      onClick,
    },
    typeof icon === 'string' ? buildIcon(iconPaths[icon], iconSize) : icon,
    makeSpan('rail-l', label),
    dot && makeSpan('rail-dot'),
  );
}

/** Whether a mode is available and has at least one page. */
export function isModeShown(shell: ShellCore, id: ModeId): boolean {
  const mode = modeTable.find((each) => each.id === id);
  return mode !== undefined && shell.modesShown().includes(id) && shell.allowed(shell.topPage(id, mode.home));
}

/** The button of a mode, which opens the first page of the mode. */
export function railModeButton(shell: ShellCore, id: ModeId, iconSize: number): HTMLElement | undefined {
  const mode = modeTable.find((each) => each.id === id);
  if (!mode) return undefined;
  const button = railButton(
    {
      icon: mode.icon,
      label: mode.label,
      title: id === 'coach' ? assistantName(shell.store.data) : mode.label,
      on: markedMode(shell) === id,
      dot: id === 'coach' && framePieces.assistantHasUnread(),
      onClick: () => shell.go(shell.topPage(id, mode.home)),
    },
    iconSize,
  );
  const groups = holdGroups[id];
  if (groups) attachHoldToJump(button, () => groups(shell));
  return button;
}

const toolIconSize = 18;

function pageTool(shell: ShellCore, page: string, icon: IconName, label: string): HTMLElement | undefined {
  if (!shell.allowed(page)) return undefined;
  const on = shell.current === page;
  return railButton({ icon, label, on, onClick: () => shell.go(page) }, toolIconSize);
}

function trashTool(shell: ShellCore): HTMLElement | undefined {
  const button = pageTool(shell, 'trash', 'trash', 'Trash');
  if (!button) return undefined;
  button.title = 'Trash — drop something here to delete it';
  button.ariaLabel = 'Trash';
  framePieces.attachTrashDrop(button, shell.store, (message) => undoToast(shell.store, message));
  return button;
}

/** The button that syncs now. Its icon turns until that is done. */
function syncTool(shell: ShellCore): HTMLElement | undefined {
  if (!shell.sync && !shell.google) return undefined;
  return part('sync', () => {
    const isBusy = ownSignal('busy', false);
    const sync = async () => {
      if (isBusy.value) return;
      isBusy.value = true;
      await syncNow(shell).finally(() => {
        isBusy.value = false;
      });
    };
    return railButton(
      {
        icon: 'sync',
        label: 'Sync',
        title: 'Sync now',
        className: isBusy.value ? 'is-busy' : undefined,
        onClick: () => void sync(),
      },
      toolIconSize,
    );
  });
}

function findTool(shell: ShellCore): HTMLElement {
  const title = 'Find anything — S';
  const button = railButton(
    { icon: 'search', label: 'Find', title, onClick: () => openFindPalette(shell) },
    toolIconSize,
  );
  button.ariaLabel = 'Find';
  return button;
}

/** The bell. It is redrawn separately when there are new notices. Without an account, there are no notices. */
function alertsTool(shell: ShellCore): HTMLElement | undefined {
  if (!shell.sync) return undefined;
  return part('bell', () => {
    const { mark, words, warns } = bellState();
    const title = `Notifications — ${words}`;
    const button = railButton(
      {
        icon: 'bell',
        label: railItemLabels.alerts ?? '',
        title,
        className: 'rail-bell',
        onClick: () => toggleBell(shell),
      },
      toolIconSize,
    );
    button.ariaLabel = title;
    button.ariaHasPopup = 'dialog';
    if (mark) button.append(makeSpan(warns ? 'rail-news is-warn' : 'rail-news', mark));
    return button;
  });
}

const tools: Readonly<Record<string, (shell: ShellCore) => HTMLElement | undefined>> = {
  find: findTool,
  trash: trashTool,
  sync: syncTool,
  alerts: alertsTool,
  settings: (shell) => pageTool(shell, 'settings', 'gear', 'Global Settings'),
  help: (shell) => pageTool(shell, 'start', 'help', 'Help'),
};

/** The button of a tab that isn't a mode. Undefined if its page isn't available. */
export function railToolButton(shell: ShellCore, tab: string): HTMLElement | undefined {
  return isModeTab(tab) ? undefined : tools[tab]?.(shell);
}
