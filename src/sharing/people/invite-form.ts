import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { Signal } from '#foundation/signals.ts';
import { isEmailAddress } from '#foundation/text.ts';
import { addButton } from '#foundation/ui/add-button.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { effect, standingDiv } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { type MemberRole, roleLabels } from '#plan/sharing/rights.ts';
import type { Share } from '#plan/sharing/share-state.ts';

/** The roles that a member can have. */
export const memberRoles = (['coowner', 'participant', 'viewer'] as const).map((id) => ({
  id,
  label: roleLabels[id],
}));

const saysMs = 2_800;

const notInvited = 'Couldn’t invite them. Please try again.';

/** Says why an invitation couldn't be sent. */
export function whyInviteFailed(error: unknown): string {
  // The account takes only a few invitations to somebody who hasn't answered any yet.
  const isUnanswered = error instanceof Error && /wait for an answer/i.test(error.message);
  return isUnanswered ? 'Earlier invitations to them still wait for an answer.' : notInvited;
}

/** Shows a short message about an invitation. */
export const sayInvited = (text: string): void => showLightToast(text, saysMs);

/** An invitation that hasn't been sent yet. */
interface InviteDraft {
  email: string;
  role: MemberRole;
}

/** Drafts by the key of their target. They are kept when a window closes. */
const drafts = new Map<string, InviteDraft>();

/** The item to which people are invited. */
export interface InviteTarget {
  /** Identifies the target among all drafts. */
  key: string;
  engine: ShareEngine;
  /** Returns undefined while the item isn't shared yet. */
  findShare: () => Share | undefined;
  /** The word for the item in messages, such as "list". */
  noun: string;
  /** Shares the item. Called with the first invitation. */
  makeShare?: () => Promise<Share | undefined>;
}

function problemWith(address: string, { engine, findShare, noun }: InviteTarget): string {
  if (!isEmailAddress(address)) return 'Enter an email address.';
  const share = findShare();
  const members = share ? engine.membersOf(share.id) : [];
  const known = [engine.myEmail, share?.owner_email, ...members.map(({ email }) => email)];
  return known.some((email) => email?.toLowerCase() === address) ? `They’re already on this ${noun}.` : '';
}

/** Sends an invitation. Returns an error message, or an empty text on success. */
async function send(address: string, role: MemberRole, target: InviteTarget): Promise<string> {
  const { engine, findShare, noun, makeShare } = target;
  try {
    const share = findShare() ?? (await makeShare?.());
    if (!share) return notInvited;
    const isSent = await engine.invite(share.id, address, role);
    sayInvited(isSent ? `Invite sent to ${address}` : `Shared with ${address}`);
    return '';
  } catch (error) {
    const isKnown = error instanceof Error && /duplicate/i.test(error.message);
    return isKnown ? `They’re already on this ${noun}.` : whyInviteFailed(error);
  }
}

function fillForm(form: HTMLElement, target: InviteTarget): void {
  const draft = drafts.get(target.key) ?? { email: '', role: 'participant' };
  drafts.set(target.key, draft);

  const problem = buildElement('p', { class: 'share-problem', role: 'alert' });
  /**
   * The rejected address, if there is one, and any other error. The message for the address is worked out again when
   * the members change.
   */
  const refused = new Signal<string | undefined>(undefined);
  const failure = new Signal('');
  const textNow = () =>
    failure.value || (refused.value === undefined ? '' : problemWith(refused.value, target));
  const say = (address?: string, text = '') => {
    refused.value = address;
    failure.value = text;
    drawNow();
  };
  const email = textInput('name@example.com', draft.email);
  email.inputMode = 'email';
  email.ariaLabel = 'Email';
  email.addEventListener('input', () => {
    draft.email = email.value;
    say();
  });
  const role = selectControl('Role', draft.role, memberRoles, (picked) => {
    draft.role = picked;
  });
  role.dataset.keepSelect = '';

  const invite = async () => {
    const typed = email.value;
    const address = typed.trim().toLowerCase();
    say(address);
    if (textNow()) return;
    say();
    button.disabled = true;
    const why = await send(address, draft.role, target);
    say(undefined, why);
    button.disabled = false;
    // The person may already have typed the next address.
    if (!why && email.value === typed) draft.email = email.value = '';
  };
  const button = addButton(email, invite, 'Invite', 'mini-btn is-main');
  form.append(email, role, button, problem);
  effect(problem, () => {
    problem.textContent = textNow();
    problem.hidden = !problem.textContent;
  });
}

/** The form that invites people by email. Its element is kept when everything around it is redrawn. */
export function inviteForm(target: InviteTarget): HTMLElement {
  return standingDiv('share-invite', undefined, (form) => fillForm(form, target));
}
