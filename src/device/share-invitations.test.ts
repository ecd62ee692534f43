/*
 * Checks how invitations are worded under the bell, and that an answer reaches their source with
 * the share's id.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { openInvites, setShareInvites } from './notices.ts';
import { showShareInvitations } from './share-invitations.ts';

test('invitations to shares can be answered under the bell', () => {
  onTestFinished(() => setShareInvites(undefined));
  const pending = [{ id: 's', name: 'Trip', owner_email: 'ben@example.org' }];
  const respond = vi.fn(async () => true);
  showShareInvitations({ pending: () => pending, respond });
  // Added after the source was handed over: it is listed only because pending() is called again on
  // reading.
  pending.push({ id: 'n', name: '', owner_email: null, board_kind: 'notebook' } as never);
  expect(openInvites().map(({ text }) => text)).toEqual([
    'ben@example.org wants to share “Trip” with you',
    'Someone wants to share “a notebook” with you',
  ]);
  openInvites()[0]?.respond(true);
  expect(respond).toHaveBeenCalledWith('s', true);
});
