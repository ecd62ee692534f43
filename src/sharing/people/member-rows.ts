import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { recordById } from '#foundation/records.ts';
import { SignalSet } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import {
  effectivePermissions,
  type ShareRight,
  shareRights,
  withSwitchedRight,
} from '#plan/sharing/rights.ts';
import type { MemberStatus, ShareMember } from '#plan/sharing/share-state.ts';
import { memberRoles, sayInvited, whyInviteFailed } from './invite-form.ts';
import { sayRefused } from './refusals.ts';

/** The rights that can be switched for a member, with short labels. */
export const memberRightChips: readonly (readonly [right: ShareRight, word: string])[] = [
  ['complete', 'Mark done'],
  ['create', 'Create'],
  ['edit', 'Edit'],
  ['delete', 'Delete'],
  ['copy', 'Copy'],
];

/** A row for somebody whose role can't be changed. */
export function fixedRow(name: string, role: string): HTMLElement {
  return makeDiv(
    'share-member',
    makeDiv('wrap-row', makeSpan('share-who', name), makeSpan('share-role', role)),
  );
}

let lastChange: Promise<void> = Promise.resolve();

/** Changes members one after the other. Each change starts from the latest state of the member. */
function changeMember(
  engine: ShareEngine,
  { id, share_id: shareId }: ShareMember,
  change: (member: ShareMember) => Promise<void>,
): Promise<void> {
  const changeNow = async () => {
    const member = recordById([...engine.membersOf(shareId), ...engine.formerOf(shareId)], id);
    if (member) await change(member);
  };
  lastChange = lastChange.then(changeNow).catch(sayRefused);
  return lastChange;
}

/** The ids of members who are being removed. Until the account has answered, they are still there. */
const leaving = new SignalSet<string>();

function removeButton(engine: ShareEngine, member: ShareMember, title: string): HTMLElement {
  const { id } = member;
  const isLeaving = leaving.has(id);
  const remove = () => {
    leaving.add(id);
    void changeMember(engine, member, (current) => engine.removeMember(current)).finally(() =>
      leaving.delete(id),
    );
  };
  const button = makeButton('mini-btn', remove, isLeaving ? 'Removing…' : 'Remove');
  button.disabled = isLeaving;
  button.title = button.ariaLabel = title;
  return button;
}

function rightChips(engine: ShareEngine, member: ShareMember): Child {
  if (member.role === 'coowner') return 'Everything, and manage people';
  const rights = effectivePermissions(member);
  return memberRightChips.map(([right, word]) => {
    const flip = () =>
      changeMember(engine, member, async (current) => {
        // It may have been switched already, by somebody else or by the last press.
        if (effectivePermissions(current)[right] !== rights[right]) return;
        await engine.updateMember(current, { perms: withSwitchedRight(current, right) });
      });
    return buildElement(
      'button',
      {
        class: rights[right] ? 'mini-btn share-right on' : 'mini-btn share-right',
        type: 'button',
        title: recordById(shareRights, right)?.label,
        'aria-pressed': String(rights[right]),
        onClick: flip,
      },
      word,
    );
  });
}

const statusLabels: Readonly<Record<MemberStatus, string>> = {
  invited: 'Invited',
  active: 'Joined',
  declined: 'Declined',
  left: 'Left',
  removed: 'Left',
};

/** The line with a member's address, their status, and what can be done about them. */
function memberLine({ email, status }: ShareMember, ...actions: HTMLElement[]): HTMLElement {
  const label = makeSpan(status === 'active' ? 'share-status is-on' : 'share-status', statusLabels[status]);
  return makeDiv('wrap-row', makeSpan('share-who', email, label), makeDiv('share-acts', actions));
}

/** The row of an invited or joined member, with their role and rights. */
export function memberRow(engine: ShareEngine, member: ShareMember): HTMLElement {
  const { email, role } = member;
  const roles = selectControl(`Role for ${email}`, role, memberRoles, (picked) =>
    changeMember(engine, member, (current) => engine.updateMember(current, { role: picked, perms: {} })),
  );
  roles.dataset.keepSelect = '';
  const rights = makeDiv('share-rights wrap-row', makeSpan('share-can', 'Can'), rightChips(engine, member));
  rights.role = 'group';
  rights.ariaLabel = `What ${email} can do`;
  return buildElement(
    'div',
    { class: 'share-member' },
    memberLine(member, roles, removeButton(engine, member, `Remove ${email}`)),
    rights,
  );
}

/** The row of somebody who has left the share or declined the invitation. */
export function formerMemberRow(engine: ShareEngine, member: ShareMember, noun: string): HTMLElement {
  const { email, role, share_id: shareId } = member;
  const inviteAgain = async () => {
    again.disabled = true;
    try {
      const isSent = await engine.invite(shareId, email, role);
      sayInvited(isSent ? `Invite sent to ${email}` : `Invited ${email} again`);
    } catch (error) {
      sayInvited(whyInviteFailed(error));
    }
    again.disabled = false;
  };
  const again = makeButton('mini-btn', inviteAgain, 'Invite again');
  again.title = `Ask ${email} to join this ${noun} again`;
  return buildElement(
    'div',
    { class: 'share-member' },
    memberLine(member, again, removeButton(engine, member, `Take ${email} off this list of people`)),
  );
}
