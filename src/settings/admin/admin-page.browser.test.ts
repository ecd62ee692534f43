import { afterEach, expect, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { choose, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { closeAllOverPage } from '#shell/cells.ts';
import { type PageContext, pageBuilder, registerPages } from '#shell/page-builders.ts';
import { renderAdminPage } from './admin-page.ts';

registerPages({ admin: renderAdminPage });

const before = { ...buildConfig };
afterEach(() => {
  Object.assign(buildConfig, before);
  closeAllOverPage();
  document.body.replaceChildren();
});

const account = (email: string, last_active: string | null) => ({ email, last_active, joined: '2026-01-01' });

/** The page as an account sees it, and what the backend is asked. */
function openAdmin(email: string, answer: (path: string, body: { p_email?: string }) => Promise<unknown>) {
  Object.assign(buildConfig, { adminAccounts: ['boss@example.org'] });
  const rest = vi.fn((_method: string, path: string, body: object) => answer(path, body));
  const context = { store: makeStore(), sync: { email, rest } } as unknown as PageContext;
  document.body.replaceChildren(followedDiv('', () => [pageBuilder('admin')?.(context) ?? new Text()]));
  return rest;
}

const text = () => document.body.textContent;
const emails = () => [...document.querySelectorAll('tbody td:first-child')].map((cell) => cell.textContent);

test('who does not administer sees nothing, and nothing is asked for them', () => {
  const rest = openAdmin('ann@example.org', async () => ({}));
  expect(text()).toBe('AdminSign in with an admin account to see this page.');
  expect(rest).not.toHaveBeenCalled();
});

test('accounts that were never active come last either way, and each leads to its own events', async () => {
  const people = [
    { ...account('ann', '2026-01-02'), phone: true },
    { ...account('ben', null), phone: false },
    account('cleo', '2026-03-04'),
  ];
  let answerAll = (_events: object) => {};
  openAdmin('boss@example.org', async (path, { p_email }) => {
    if (path === 'rpc/admin_accounts') return people;
    if (path !== 'rpc/admin_events') throw new Error('Not an admin');
    if (p_email) return { rows: [{ at: '2026-01-02T10:00:00Z', name: `${p_email} was here` }] };
    return new Promise((done) => {
      answerAll = done;
    });
  });
  await vi.waitFor(() => expect(text()).toContain('This account is not an admin.'));
  press('Power users');
  await vi.waitFor(() => expect(emails()).toHaveLength(3));
  press('Sort by Last active');
  expect(emails()).toEqual(['cleo', 'ann', 'ben']);
  const heads = [...document.querySelectorAll('th')].map((head) => head.textContent);
  const phones = [...document.querySelectorAll('tbody tr')].map(
    (row) => row.children[heads.indexOf('Phone app')]?.textContent,
  );
  expect(phones).toEqual(['—', 'Yes', 'No']);
  press('Sort by Last active');
  expect(emails()).toEqual(['ann', 'cleo', 'ben']);

  // An answer that comes late is not shown for the account that was chosen meanwhile.
  press('Events');
  choose('Account', 'cleo');
  await vi.waitFor(() => expect(text()).toContain('cleo was here'));
  answerAll({ rows: [{ at: '2026-01-02T10:00:00Z', name: 'everybody was here' }] });
  await Promise.resolve();
  expect(text()).not.toContain('everybody');
});
