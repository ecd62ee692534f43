import './bell-panel.css';
import { allNotices, markAllNoticesRead, openInvites, unreadNoticeCount } from '#device/notices.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { inviteRow, noticeRow } from './notice-rows.ts';

/** The panel that was opened last, and the function that closes it. */
let shown: { readonly body: HTMLElement; readonly close: () => void } | undefined;

function syncState({ sync, google }: ShellCore): HTMLElement[] {
  const badge = sync && framePieces.syncStatusBadge?.(sync, google);
  if (!badge) return [];
  const { state, label, detail } = badge;
  const words = state === 'saved' ? 'Connected — everything synced' : label;
  return [buildElement('p', { class: 'bell-sync', title: detail }, makeSpan(`sync-dot is-${state}`), words)];
}

function drawContent(shell: ShellCore, close: () => void): HTMLElement[] {
  const rows = [
    ...openInvites().map((invite) => inviteRow(invite)),
    ...allNotices().map((notice) => noticeRow(shell, notice, close)),
  ];
  const openSettings = () => {
    close();
    shell.go('settings', 'notifications');
  };
  return [
    ...syncState(shell),
    rows.length > 0
      ? buildElement('ul', { class: 'bell-list' }, rows)
      : makeDiv('bell-empty', 'Nothing new.'),
    makeDiv('bell-foot', makeButton('link-btn', openSettings, 'Notification Settings')),
  ];
}

const bellIn = (rail: HTMLElement) => rail.querySelector<HTMLElement>('.rail-bell');

/**
 * Places the panel beside the rail, with its bottom at the bell. The bell is looked up again, because it may be redrawn
 * while the panel is open.
 */
function placeBesideRail(panel: HTMLElement, rail: HTMLElement): void {
  const { bottom = window.innerHeight } = bellIn(rail)?.getBoundingClientRect() ?? {};
  const top = Math.max(8, Math.min(bottom, window.innerHeight - 8) - panel.offsetHeight);
  panel.style.left = `${Math.round(rail.getBoundingClientRect().right + 8)}px`;
  panel.style.top = `${Math.round(top)}px`;
}

/** Opens the notices beside the bell, or in a sheet on a phone. Closes them if they are open. */
export function toggleBellPanel(shell: ShellCore): void {
  if (shown?.body.isConnected) {
    shown.close();
    return;
  }
  const head = makeDiv(
    'bell-head',
    buildElement('h2', null, 'Notifications'),
    followedDiv('', () =>
      unreadNoticeCount() > 0 ? [makeButton('link-btn', markAllNoticesRead, 'Mark all read')] : [],
    ),
  );
  // The panel stays open during changes, and is updated.
  const body = followedDiv('bell-body', () => drawContent(shell, () => shown?.close()));
  const bell = bellIn(shell.railEl);
  if (isPhoneWidth() || !bell) {
    shown = { body, close: openSheet({ kind: 'bell-back', head, body }) };
    return;
  }
  const element = buildElement(
    'div',
    { class: 'bell', role: 'dialog', 'aria-label': 'Notifications', tabIndex: -1 },
    head,
    body,
  );
  const place = () => placeBesideRail(element, shell.railEl);
  shown = { body, close: openFloating({ element, anchor: bell, place }) };
  element.focus({ preventScroll: true });
}
