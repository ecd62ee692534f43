import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { expectAccessible, pressOn, type, visit, waitForAccount } from './kit/visit.ts';
import { codeOf } from './kit/visitor.ts';

const email = 'hana@example.org';
const password = 'another orchard 8';

const field = (page: Page, name: string) => page.getByLabel(name, { exact: true });

async function signIn(page: Page): Promise<void> {
  await field(page, 'Email').fill(email);
  await field(page, 'Password').fill(password);
  await page.keyboard.press('Enter');
}

test('a person can change their password, protect the account with an authenticator app, and delete it', async () => {
  const page = await visit('/#profile', { stored: await signedIn(email) });
  await field(page, 'Your name').fill(' Hana Sato ');
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Hana Sato', level: 1 }).waitFor();

  await page.getByText(/^Everything saved · /).waitFor();

  await pressOn(page, 'Change password');
  await expectAccessible(page, 'password');
  await type(page, password);
  await field(page, 'New password again').fill(password);
  await page.keyboard.press('Enter');
  await page.getByText('Your password is changed.').waitFor();
  await page.keyboard.press('Enter');
  // The focus returns to where it was, so that keyboard users can continue there.
  await page.getByRole('button', { name: 'Change password' }).and(page.locator(':focus')).waitFor();

  await pressOn(page, 'Turn on');
  await page.getByAltText('QR code for your authenticator app').waitFor();
  await expectAccessible(page, 'two-step sign-in');
  const secret = (await page.locator('.two-step-key').innerText()).replaceAll(' ', '');
  await type(page, await codeOf(secret));
  await page.keyboard.press('Enter');
  await page.getByText('Two-step sign-in is on.').waitFor();
  await page.keyboard.press('Escape');
  await page.getByText('Two-step sign-in: on (authenticator app)').waitFor();
  await expectAccessible(page, 'account');
  await waitForAccount(page);

  const other = await visit();
  await signIn(other);
  await other.getByRole('heading', { name: 'Two-step sign-in' }).waitFor();
  await type(other, await codeOf(secret));
  await other.keyboard.press('Enter');
  await other.getByRole('checkbox').check();
  await pressOn(other, 'Continue');
  // On a new device, the application opens with Today.
  await pressOn(other, `${email} — your account`);
  await other.getByRole('menuitem', { name: 'Account' }).click();
  await other.getByRole('heading', { name: 'Hana Sato', level: 1 }).waitFor();

  // A host that only has static files may return the page for every address. This is set long before the request,
  // because a busy page still sends the next one past it.
  const deletion = '**/api/account/delete';
  await page.route(deletion, (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
  await pressOn(page, 'Delete account');
  await type(page, 'somebody@example.org');
  await page.keyboard.press('Enter');
  await page.getByText('Type your email exactly.').waitFor();
  await field(page, 'Your email').fill(' Hana@Example.org');
  await page.keyboard.press('Enter');
  await page.getByText('Nothing was deleted').waitFor();
  await page.unroute(deletion);
  await page.keyboard.press('Enter');
  await page.getByText('Your account and everything in it are deleted.').waitFor();
  await page.keyboard.press('Escape');
  await signIn(page);
  await page.getByText('Wrong email or password.').waitFor();
  expect(await page.evaluate(() => localStorage.getItem('orvane.session.v1'))).toBeNull();
});

test('a person who signed up with Google can add a password, and remove it again', async () => {
  const page = await visit('/#profile');
  await pressOn(page, 'Continue with Google');
  await field(page, 'Email').fill('olga@example.org');
  await pressOn(page, 'Continue');
  await page.getByRole('checkbox').check();
  await pressOn(page, 'Continue');
  await pressOn(page, 'Get started');
  await pressOn(page, 'olga@example.org — your account');
  await page.getByRole('menuitem', { name: 'Account' }).click();

  await pressOn(page, 'Add password');
  await type(page, password);
  await field(page, 'New password again').fill(password);
  await page.keyboard.press('Enter');
  await page.getByText('Your password is changed.').waitFor();
  await page.keyboard.press('Enter');
  const removal = '**/rpc/remove_my_password';
  await page.route(removal, (route) => route.abort());
  await pressOn(page, 'Remove password');
  await pressOn(page, 'Google only from now on');
  await page.getByText('Couldn’t remove the password. Try again in a minute.').waitFor();
  await page.unroute(removal);
  await pressOn(page, 'Remove password');
  await pressOn(page, 'Google only from now on');
  await page.getByRole('button', { name: 'Add password' }).waitFor();
});
