import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { isEmailAddress } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { type MemberRole, roleLabels } from '#plan/sharing/rights.ts';
import type { Share } from '#plan/sync/share-state.ts';

/** The roles that a member can have. */
export const memberRoles = (['coowner', 'participant', 'viewer'] as const).map((id) => ({
  id,
  label: roleLabels[id],
}));

const saysMs = 2_800;

/** What is said when an invitation does not get through. */
export const notInvited = 'Couldn’t invite them. Please try again.';

/** What people are told of an invitation. */
export const sayInvited = (text: string): void => showLightToast(text, saysMs);

/** The next invitation. It outlasts the drawings of a panel, until one for something else opens. */
interface InviteDraft {
  readonly key: string;
  email: string;
  role: MemberRole;
  /** Why it could not go out. */
  problem: string;
  isOnItsWay: boolean;
}

const emptyDraft = (key: string): InviteDraft => ({
  key,
  email: '',
  role: 'participant',
  problem: '',
  isOnItsWay: false,
});
let draft = emptyDraft('');

/** Begins a new invitation, unless the last one was for the same thing. */
export function openInviteDraft(key: string): void {
  if (draft.key !== key) draft = emptyDraft(key);
}

/** What people are invited to. */
export interface InviteTarget {
  engine: ShareEngine;
  /** None while it is not shared yet. */
  share: Share | undefined;
  /** What it is called in sentences. */
  noun: string;
  /** Makes the share with the first invitation. */
  makeShare?: () => Promise<Share | undefined>;
}

function problemWith(address: string, { engine, share, noun }: InviteTarget): string {
  if (!isEmailAddress(address)) return 'Enter an email address.';
  const members = share ? engine.membersOf(share.id) : [];
  const known = [engine.myEmail, share?.owner_email, ...members.map(({ email }) => email)];
  return known.some((email) => email?.toLowerCase() === address) ? `They’re already on this ${noun}.` : '';
}

/** Sends the invitation, and gives what came in the way. */
async function send(address: string, role: MemberRole, target: InviteTarget): Promise<string> {
  const { engine, noun, makeShare } = target;
  try {
    const share = target.share ?? (await makeShare?.());
    if (!share) return notInvited;
    const isSent = await engine.invite(share.id, address, role);
    sayInvited(isSent ? `Invite sent to ${address}` : `Shared with ${address}`);
    return '';
  } catch (error) {
    const isKnown = error instanceof Error && /duplicate/i.test(error.message);
    return isKnown ? `They’re already on this ${noun}.` : notInvited;
  }
}

/** Invites people by e-mail. */
export function inviteForm(target: InviteTarget, redraw: () => void): HTMLElement {
  const { tablesMissing } = target.engine;
  // Whatever opens meanwhile has an invitation of its own.
  const invitation = draft;

  const email = textInput('name@example.com', invitation.email);
  email.inputMode = 'email';
  email.ariaLabel = 'Email';
  email.addEventListener('input', () => {
    invitation.email = email.value;
    invitation.problem = '';
  });
  const role = selectControl('Role', invitation.role, memberRoles, (picked) => {
    invitation.role = picked;
  });
  role.dataset.keepSelect = '';

  const invite = async () => {
    const address = invitation.email.trim().toLowerCase();
    invitation.problem = problemWith(address, target);
    if (!invitation.problem) {
      invitation.isOnItsWay = true;
      redraw();
      invitation.problem = await send(address, invitation.role, target);
      invitation.isOnItsWay = false;
      // The next address may be there by now.
      const isStillThere = invitation.email.trim().toLowerCase() === address;
      if (!invitation.problem && isStillThere) invitation.email = '';
    }
    redraw();
  };
  const button = makeButton('mini-btn is-main', invite, 'Invite');
  button.disabled = invitation.isOnItsWay;
  email.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    button.click();
  });

  const problem =
    invitation.problem || (tablesMissing && 'Sharing isn’t set up on this server yet (run sharing.sql).');
  return makeDiv(
    'share-invite',
    email,
    role,
    button,
    problem && buildElement('p', { class: 'share-problem', role: 'alert' }, problem),
  );
}
