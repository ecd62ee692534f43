/*
 * Runs the gates in a browser with a test store and a fake account, and follows a person from card
 * to card until the text "The plan" appears. The session and the accepted terms lie in
 * localStorage, where the tests write them directly, while signals behind getters of the fake
 * account stand for changes on its side. A changed signal redraws by itself, but a change in
 * storage alone needs a call of `render`. The build settings are shared by the tests, so they are
 * set before a test and restored after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { SupabaseError } from '#cloud/backend-error.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import { Signal } from '#foundation/signals.ts';
import { makeDiv, setChildren } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { removeWindows } from '#foundation/ui/windows.ts';
import { makeTask } from '#kit/plans.ts';
import { toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { ShellOptions } from '#shell/shell-core.ts';
import { Gates } from './gates.ts';

/**
 * A copy, because the tests change the shared settings object in place.
 */
const before = { ...buildConfig };
beforeEach(() => {
  localStorage.clear();
  Object.assign(buildConfig, { backendUrl: 'https://backend.example', backendKey: 'sb_publishable_key' });
});
// The class `is-gated` has to go as well: `draw` calls `clear` only if it is missing, so a
// leftover would change what the next test counts.
afterEach(() => {
  vi.useRealTimers();
  Object.assign(buildConfig, before);
  document.documentElement.classList.remove('is-gated');
  removeWindows();
  setChildren(document.body);
});

/**
 * Puts a session on the device without going through the sign-in card. Calling it again with
 * another id changes the person.
 */
const signIn = (userId = 'ann') =>
  localStorage.setItem('orvane.session.v1', JSON.stringify({ userId, accessToken: 'token' }));
const agreed = (record: object) => localStorage.setItem('orvane.terms.v1', JSON.stringify(record));
const storedTerms = () => JSON.parse(localStorage.getItem('orvane.terms.v1') ?? 'null');
/**
 * Has to equal the `termsVersion` of the gates, or the records stored here would count as outdated
 * and the terms would be asked.
 */
const current = '2026-11-11';

/** The gates of a shell that has only a plan. */
function openApp(given: Partial<AccountSync> = {}, options: ShellOptions = {}) {
  // By default this is an account in sync that has never accepted any terms: `latestTerms` answers
  // null, which leads to the card for a first acceptance.
  const sync = {
    configured: true,
    status: { state: 'synced', detail: '' },
    needsSecondStep: false,
    hasUnsynced: false,
    googleUrl: () => 'https://accounts.example/',
    beginGoogle: vi.fn(),
    emailEnabled: async () => true,
    googleEnabled: async () => true,
    latestTerms: vi.fn(async () => null as string | null),
    acceptTerms: vi.fn(async () => {}),
    rest: vi.fn(async () => null),
    signOut: vi.fn(async (reset?: () => void) => {
      localStorage.removeItem('orvane.session.v1');
      reset?.();
    }),
    // Read from storage on each access, so that the gates notice a sign-out or another person at
    // the next draw.
    get storedUserId() {
      return JSON.parse(localStorage.getItem('orvane.session.v1') ?? '{}').userId;
    },
  };
  // Copies the descriptors rather than the values, so getters in `given` stay getters. Spreading
  // them would read a signal once, here, and later changes would never reach the gates.
  Object.defineProperties(sync, Object.getOwnPropertyDescriptors(given));
  const root = makeDiv('');
  const clear = vi.fn();
  const store = makeStore({ tasks: [makeTask('Read')], notes: [] });
  const host = {
    root,
    store,
    options,
    sync: sync as unknown as AccountSync,
  };
  const gates = new Gates(host);
  document.body.append(root);
  // Draws again when a signal that was read in `draw` changes. The tests call the returned
  // function to force a redraw.
  const render = effect(root, () => {
    if (!gates.draw(clear)) setChildren(root, 'The plan');
  });
  return { ...host, render, clear, sync };
}

/**
 * The exact name matters, since "Sign out" would otherwise match "Sign out anyway" too.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const heading = (name: string) => page.getByRole('heading', { name, level: 1 });
const plan = () => page.getByText('The plan', { exact: true });

test('a new device shows no plan until that of the account has arrived', async () => {
  signIn();
  // The terms come before the waiting gate, so they have to be settled for this test to reach it.
  agreed({ userId: 'ann', version: current });
  const answer = new Signal<'awaited' | 'late' | 'known'>('awaited');
  openApp({
    get isFetchingPlan() {
      return answer.value === 'awaited';
    },
    get isPlanLate() {
      return answer.value === 'late';
    },
  });
  await expect.element(page.getByRole('status')).toHaveTextContent('One moment…');
  expect(plan().elements()).toEqual([]);
  // Neither getter is true now, so the gate falls away and there is nothing to tell.
  answer.value = 'known';
  await expect.element(plan()).toBeVisible();
  expect(toastText()).toBeUndefined();
  // A late plan isn't a gate: the page stays open and only a toast is shown.
  answer.value = 'late';
  await expect.poll(toastText).toContain('Your plan hasn’t arrived yet.');
});

test('a redraw of the sign-in gate keeps the typed text and the current step', async () => {
  const { render, clear } = openApp();
  await press('Create account');
  await page.getByLabelText('Email', { exact: true }).fill('ann@example.org');
  render();
  await expect.element(heading('Create account')).toBeVisible();
  await expect.element(page.getByLabelText('Email', { exact: true })).toHaveValue('ann@example.org');
  // The second draw found `is-gated` already set, so whatever lies above the page wasn't cleared
  // again.
  expect(clear).toHaveBeenCalledOnce();
  // The next person who signs in on this device starts with an empty form.
  signIn();
  agreed({ userId: 'ann', version: current });
  render();
  await expect.element(plan()).toBeVisible();
  expect(document.documentElement.className).not.toContain('is-gated');
  // The draw without a gate has dropped the old card, so a new one is made, which begins at "Sign
  // in" and not at "Create account".
  localStorage.removeItem('orvane.session.v1');
  render();
  await expect.element(heading('Sign in')).toBeVisible();
});

test('the gate explains when the account has ended the session, and when signing in is impossible', async () => {
  const status = { state: 'signed-out', detail: 'You were signed out. Sign in again.' };
  openApp({ status });
  await expect.element(page.getByText(/everything on this device is kept/)).toBeVisible();
  expect(document.body.textContent).not.toContain('are only here');
  // Takes the first application off the page, so that the next expectations can't match its text.
  setChildren(document.body);
  openApp({ status, hasUnsynced: true });
  await expect.element(page.getByText(/are only here/)).toBeVisible();
  setChildren(document.body);
  buildConfig.backendKey = '';
  // A stored session alone doesn't pass the gate, because `nobodyIsIn` asks for backend settings
  // as well.
  signIn();
  openApp({ googleUrl: () => null });
  await expect.element(page.getByText('Sign-in isn’t set up in this build.')).toBeVisible();
});

test("there is no button for Google if the backend doesn't accept Google accounts", async () => {
  openApp({ googleEnabled: async () => false });
  await expect.element(page.getByLabelText('Password', { exact: true })).toBeVisible();
  await expect.element(page.getByText('Continue with Google')).not.toBeInTheDocument();
  await expect.element(page.getByText('or', { exact: true })).not.toBeVisible();
});

test('a new account accepts the terms once, and can say where it has heard of the product', async () => {
  signIn();
  const { sync, render } = openApp();
  await expect.element(heading('Before you start')).toBeVisible();
  // The waiting card came first, so `#show` moves the focus to the new card itself, and the text
  // of that card includes the heading.
  expect(document.activeElement?.textContent, 'reading goes on at the card').toContain('Before you start');
  const go = page.getByRole('button', { name: 'Continue', exact: true });
  await expect.element(go).toBeDisabled();
  await page.getByRole('checkbox').click();
  await press('Reddit');
  await press('Other');
  // Types 102 characters into whatever has the focus, which "Other" must have moved to its field.
  // The 78 letters expected below fit a limit of 80 characters, with the 2 leading spaces trimmed
  // afterwards.
  await userEvent.keyboard(`  ${'x'.repeat(100)}`);
  // The key of the card is still the same, so this redraw must keep the checkbox, the choice and
  // the typed text.
  render();
  // An error that isn't due to the network is thrown on to the card, before the answer is sent or
  // anything is stored. That is why `rest` has just one call at the end.
  sync.acceptTerms.mockRejectedValueOnce(new SupabaseError('Broken', 500));
  await go.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Couldn’t save that. Please try again.');
  await go.click();
  await expect.element(plan()).toBeVisible();
  expect(sync.rest.mock.calls).toEqual([
    [
      'POST',
      'rpc/save_account_source',
      { p_source: 'other', p_other: 'x'.repeat(78), p_first: expect.objectContaining({ land: '/' }) },
    ],
  ]);
  expect(storedTerms()).toEqual({ userId: 'ann', version: current });
});

test("terms that were accepted on another device aren't asked again, but a new version is", async () => {
  signIn();
  // The account already knows the current version, so the check stores it on this device and no
  // card asks for it.
  openApp({ latestTerms: async () => current });
  await expect.element(plan()).toBeVisible();
  setChildren(document.body);
  // Another person, since the device now holds a valid record for the first one and wouldn't ask
  // again.
  signIn('ben');
  // An older version makes `first` false. This changes the heading, leaves out the question about
  // the source, and so sends no answer.
  const { sync } = openApp({ latestTerms: async () => '2025-01-01' });
  await expect.element(heading('Our terms have changed')).toBeVisible();
  expect(page.getByText('Where did you hear about Orvane?').query()).toBeNull();
  await page.getByRole('checkbox').click();
  await press('Continue');
  await expect.element(plan()).toBeVisible();
  expect(sync.rest).not.toHaveBeenCalled();
});

test('without a network nobody has to wait, and the account gets the acceptance later', async () => {
  signIn();
  const offline = new SupabaseError('Failed to fetch', 0);
  const { sync, render } = openApp();
  // The failed call stores the acceptance as pending. The redraw after it finds the pending record
  // and sends it a second time, which succeeds.
  sync.acceptTerms.mockRejectedValueOnce(offline);
  await page.getByRole('checkbox').click();
  await press('Continue');
  await expect.element(plan()).toBeVisible();
  await vi.waitFor(() => expect(storedTerms()).toEqual({ userId: 'ann', version: current }));
  // The record is no longer pending, so this draw must not send anything: one failed call and one
  // repeat make two.
  render();
  expect(sync.acceptTerms).toHaveBeenCalledTimes(2);
});

// Without a network the terms are put off and the plan opens. With another error they are asked,
// as changed terms, because nobody knows whether this is the first time.
test.each([
  [new SupabaseError('Failed to fetch', 0), 'The plan'],
  [new SupabaseError('Broken', 500), 'Our terms have changed'],
])('after four failed checks of the terms (%s), the person sees "%s"', async (failure, met) => {
  // Has to come before `openApp`, as the first draw already starts the check. Only `setTimeout` is
  // faked, since the pauses between the attempts use it.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  signIn();
  const { sync, root } = openApp({
    latestTerms: vi.fn(async () => {
      throw failure;
    }),
  });
  expect(root.textContent).toContain('One moment…');
  // The pauses are 1,500, 3,000 and 6,000 ms, so the fourth and last attempt comes after 10,500
  // ms. At 10,400 ms the third pause is still running.
  await vi.advanceTimersByTimeAsync(10_400);
  expect(root.textContent).toContain('One moment…');
  await vi.advanceTimersByTimeAsync(100);
  expect(root.textContent).toContain(met);
  expect(sync.latestTerms).toHaveBeenCalledTimes(4);
});

test('signing out before the second step shows a warning if changes would be lost', async () => {
  signIn();
  // `run` succeeds but `hasUnsynced` stays true, as if the sync had left changes behind.
  const { sync, store } = openApp({ needsSecondStep: true, hasUnsynced: true, run: vi.fn(async () => {}) });
  await press('Sign out');
  await press('Cancel');
  expect(store.data.tasks).toHaveLength(1);
  await press('Sign out');
  await press('Sync now');
  await expect.element(page.getByText(/Still not synced — .* Sign out now and they are lost/)).toBeVisible();
  expect(sync.signOut).not.toHaveBeenCalled();
  await press('Sign out anyway');
  expect(sync.signOut).toHaveBeenCalledOnce();
  // Signing out also empties the plan on the device, so the task from `openApp` must be gone.
  expect(store.data.tasks.some((task) => task.title === 'Read')).toBe(false);
});

test('signing out after a sync waits until changes to shares have arrived', async () => {
  signIn();
  const unsent = 'orvane.shares.unsent.1.1.tab';
  // The account itself reports nothing unsynced. This entry alone makes signing out offer a sync
  // first.
  localStorage.setItem(unsent, '{}');
  const run = vi.fn(async () => {});
  const { sync } = openApp({ needsSecondStep: true, run });
  await press('Sign out');
  await press('Sync now');
  await vi.waitFor(() => expect(run).toHaveBeenCalled());
  // The sync has run, but the entry is still there, so signing out has to keep waiting until the
  // next line removes it.
  expect(sync.signOut).not.toHaveBeenCalled();
  localStorage.removeItem(unsent);
  await vi.waitFor(() => expect(sync.signOut).toHaveBeenCalledOnce());
});

test('signing out shows a warning if a photo isn’t in the account yet', async () => {
  signIn();
  const pending = 'orvane.photos.pending.v1';
  // One photo that waits counts as one change in the warning, even though the account reports
  // nothing unsynced.
  localStorage.setItem(pending, '["im-roof"]');
  const { sync } = openApp({ needsSecondStep: true, run: vi.fn(async () => {}) });
  await press('Sign out');
  await press('Sync now');
  await expect.element(page.getByText('Still not synced — 1 change waiting.')).toBeVisible();
  expect(sync.signOut).not.toHaveBeenCalled();
  localStorage.removeItem(pending);
  await press('Sync now');
  await vi.waitFor(() => expect(sync.signOut).toHaveBeenCalledOnce());
});

// The rows hold a storage key, a content that counts as begun, and one that doesn't: a blank
// title, an empty list, or a text under a `change:` key.
test.each([
  ['orvane.capture.draft', { title: 'Shower Kern' }, { title: ' ' }],
  ['orvane.shares.refused', ['Ring twice'], []],
  ['orvane.comments.begun', { 'task:1': 'Ring first' }, { 'change:c1': 'As it was sent' }],
])('signing out shows a warning if something was begun but not added (%s)', async (key, begun, none) => {
  signIn();
  localStorage.setItem(key, JSON.stringify(begun));
  const pending = 'orvane.photos.pending.v1';
  localStorage.setItem(pending, '["im-roof"]');
  const { sync } = openApp({ needsSecondStep: true, run: vi.fn(async () => {}) });
  await press('Sign out');
  // Giving up the unsynced photo doesn't cover what was begun, so a second warning follows.
  await press('Sign out anyway');
  await expect.element(page.getByText('What you began isn’t added or sent yet')).toBeVisible();
  await press('Cancel');
  await press('Sign out');
  // Removed while the first warning is open, so that the sync now succeeds and leads straight to
  // the second warning.
  localStorage.removeItem(pending);
  await press('Sync now');
  // The same without a change that waits.
  for (const _ of ['after the sync', 'at once']) {
    await expect.element(page.getByText('What you began isn’t added or sent yet')).toBeVisible();
    // With no change waiting, there is no sync to offer here.
    expect(page.getByText('Sync now').query()).toBeNull();
    await press('Cancel');
    expect(sync.signOut).not.toHaveBeenCalled();
    await press('Sign out');
  }
  await press('Cancel');
  localStorage.setItem(key, JSON.stringify(none));
  await press('Sign out');
  expect(sync.signOut).toHaveBeenCalledOnce();
});

test('the second step accepts six digits, and reports a wrong code', async () => {
  signIn();
  agreed({ userId: 'ann', version: current });
  // A signal, so that the accepted code redraws the gates without a call of `render`.
  const needsSecondStep = new Signal(true);
  const verifySecondStep = vi.fn(async () => {
    needsSecondStep.value = false;
  });
  // Applies to the first call only. The next one runs the function above and opens the gate.
  verifySecondStep.mockRejectedValueOnce(new SupabaseError('Invalid TOTP code entered', 422));
  openApp({
    verifySecondStep,
    get needsSecondStep() {
      return needsSecondStep.value;
    },
  });
  const enter = async (code: string) => {
    await page.getByLabelText('Code').fill(code);
    await userEvent.keyboard('{Enter}');
  };
  // The form refuses five digits by itself, so this code is missing from the calls expected at the
  // end.
  await enter('12345');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Enter the 6 digits from the app.');
  // Spaces are dropped before sending: "123 456" arrives as "123456".
  await enter('123 456');
  await expect.element(page.getByRole('alert')).toHaveTextContent('That code didn’t work.');
  await enter('654 321');
  await expect.element(plan()).toBeVisible();
  expect(verifySecondStep.mock.calls).toEqual([['123456'], ['654321']]);
});

test('the preview of a new account shows the terms, and sends nothing', async () => {
  // `demo` skips the sign-in and the terms of an account, and `start` then brings up the preview
  // gate.
  const { sync } = openApp({}, { demo: true, start: true });
  expect(page.getByRole('button', { name: 'Sign out' }).query()).toBeNull();
  await page.getByRole('checkbox').click();
  await press('Continue');
  await expect.element(plan()).toBeVisible();
  // Agreeing in the preview only sets a signal in `Gates`, so neither the account nor the device
  // learns of it.
  expect([sync.acceptTerms.mock.calls, sync.rest.mock.calls, storedTerms()]).toEqual([[], [], null]);
});
