import { expect, onTestFinished, test, vi } from 'vitest';
import { localNotices, openInvites, setShareInvites } from './notices.ts';
import { showShareInvitations } from './share-invitations.ts';

test('the bell asks about what others want to share, and tells when there is something new', () => {
  onTestFinished(() => setShareInvites(undefined));
  const share = { id: 's', name: 'Trip', owner_email: 'ben@example.org' };
  let pending = [share];
  let tell = () => {};
  const respond = vi.fn(async () => {});
  showShareInvitations({
    pending: () => pending,
    respond,
    onChange(listener) {
      tell = listener;
    },
  });
  const heard = vi.fn();
  onTestFinished(localNotices.onChange(heard));
  tell();
  expect(heard).not.toHaveBeenCalled();
  pending = [share, { id: 'n', name: '', owner_email: null, board_kind: 'notebook' } as never];
  tell();
  expect(heard).toHaveBeenCalledOnce();
  expect(openInvites().map(({ text }) => text)).toEqual([
    'ben@example.org wants to share “Trip” with you',
    'Someone wants to share “a notebook” with you',
  ]);
  openInvites()[0]?.respond(true);
  expect(respond).toHaveBeenCalledWith('s', true);
});
