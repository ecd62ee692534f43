/*
 * Tests the security card with a partly filled account, checking the text on the card and the file
 * it offers for download. The shared account answers all questions about sign-in, and the tests
 * replace just the status, the facts or the methods they are about. The answers arrive after the
 * first drawing, so the test of the sign-in rows draws the card in a followed element and polls
 * until the rows are right.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { AccountSync } from '#cloud/engines.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { press } from '#kit/screen.ts';
import { parseBackup } from '#plan/backup/backup.ts';
import { emptySyncFacts } from '#plan/sync/sync-facts.ts';
import { leavePage } from '#shell/shell-state.ts';
import { securityCard } from './security-card.ts';

/**
 * Has only what the card reads while it is drawn, hence the casts to the full type below.
 */
const account: Partial<AccountSync> = {
  email: 'ann@example.org',
  facts: emptySyncFacts,
  googleUrl: () => undefined,
  googleEnabled: async () => true,
  signInMethods: async () => undefined,
  twoStepOn: async () => false,
};

afterEach(() => {
  leavePage({ page: 'profile', query: '' }, { page: 'start', query: '' });
  document.body.replaceChildren();
  localStorage.clear();
});

test('the copy of a plan that was kept after a conflict can be downloaded and restored', async () => {
  // The extra setting is put into the stored plan so that the end of the test can prove it is left
  // out of the file.
  const plan = makePlan({ tasks: [makeTask('Mine')], settings: { googleLink: 'key' } as object });
  localStorage.setItem('kept', JSON.stringify(plan));
  const status = { state: 'synced', detail: 'Everything saved', keptCopyKey: 'kept' };
  document.body.append(securityCard({ ...account, status } as AccountSync));
  const files: Blob[] = [];
  // Keeps the browser from starting a real download; the file is caught where its address would be
  // made.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => {
    files.push(file as Blob);
    return '';
  });
  press('Download copy');
  const text = (await files[0]?.text()) ?? '';
  expect(parseBackup(text)).toMatchObject({ ok: true, data: { tasks: [{ title: 'Mine' }] } });
  expect(text).not.toContain('googleLink');
});

test('nothing is said to be saved while a photo waits for its upload', () => {
  // The status claims that all is saved while the facts still count one waiting change. The card
  // must believe the facts.
  const status = { state: 'synced', detail: 'Everything saved' };
  const waiting = { pendingCount: 1, pendingSince: '2026-01-01T09:00:00Z' };
  const facts = { ...emptySyncFacts, configured: true, connected: true, ...waiting };
  document.body.append(securityCard({ ...account, facts, status } as AccountSync));
  expect(document.querySelector('.sync-line')?.textContent).toBe('1 change waiting');
});

// Expected rows are the text of title, state and buttons run together: "Password", "Set" and
// "Change password" make one string. Removing the password is offered only in the last case, where
// Google remains as a way in.
test.each([
  [undefined, ['Change password']],
  [{ password: true, google: false }, ['GoogleNot linked', 'PasswordSetChange password']],
  [{ password: false, google: true }, ['GoogleLinked', 'PasswordNot setAdd password']],
  [{ password: true, google: true }, ['GoogleLinked', 'PasswordSetRemove passwordChange password']],
])('the card shows the ways to sign in, if they are known: %j', async (methods, shown) => {
  const status = { state: 'synced', detail: 'Everything saved' };
  const sync = { ...account, status, signInMethods: async () => methods } as AccountSync;
  document.body.append(followedDiv('', () => [securityCard(sync)]));
  const rows = () => [...(document.querySelector('.gs-card')?.children ?? [])].map((row) => row.textContent);
  await expect
    .poll(rows)
    .toEqual([
      'Your account',
      'ann@example.orgEverything saved',
      ...(methods ? ['Sign-in methods'] : []),
      ...shown,
      'Two-step sign-in: offTurn on',
    ]);
});
