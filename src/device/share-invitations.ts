import { showPlainToast } from '#foundation/ui/toasts.ts';
import { type ShareInviteSource, setShareInvites } from './notices.ts';

/** A share to which the person is invited. */
interface OfferedShare {
  readonly id: string;
  readonly name: string;
  readonly owner_email: string | null;
  readonly board_kind?: string;
}

/** What the bell needs from the engine for shares. */
interface ShareOffers {
  pending(): readonly OfferedShare[];
  /** Returns false if the account hasn't accepted the answer. */
  respond(shareId: string, accept: boolean): Promise<boolean>;
}

function invitationText({ name, owner_email: owner, board_kind: kind }: OfferedShare): string {
  const what = name || (kind === 'notebook' ? 'a notebook' : 'a board');
  return `${owner || 'Someone'} wants to share “${what}” with you`;
}

/** Shows invitations to shares under the bell, where the person can answer them. */
export function showShareInvitations(offers: ShareOffers): void {
  const list: ShareInviteSource['list'] = () =>
    offers.pending().map((share) => ({ id: share.id, text: invitationText(share) }));
  const respond = async (id: string, accept: boolean) => {
    const isTaken = await offers.respond(id, accept);
    if (!isTaken) showPlainToast('Your answer didn’t get through. Please try again.');
  };
  setShareInvites({ list, respond });
}
