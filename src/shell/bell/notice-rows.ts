import './bell-panel.css';
import {
  isOwnNotice,
  type LocalNotice,
  localNotices,
  markNoticeRead,
  noticeKindIcons,
  type OpenInvite,
} from '#device/notices.ts';
import { SignalSet } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { shortAge, warningNoticeTypes } from '#plan/sync/sync-notices.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { decideCopies, noticeFix, openNotice } from './notice-actions.ts';

interface Row {
  readonly id: string;
  readonly icon: IconName;
  readonly isUnread: boolean;
  readonly isWarning?: boolean;
  readonly text: Child;
  readonly actions?: Child;
  readonly end?: Child;
}

function buildRow({ id, icon, isUnread, isWarning, text, actions, end }: Row): HTMLLIElement {
  const classes = ['bell-row', isUnread && 'is-unread', isWarning && 'is-warn'];
  return buildElement(
    'li',
    { class: classes.filter(Boolean).join(' '), dataset: { record: `notice:${id}` } },
    makeSpan('bell-icon', buildIcon(iconPaths[icon], 16)),
    makeDiv('bell-main', text, actions && makeDiv('bell-acts', actions)),
    end,
  );
}

// The ids of actions in progress. They are remembered here because the rows may be redrawn meanwhile.
const busy = new SignalSet<string>();

/** A button that is disabled while its action is running. */
function busyButton(id: string, label: string, run: () => unknown): HTMLButtonElement {
  const press = async () => {
    busy.add(id);
    drawNow();
    // The answer can take away the row.
    try {
      await run();
    } catch {
      // The notice stays, and shows what the problem is.
    } finally {
      busy.delete(id);
    }
  };
  const button = makeButton('mini-btn', () => void press(), label);
  button.disabled = busy.has(id);
  return button;
}

/** The row of an invitation that the person hasn't answered yet. */
export function inviteRow({ id, text, respond }: OpenInvite): HTMLLIElement {
  return buildRow({
    id,
    icon: 'people',
    isUnread: true,
    text: makeDiv('bell-text', text),
    actions: [busyButton(id, 'Accept', () => respond(true)), busyButton(id, 'Decline', () => respond(false))],
  });
}

function copiesButtons(shell: ShellCore, id: string): Child {
  const decide = (remove: boolean) => () => {
    markNoticeRead(id);
    decideCopies(shell, remove);
  };
  return [
    makeButton('mini-btn', decide(true), 'Delete extra copies'),
    makeButton('mini-btn', decide(false), 'Keep both'),
  ];
}

function fixButton(shell: ShellCore, notice: LocalNotice, close: () => void): Child {
  const fix = noticeFix(shell, notice);
  return (
    fix &&
    busyButton(notice.id, fix.label, () => {
      markNoticeRead(notice.id);
      if (fix.leaves) close();
      return fix.run();
    })
  );
}

function dismissButton({ id, text }: LocalNotice): HTMLButtonElement {
  const dismiss = () => localNotices.dismiss(id);
  return removeButton(`Dismiss “${text}”`, dismiss, { className: 'icon-btn bell-x', title: 'Dismiss' });
}

/** The row of a notice. If it has a link, a press anywhere on the row opens it. */
export function noticeRow(shell: ShellCore, notice: LocalNotice, close: () => void): HTMLLIElement {
  const { id, type, text, link, createdAt, readAt } = notice;
  const words = [text, makeSpan('bell-age', shortAge(createdAt, new Date()))];
  const open = () => {
    markNoticeRead(id);
    close();
    openNotice(shell, link ?? '');
  };
  const isQuestion = type === 'gtask-copies';
  return buildRow({
    id,
    icon: noticeKindIcons[type] ?? 'bell',
    isUnread: !readAt,
    isWarning: warningNoticeTypes.has(type),
    text: link ? makeButton('bell-text bell-open', open, words) : makeDiv('bell-text', words),
    actions: isQuestion ? copiesButtons(shell, id) : fixButton(shell, notice, close),
    end: !isQuestion && isOwnNotice(id) && dismissButton(notice),
  });
}
