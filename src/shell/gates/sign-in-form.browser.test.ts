/*
 * Drives the email sign-in form in a real browser, by its labels and buttons, while mocks take the
 * place of the account calls. `showForm` puts a fresh form on a card and returns the mocks and the
 * card's title. The mocks succeed unless a test makes them reject, and the arguments they record
 * show what the form sent. A step that waits for a code is remembered in session storage, so it
 * carries over from one `showForm` call to the next within a test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { SupabaseError } from '#cloud/backend-error.ts';
import { buildElement, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { emailSignInSlot, renderEmailSignInForm } from './sign-in-form.ts';

// If the storage were kept, a test that ends while a code is awaited would make the next test's
// form open on that step instead of on sign-in.
afterEach(() => {
  setChildren(document.body);
  sessionStorage.clear();
});

/**
 * The rest parameter lets the mocks take any number of strings, so that calls with two or three
 * arguments pass the type check.
 */
const noAnswer = async (..._typed: string[]): Promise<unknown> => undefined;

/**
 * Replaces the whole body but leaves session storage alone, so a second call in the same test acts
 * like a reload of the page.
 */
function showForm() {
  const sync = {
    emailEnabled: async () => true,
    signInWithPassword: vi.fn(noAnswer),
    signUp: vi.fn(noAnswer),
    confirmSignUp: vi.fn(noAnswer),
    resendSignUp: vi.fn(noAnswer),
    sendPasswordCode: vi.fn(noAnswer),
    resetPassword: vi.fn(noAnswer),
  };
  // The form finds its heading through these two class names and rewrites it at each step. Without
  // them, the checks of `title` would fail.
  const title = buildElement('h1', { class: 'gate-title' }, 'Sign in');
  setChildren(document.body, makeDiv('gate-card', title, renderEmailSignInForm(sync)));
  return { sync, title };
}

const field = (name: string) => page.getByLabelText(name, { exact: true });
const type = (name: string, text: string) => field(name).fill(text);
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * The role query skips hidden elements. The form hides its empty error paragraph, so no match
 * means that no error is shown.
 */
const alert = () => page.getByRole('alert');

test('a new person signs up, and confirms the address with the code from the email', async () => {
  const { sync, title } = showForm();
  await press('Create account');
  expect(title.textContent).toBe('Create account');
  // The first field has the focus, and Enter sends the form.
  await expect.element(field('Email')).toHaveFocus();
  // The spaces around the address are dropped, but those around the password below must reach the
  // account unchanged.
  await userEvent.keyboard(' ann@example.org ');
  await type('Password', ' secret ');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Code sent to ann@example.org')).toBeVisible();
  await expect.element(field('Code')).toHaveFocus();
  await userEvent.keyboard('99');
  await press('Send a new code');
  // The wait matters: the old code is selected when this text appears. The next typing then
  // replaces “99”, and “123 456” is sent as “123456”.
  await expect.element(page.getByText('Code sent to ann@example.org. Use the newest one.')).toBeVisible();
  await userEvent.keyboard('123 456');
  await press('Confirm');
  await vi.waitFor(() => expect(sync.confirmSignUp).toHaveBeenCalled());
  expect(sync.signUp).toHaveBeenCalledWith('ann@example.org', ' secret ');
  expect(sync.resendSignUp).toHaveBeenCalledWith('ann@example.org');
  // The password field is gone by this step. The form kept the password when it left the sign-up
  // step.
  expect(sync.confirmSignUp).toHaveBeenCalledWith('ann@example.org', '123456', ' secret ');
});

test('a password that was typed before pressing “Create account” stays', async () => {
  const { sync } = showForm();
  await type('Email', 'ann@example.org');
  await type('Password', 'secret');
  await press('Create account');
  // The address is already filled in, so the focus goes to the password instead.
  await expect.element(field('Password')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(sync.signUp).toHaveBeenCalledWith('ann@example.org', 'secret'));
});

test('a page that was reloaded while the person looked up the code still asks for it', async () => {
  showForm();
  await press('Create account');
  await type('Email', 'ann@example.org');
  await type('Password', 'secret');
  await userEvent.keyboard('{Enter}');
  // The step is stored just before this field is drawn, so the wait ensures that the next form
  // finds it.
  await expect.element(field('Code')).toBeVisible();

  const { sync, title } = showForm();
  await expect.element(page.getByText('Code sent to ann@example.org')).toBeVisible();
  expect(title.textContent).toBe('Confirm your email');
  await type('Code', '123456');
  // Only the step, the address and the time are stored. The new form has no password and asks for
  // it beside the code.
  await type('Password', 'secret');
  await press('Confirm');
  await vi.waitFor(() => expect(sync.confirmSignUp).toHaveBeenCalled());
  expect(sync.confirmSignUp).toHaveBeenCalledWith('ann@example.org', '123456', 'secret');
  // A successful confirmation deletes the stored step, so another reload starts at sign-in again.
  showForm();
  await expect.element(page.getByRole('button', { name: 'Sign in' })).toBeVisible();
});

test('a forgotten password can be replaced, and going back clears secret fields', async () => {
  const { sync } = showForm();
  await type('Email', 'ann@example.org');
  await type('Password', 'not that one');
  await press('Forgot password');
  await press('Back');
  await expect.element(field('Password')).toHaveValue('');
  await press('Forgot password');
  // The address isn't typed again, because going back clears the password but keeps the email.
  await press('Send code');
  await type('Code', '123456');
  await type('New password', 'a better one');
  await press('Set password');
  await vi.waitFor(() => expect(sync.resetPassword).toHaveBeenCalled());
  expect(sync.resetPassword).toHaveBeenCalledWith('ann@example.org', '123456', 'a better one');
});

// The last two rows match none of the form's known failures: the failure's own message is shown,
// or a general sentence if there is none.
test.each([
  [new SupabaseError('Invalid login credentials', 400), 'Wrong email or password.'],
  [new SupabaseError('Token has expired or is invalid', 403), 'That code didn’t work.'],
  [new SupabaseError('Slow down', 429), 'Too many tries. Wait a minute, then try again.'],
  [new TypeError('Failed to fetch'), 'Can’t reach Orvane. Check your connection.'],
  [new SupabaseError('Email logins are disabled', 422), 'Email sign-in isn’t switched on yet.'],
  [new SupabaseError('Something else', 500), 'Something else'],
  [undefined, 'That didn’t work.'],
])('%s is explained, and the typed text stays', async (failure, words) => {
  const { sync } = showForm();
  sync.signInWithPassword.mockRejectedValueOnce(failure);
  await type('Email', 'ann@example.org');
  await type('Password', 'secret');
  await press('Sign in');
  await expect.element(alert()).toHaveTextContent(words);
  await expect.element(field('Password')).toHaveValue('secret');
  // Only the first call rejects. The second try shows that the button works again and sends the
  // same text.
  await press('Sign in');
  await vi.waitFor(() => expect(sync.signInWithPassword).toHaveBeenCalledTimes(2));
  expect(sync.signInWithPassword.mock.calls).toEqual([
    ['ann@example.org', 'secret'],
    ['ann@example.org', 'secret'],
  ]);
});

test('an unconfirmed account gets a new code and the field for it', async () => {
  const { sync } = showForm();
  sync.signInWithPassword.mockRejectedValueOnce(new SupabaseError('Email not confirmed', 400));
  // The failed resend is ignored, so the request to confirm the email stays on screen.
  sync.resendSignUp.mockRejectedValueOnce(new Error('offline'));
  await type('Email', 'ann@example.org');
  await type('Password', 'secret');
  await press('Sign in');
  await expect.element(page.getByText('Code sent to ann@example.org')).toBeVisible();
  await expect.element(alert()).toHaveTextContent('Confirm your email first.');
  expect(sync.resendSignUp).toHaveBeenCalledWith('ann@example.org');
});

test('who has an account with another password is led to replacing it', async () => {
  const { sync, title } = showForm();
  await press('Create account');
  await type('Email', 'ann@example.org');
  await type('Password', 'secret');
  await userEvent.keyboard('{Enter}');
  // On the confirm step, this failure opens the password reset. On the sign-in step, the same
  // failure only shows its message.
  sync.confirmSignUp.mockRejectedValueOnce(new SupabaseError('Invalid login credentials', 400));
  await type('Code', '123456');
  await press('Confirm');
  await expect.element(field('Email')).toHaveValue('ann@example.org');
  expect(title.textContent).toBe('Reset your password');
  await expect.element(alert()).toHaveTextContent('Wrong email or password.');
});

test("only one request runs at a time, and its answer doesn't affect a later step", async () => {
  const { sync } = showForm();
  let fail = (_reason: Error) => {};
  sync.signInWithPassword.mockImplementation(
    () =>
      new Promise((_, reject) => {
        // Keeps the request open until the test rejects it by hand.
        fail = reject;
      }),
  );
  // With empty fields, the form stops at the email field and sends nothing.
  await press('Sign in');
  expect(sync.signInWithPassword).not.toHaveBeenCalled();
  await type('Email', 'ann@example.org');
  await type('Password', 'secret');
  await userEvent.keyboard('{Enter}{Enter}');
  expect(sync.signInWithPassword).toHaveBeenCalledOnce();
  // Changing the step raises the form's turn counter from 1 to 2. The open request still holds 1,
  // so its late failure is dropped.
  await press('Create account');
  fail(new Error('Too late'));
  // A new task starts after the pending promise callbacks, so the form has handled the rejection
  // before the check.
  await new Promise((resolve) => setTimeout(resolve));
  expect(alert().query()).toBeNull();
});

test('the form is shown only if the backend supports email sign-in', async () => {
  const { sync } = showForm();
  const slots = [true, false].map((isOn) => emailSignInSlot({ ...sync, emailEnabled: async () => isOn }));
  // Both slots queued their callbacks before this wait, so one microtask turn is enough for them
  // to be filled.
  await Promise.resolve();
  expect(slots.map((slot) => slot.querySelectorAll('form').length)).toEqual([1, 0]);
});
