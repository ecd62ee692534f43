import { showPlainToast } from '#foundation/ui/toasts.ts';
import { refreshNotices, type ShareInviteSource, setShareInvites } from './notices.ts';

/** Something that somebody offers to share with the person. */
interface OfferedShare {
  readonly id: string;
  readonly name: string;
  readonly owner_email: string | null;
  readonly board_kind?: string;
}

/** What the bell asks of whoever knows the shares. */
interface ShareOffers {
  pending(): readonly OfferedShare[];
  /** False when the account did not take the answer. */
  respond(shareId: string, accept: boolean): Promise<boolean>;
}

function invitationText({ name, owner_email: owner, board_kind: kind }: OfferedShare): string {
  const what = name || (kind === 'notebook' ? 'a notebook' : 'a board');
  return `${owner || 'Someone'} wants to share “${what}” with you`;
}

/** Lets the bell ask the person about what others want to share with them. */
export function showShareInvitations(offers: ShareOffers): void {
  const list: ShareInviteSource['list'] = () =>
    offers.pending().map((share) => ({ id: share.id, text: invitationText(share) }));
  const respond = async (id: string, accept: boolean) => {
    const isTaken = await offers.respond(id, accept);
    if (!isTaken) showPlainToast('Your answer didn’t get through. Please try again.');
    // The account's own notice of the invitation is read now, or gone.
    refreshNotices();
  };
  setShareInvites({ list, respond });
}
