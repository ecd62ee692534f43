/*
 * Drives the sheets for the password, for deleting the account and for two-step sign-in in a real
 * browser, with small fake accounts in place of the backend. The tests type and press as a person
 * would, then read the sheet's text and check which functions of the fake account were called.
 * Many cases are about the order of answers: a refusal, a lost answer, and a repeated request that
 * is refused because the first one worked. Requests settle later than the press, so results are
 * awaited with `vi.waitFor`, while mistakes found by the form itself can be checked at once.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { SupabaseError } from '#cloud/backend-error.ts';
import { loadImageBlob, saveImage } from '#cloud/image-store.ts';
import { removeWindows } from '#foundation/ui/windows.ts';
import { makeNote } from '#kit/plans.ts';
import { press, pressKey } from '#kit/screen.ts';
import { makeMember, makeShare, startSharing } from '#kit/sharing.ts';
import { makeStore } from '#kit/stores.ts';
import { openChangePassword } from './change-password.ts';
import { openDeleteAccount } from './delete-account.ts';
import { openTurnOnTwoStep } from './two-step-sheets.ts';

// A sheet left open by one test would be found by the next one, because `sheet` and `error` search
// the whole document.
afterEach(() => removeWindows());

/**
 * The match must be exact, because "New password" is also the beginning of "New password again".
 */
const write = (name: string, text: string) => page.getByLabelText(name, { exact: true }).fill(text);
/** Presses "Save", as soon as the previous request has been answered. */
const save = () => vi.waitFor(() => press('Save'));
const sheet = () => document.querySelector('.key-sheet');
/**
 * The alert must be a direct child of the form, so a status text inside the content isn't taken
 * for an error.
 */
const error = () => document.querySelector('.form-sheet > [role=alert]')?.textContent;
/**
 * Twelve characters with letters and a digit, so it passes the form's own checks.
 */
const good = 'orchard7lane';

test("an invalid password isn't sent, and a valid one is sent again with the emailed code if the backend asks for it", async () => {
  const sendReauthCode = vi.fn(async () => {});
  // Stands for a backend that wants a code: no code gives the request for reauthentication, a
  // wrong one is refused, and 123456 is accepted. An empty string counts as no code here, which is
  // what the sheet sends first.
  const changePassword = vi.fn(async (_password: string, code?: string) => {
    if (!code) throw new SupabaseError('Password update requires reauthentication', 400);
    if (code !== '123456') throw new SupabaseError('Nonce has expired or is invalid', 422);
  });
  const changed = vi.fn();
  openChangePassword({ email: 'ann@example.org', changePassword, sendReauthCode }, changed);
  // The rows follow the order of the checks: length, then letters and digits, then equality. The
  // first password has 8 characters, the second has no digit, the third has no letter, and the
  // last pair differs by one "s".
  for (const [password, again, mistake] of [
    ['orchard7', 'orchard7', 'Use at least 10 characters.'],
    ['orchardlane', 'orchardlane', 'Use letters and at least one number.'],
    ['1234567890', '1234567890', 'Use letters and at least one number.'],
    [good, `${good}s`, 'The two passwords don’t match.'],
  ] as const) {
    await write('New password', password);
    await write('New password again', again);
    await save();
    expect(error()).toBe(mistake);
  }
  expect(changePassword).not.toHaveBeenCalled();

  await write('New password again', good);
  // A press outside the sheet must not close it, because the typed text would be lost.
  await userEvent.click(document.body, { position: { x: 5, y: 5 }, force: true });
  await save();
  await vi.waitFor(() => expect(sheet()?.textContent).toContain('we emailed a code to ann@example.org'));
  // The code field is visible now but empty, so the form stops this press itself and no request is
  // sent.
  await save();
  expect(error()).toBe('Enter the code from the email.');
  // The space is typed on purpose. The fake backend accepts only "123456", so the later "123 456"
  // succeeds only if the space is gone before the request.
  await write('Code', '654 321');
  await save();
  await vi.waitFor(() => expect(error()).toBe('That code didn’t work. Send a new one.'));
  expect(changed).not.toHaveBeenCalled();
  press('Send a new code');
  await vi.waitFor(() => expect(sheet()?.textContent).toContain('Code sent. Use the newest one.'));
  await write('Code', '123 456');
  await save();
  await vi.waitFor(() => expect(sheet()?.textContent).toContain('Your password is changed.'));
  expect(changed).toHaveBeenCalledOnce();
  // One code was sent when the backend first asked for it, the other by "Send a new code".
  expect(sendReauthCode).toHaveBeenCalledTimes(2);
});

test('whoever shares something is told that deleting the account takes it away from the others', async () => {
  const store = makeStore();
  // Three lists are shared, but "Alone" gets no member below. Nobody else loses it, so the
  // sentence names just the other two.
  const shares = ['Move', 'Alone', 'Flat'].map((name) => makeShare(name, `l-${name}`, { name }));
  await startSharing(store, shares, [makeMember('Move', 'ben@example.org'), makeMember('Flat', 'b@c.org')]);
  openDeleteAccount({ email: 'ann@example.org', deleteAccount: vi.fn(), signOut: vi.fn() }, store);
  expect(sheet()?.textContent).toContain('What you share is also deleted for the others: Move and Flat.');
});

test('the sheet stays open while an account is being deleted, and a failure changes nothing', async () => {
  // Holds the reject function of the latest request, so the test decides when the request fails.
  // The second press on "Delete account" puts a new one in its place.
  let refuse = (_reason: Error) => {};
  const deleteAccount = () =>
    new Promise<void>((_done, fail) => {
      refuse = fail;
    });
  const signOut = vi.fn();
  openDeleteAccount({ email: 'ann@example.org', deleteAccount, signOut }, makeStore());
  await write('Your email', 'ann@example.org');
  press('Delete account');
  // Neither Escape nor the close button may work while the request is running, since the deletion
  // can't be called back.
  pressKey('Escape');
  press('Close');
  expect(sheet()).not.toBeNull();
  refuse(new Error('Couldn’t delete the account. Try again in a minute.'));
  await vi.waitFor(() => expect(error()).toContain('Try again in a minute.'));
  press('Delete account');
  // The browser's own network error is shown in the app's words, unlike the first failure, whose
  // message is shown as it came.
  refuse(new TypeError('Load failed'));
  await vi.waitFor(() => expect(error()).toBe('Can’t reach Orvane. Check your connection.'));
  expect(signOut).not.toHaveBeenCalled();
  pressKey('Escape');
  expect(sheet()).toBeNull();
});

test('if the answer to a request was lost, a second try recognises that the first one has worked', async () => {
  // Throws the given failures one after the other and succeeds once they are used up.
  const answers = (...failures: SupabaseError[]) =>
    vi.fn(async () => {
      const failure = failures.shift();
      if (failure) throw failure;
    });
  const lost = new SupabaseError('Failed to fetch', 0);
  const same = new SupabaseError('New password should be different from the old password.', 422);
  const changed = vi.fn();
  const account = { email: 'ann@example.org', sendReauthCode: async () => {}, signOut: vi.fn() };
  // The same refusal is met twice. Before the lost answer it means that the password is the old
  // one, so it is shown as a mistake. After the lost answer it means that the first request has
  // set this password, so the sheet reports success.
  openChangePassword({ ...account, changePassword: answers(same, lost, same) }, changed);
  for (const name of ['New password', 'New password again']) await write(name, good);
  await save();
  await vi.waitFor(() => expect(error()).toBe('Pick a password you haven’t used here before.'));
  await save();
  await vi.waitFor(() => expect(error()).toBe('Can’t reach Orvane. Check your connection.'));
  expect(changed).not.toHaveBeenCalled();
  await save();
  await vi.waitFor(() => expect(sheet()?.textContent).toContain('Your password is changed.'));
  pressKey('Escape');

  const gone = new SupabaseError('This account is gone.', 401);
  // The same idea for deletion: the first 401 is a plain failure, the second answer is lost, and
  // the 401 after that proves that the account was deleted.
  const ending = { ...account, deleteAccount: answers(gone, lost, gone) };
  const open = async () => {
    openDeleteAccount(ending, makeStore());
    await write('Your email', account.email);
  };
  await open();
  press('Delete account');
  await vi.waitFor(() => expect(error()).toBe('This account is gone.'));
  press('Delete account');
  await vi.waitFor(() => expect(error()).toBe('Can’t reach Orvane. Check your connection.'));
  expect(account.signOut).not.toHaveBeenCalled();
  // This also works in a later visit.
  await open();
  // The sheet was opened anew, so nothing in its memory links it to the lost request. The email
  // address stored on the device does.
  press('Delete account');
  await vi.waitFor(() =>
    expect(sheet()?.textContent).toContain('Your account and everything in it are deleted.'),
  );
});

test('whoever decides against two-step sign-in has the new app removed again, but not after it is on', async () => {
  // Has no behaviour yet; the loop makes it fail and the last part makes it succeed.
  const answer = vi.fn<() => Promise<void>>();
  const cancelTwoStep = vi.fn(async (_id: string) => {});
  const done = vi.fn();
  const enter = async () => {
    const startTwoStep = async () => ({ id: 'app-1', qr: 'data:,', secret: 'ABCDEFGH' });
    await openTurnOnTwoStep({ startTwoStep, confirmTwoStep: answer, cancelTwoStep }, done);
    await write('Code', '123 456');
    press('Turn on');
  };
  // All three ways of leaving must cancel the app that was begun, even after a failed attempt to
  // confirm it.
  for (const leave of [() => press('Cancel'), () => press('Close'), () => pressKey('Escape')]) {
    answer.mockRejectedValue(new Error('Two-step sign-in isn’t on yet'));
    await enter();
    await vi.waitFor(() => expect(error()).toContain('isn’t on yet'));
    leave();
    expect(sheet()).toBeNull();
    // Taking the calls out of the list empties it, so each round counts its own call and the final
    // check can expect an empty list.
    expect(cancelTwoStep.mock.calls.splice(0)).toEqual([['app-1']]);
  }
  answer.mockResolvedValue();
  await enter();
  await vi.waitFor(() => expect(sheet()?.textContent).toContain('Two-step sign-in is on.'));
  // The search is limited to the foot, so that the button of the message is pressed and not the
  // one that belongs to the sheet itself.
  press('Close', sheet()?.querySelector('.key-sheet-foot') ?? document);
  expect([done.mock.calls.length, cancelTwoStep.mock.calls]).toEqual([1, []]);
});

test('deleting an account removes its pictures from the device, including those that were never uploaded', async () => {
  const id = (await saveImage(new Blob(['a picture'], { type: 'image/gif' }))) ?? '';
  const account = { email: 'ann@example.org', deleteAccount: async () => {}, signOut: vi.fn() };
  // The note refers to the picture, which is how the deletion finds it: it collects the image ids
  // used in the plan.
  openDeleteAccount(account, makeStore({ notes: [makeNote('Roof', { imageId: id })] }));
  expect(await loadImageBlob(id)).not.toBeNull();
  await write('Your email', 'ann@example.org');
  press('Delete account');
  // The sheet doesn't wait for the pictures to be removed, so the test has to ask repeatedly.
  await vi.waitFor(async () => expect(await loadImageBlob(id)).toBeNull());
  expect(account.signOut).toHaveBeenCalledOnce();
});
