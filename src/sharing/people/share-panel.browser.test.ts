/*
 * Drives the sharing panels in a real page, finding controls by their labels, while the mocked
 * backend call decides which requests fail. Checks right after a press cover what is drawn at
 * once, and vi.waitFor covers what depends on an answer.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { followedDiv } from '#foundation/ui/parts.ts';
import { makeList } from '#kit/plans.ts';
import { button, choose, field, press, toastText, write } from '#kit/screen.ts';
import { ben, makeMember, makeShare, startSharing } from '#kit/sharing.ts';
import { makeStore } from '#kit/stores.ts';
import type { Share, ShareMember } from '#plan/sharing/share-state.ts';
import { sharePanel, sharePeoplePanel, shareSettingsPane } from './share-panel.ts';
import { sharedMark, sharedWith } from './shared-mark.ts';

// Empties only the page. Invitation drafts live in a module-level map, so text left in the field
// for list:l-home is there again when a later test opens that panel.
afterEach(() => document.body.replaceChildren());

const home = { kind: 'list', id: 'l-home', name: 'Home' } as const;

async function openPanel(shares: Share[], members: ShareMember[] = []) {
  const sharing = await startSharing(makeStore({ lists: [makeList('Home')] }), shares, members);
  document.body.append(followedDiv('', () => [sharePanel(sharing.engine, home)]));
  return sharing;
}
const says = () => document.body.textContent ?? '';

function invite(address: string) {
  write('Email', address);
  press('Invite');
}

test('the first invitation creates the share, and an error is shown while the address stays in the field', async () => {
  const { engine, rest } = await openPanel([]);
  expect(says()).toContain('Not shared yet');
  expect(sharedMark('list', 'l-home')).toBeNull();
  for (const [address, problem] of [
    ['', 'Enter an email address.'],
    ['ben@example', 'Enter an email address.'],
    [' Me@Example.org', 'They’re already on this list.'],
  ] as const) {
    invite(address);
    expect(says()).toContain(problem);
  }
  expect(engine.owned()).toEqual([]);

  // Queued answers are used in order: the first request gets the usual answer and the second
  // fails. Sharing comes before inviting, so the later attempts also show that no second share is
  // made.
  rest
    .mockImplementationOnce(rest.getMockImplementation() as typeof rest)
    .mockRejectedValueOnce(new Error('down'));
  invite(' Ben@Example.org ');
  expect(button('Invite')).toHaveProperty('disabled', true);
  await vi.waitFor(() => expect(says()).toContain('Couldn’t invite them. Please try again.'));
  rest.mockRejectedValueOnce(new Error('Too many invitations wait for an answer.'));
  press('Invite');
  await vi.waitFor(() => expect(says()).toContain('Earlier invitations to them still wait for an answer.'));
  // The field keeps the raw text, with its spaces and capitals. Only a successful invitation
  // clears it.
  expect(field('Email').value).toBe(' Ben@Example.org ');
  press('Invite');
  await vi.waitFor(() => expect(toastText()).toBe('Shared with ben@example.org'));
  await vi.waitFor(() => expect(says()).toContain('People · 1'));
  expect(engine.owned()).toHaveLength(1);
  expect(field('Email').value).toBe('');
  expect(sharedMark('list', 'l-home')?.title).toBe('Shared');
  invite('ben@example.org');
  expect(says()).toContain('They’re already on this list.');
  press('Stop sharing');
  press('Yes, stop sharing');
  // The refused address is checked again whenever the members change, so the message goes away
  // without any typing once the share has ended.
  await vi.waitFor(() => expect(says()).not.toContain('They’re already on this list.'));
});

test('the rights of a member are changed one by one, and a failed change is shown as undone', async () => {
  const { engine, rest } = await openPanel([makeShare('s', 'l-home')], [makeMember('s', 'ben@example.org')]);
  const perms = () => engine.membersOf('s')[0]?.perms;
  // The second press doesn't wait until the first change is saved.
  press('Edit');
  press('Delete');
  // Both rights survive because changes are queued and each starts from the member's latest state.
  // If the second had started from the state at the press, it would have saved only the delete
  // right.
  await vi.waitFor(() => expect(perms()).toEqual({ edit: true, delete: true }));
  await vi.waitFor(() => expect(button('Delete').ariaPressed).toBe('true'));

  rest.mockRejectedValueOnce(new Error('down'));
  const role = 'Role for ben@example.org';
  choose(role, 'Viewer');
  // The menu shows Viewer at once, while the stored role never changes. Only the redraw after a
  // refusal brings participant back.
  await vi.waitFor(() => expect(field(role).value).toBe('participant'));
  expect(toastText()).toBe('down');
  choose(role, 'Co-owner');
  await vi.waitFor(() => expect(says()).toContain('Everything, and manage people'));
  // Choosing a role also sends empty perms, so the edit and delete rights switched on above are
  // gone.
  expect(perms()).toEqual({});
});

test('a member is removed, a former one invited again, and everybody loses the list when sharing stops', async () => {
  const { engine } = await openPanel(
    [makeShare('s', 'l-home')],
    [makeMember('s', 'ben@example.org'), makeMember('s', 'cleo@example.org', { status: 'left' })],
  );
  press('Invite again');
  await vi.waitFor(() => expect(toastText()).toBe('Invited cleo@example.org again'));
  // Somebody who left is listed but not counted, so the number goes from 1 to 2 when cleo is
  // invited again.
  await vi.waitFor(() => expect(says()).toContain('People · 2'));
  expect(sharedWith('list', 'l-home')).toBe(2);
  write('Email', 'half-typed');
  press('Remove ben@example.org');
  expect(says()).toContain('Removing…');
  await vi.waitFor(() => expect(says()).toContain('People · 1'));
  // Only the part with the people is redrawn. The form's element stays in place, and with it the
  // focus and the half-typed address.
  expect(document.activeElement, 'who types goes on typing').toBe(field('Email'));
  expect(field('Email').value).toBe('half-typed');
  press('Stop sharing');
  press('Yes, stop sharing');
  expect(says()).toContain('Stopping…');
  await vi.waitFor(() => expect(says()).toContain('Not shared yet'));
  expect(engine.owned()).toEqual([]);
});

test('a co-owner manages the members, but not the settings of the owner', async () => {
  const { engine } = await startSharing(
    makeStore(),
    [makeShare('s', 'l', { owner_id: ben, owner_email: 'ben@example.org' })],
    [
      makeMember('s', 'me@example.org', { user_id: 'u-me', role: 'coowner' }),
      makeMember('s', 'cleo@example.org'),
    ],
  );
  document.body.append(followedDiv('', () => [sharePeoplePanel(engine, 's', 'list')]));
  // The person's own membership isn't counted or listed among the others: two members are passed
  // in, but the heading says 1, and the person has the fixed row after the owner's.
  expect(says()).toMatch(/People · 1ben@example\.orgOwnerYouCo-ownercleo@example\.org/);
  expect(says()).not.toMatch(/Stop sharing|Notify/);
  // The owner isn't one of the members, so this address is recognised by the share's owner_email.
  invite('ben@example.org');
  expect(says()).toContain('They’re already on this list.');
});

test("while sharing isn't available, its settings say why", async () => {
  expect(shareSettingsPane(home).textContent).toBe('Sharing needs you signed in to your account.');
  const { rest, engine } = await openPanel([makeShare('s', 'l-home')]);
  const { SupabaseError } = await import('#cloud/backend-error.ts');
  rest.mockRejectedValueOnce(new SupabaseError('no table', 404));
  // Syncs directly, because a panel skips its own sync within five seconds of the last one, even
  // if another panel made it.
  await engine.run();
  await vi.waitFor(() =>
    expect(says()).toContain('Sharing isn’t set up on this server yet (run sharing.sql).'),
  );
  // The open panel stays and names the missing tables, while a newly built pane finds sharing
  // unavailable and returns only a note.
  expect(shareSettingsPane(home).textContent).toMatch(/^Sharing is not reachable right now\./);
});
