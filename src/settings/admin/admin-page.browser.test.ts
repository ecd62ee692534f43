/*
 * Tests the admin page through its registered builder, with a fake `rest` in place of the backend.
 * `openAdmin` makes one address an admin, draws the page and lets each test answer the procedures
 * by path. The reports and the chosen tab live in modules and outlast a single drawing, so the
 * cleanup after each test closes what is open as well as emptying the document.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { choose, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { type PageContext, pageBuilder, registerPages } from '#shell/page-builders.ts';
import { closeAllOverPage } from '#shell/shell-state.ts';
import { renderAdminPage } from './admin-page.ts';

registerPages({ admin: renderAdminPage });

/**
 * A copy, because `openAdmin` writes into the shared configuration and the values have to be put
 * back afterwards.
 */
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
  // The page is drawn inside a followed element, so that it is drawn again when a press changes
  // the tab or an answer arrives.
  document.body.replaceChildren(followedDiv('', () => [pageBuilder('admin')?.(context) ?? new Text()]));
  return rest;
}

const text = () => document.body.textContent;
const cells = (part: string) => [...document.querySelectorAll(part)].map((cell) => cell.textContent);
const emails = () => [...document.querySelectorAll('tbody td:first-child')].map((cell) => cell.textContent);

test('who does not administer sees nothing, and nothing is asked for them', () => {
  const rest = openAdmin('ann@example.org', async () => ({}));
  // `textContent` joins the heading and the message without a space.
  expect(text()).toBe('AdminSign in with an admin account to see this page.');
  expect(rest).not.toHaveBeenCalled();
});

test('accounts that were never active come last either way, and each leads to its own events', async () => {
  // The three accounts cover each case of the phone column: true gives "Yes", false gives "No",
  // and a missing value gives "—".
  const people = [
    { ...account('ann', '2026-01-02'), phone: true },
    { ...account('ben', null), phone: false },
    account('cleo', '2026-03-04'),
  ];
  // Will hold the function that answers the request for all accounts, so that the test can let
  // that answer come last.
  let answerAll = (_events: object) => {};
  openAdmin('boss@example.org', async (path, { p_email }) => {
    if (path === 'rpc/admin_accounts') return people;
    // The reports of the first tab fail with this, and `failureText` turns it into the sentence
    // awaited below.
    if (path !== 'rpc/admin_events') throw new Error('Not an admin');
    if (p_email) {
      return { email: p_email, rows: [{ at: '2026-01-02T10:00:00Z', name: `${p_email} was here` }] };
    }
    return new Promise((done) => {
      answerAll = done;
    });
  });
  await vi.waitFor(() => expect(text()).toContain('This account is not an admin.'));
  press('Power users');
  await vi.waitFor(() => expect(emails()).toHaveLength(3));
  // The first press puts the latest date on top and the second the earliest. Ben has no date and
  // stays at the end both times.
  press('Sort by Last active');
  expect(emails()).toEqual(['cleo', 'ann', 'ben']);
  const heads = [...document.querySelectorAll('th')].map((head) => head.textContent);
  // The column is looked up by its heading, so the check doesn't depend on where it stands. The
  // rows are in the order cleo, ann, ben at this point.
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
  // This answers the question asked before cleo was chosen. Choosing her made the report forget
  // that request, so its answer no longer counts.
  answerAll({ rows: [{ at: '2026-01-02T10:00:00Z', name: 'everybody was here' }] });
  await Promise.resolve();
  expect(text()).not.toContain('everybody');
});

test('events are counted over a longer time for one account than for all', async () => {
  const counts = [{ name: 'task_created', d1: 2, d7: 5, d45: 1200 }];
  const older = [{ name: 'task_deleted', n: 3400 }];
  openAdmin('boss@example.org', async (path, { p_email }) => {
    if (path === 'rpc/admin_accounts') return [account('ann', null)];
    if (path !== 'rpc/admin_events') return undefined;
    // `older` is filled only when one account is asked for, as the line about earlier events
    // belongs to that view.
    return { at: '2026-01-02T10:00:00Z', email: p_email ?? '', counts, older: p_email ? older : [] };
  });
  press('Events');
  choose('Account', 'All accounts');
  await vi.waitFor(() => expect(text()).toContain('By event, every account — last day and 7 days'));
  // The same counts give different columns: all accounts show `d1` and `d7`, here 2 and 5, while
  // one account shows `d7` and `d45`, here 5 and 1,200.
  expect(cells('th, td')).toEqual(['Event', '1 day', '7 days', 'task_created', '2', '5']);
  choose('Account', 'ann');
  await vi.waitFor(() => expect(text()).toContain('By event — last 7 and 45 days'));
  expect(cells('th, td')).toEqual(['Event', '7 days', '45 days', 'task_created', '5', '1,200']);
  expect(text()).toContain('Before the last 45 days (counts only)task_deleted 3,400');
});

test('the numbers are shown without what can’t be told, and each section is reached from any tab', async () => {
  // Answers 0 for whatever name is read, which spares the test from listing the counts it doesn't
  // look at.
  const none = new Proxy({}, { get: () => 0 });
  // Activity went from 120 to 90, which is the −30 expected at the end. The completed tasks have 0
  // for the week before, so their figure stands there without a comparison.
  const accounts = { total: 200, new_7: 4, active_7: 90, active_prev_7: 120 };
  openAdmin('boss@example.org', async (path) => {
    if (path === 'rpc/admin_insights') {
      // The wording matters: `failureText` recognises a missing procedure by it and gives the "Not
      // set up" note.
      throw new Error('Could not find the function public.admin_insights');
    }
    // An empty list is still an answer, so the table says "0 accounts" and not that one should
    // sign in.
    if (path !== 'rpc/admin_metrics') return [];
    return {
      ...{ at: '2026-01-02T10:00:00Z', accounts, usage: { ...accounts, done_7: 8, done_prev_7: 0 } },
      ...{ features: none, design: none, google: none, phone: none },
      health: { avg_bytes: 1023, max_bytes: 1024 ** 2, presses_waiting: 0, calendar_errors: 0 },
      series: { signups: [], active: [], active_since: null },
      sharing: { by_kind: [], invites_30: 0, accepted_30: 0 },
    };
  });
  // Leaves the numbers first, so that pressing Health has to bring their tab back before it can
  // scroll.
  press('Power users');
  await vi.waitFor(() => expect(text()).toContain('0 accounts'));
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView');
  press('Health');
  // `contexts` holds the element on which each scroll was called, which proves that the right
  // section was reached, and just once.
  await vi.waitFor(() => expect(scroll.mock.contexts).toEqual([document.getElementById('adm-health')]));
  scroll.mockRestore();
  // The average of 1023 stays in bytes, just below the next unit, and 1024² is written as 1.0 MB.
  expect(text()).toContain('1023 Blargest 1.0 MB');
  const notes = cells('.adm-section').filter((section) =>
    section?.includes('Not set up on this project yet'),
  );
  expect(notes).toHaveLength(2);
  expect(cells('.adm-down')).toEqual(['−30']);
  expect(cells('.adm-stat')).toContain('Tasks completed, 7 days8');
});
