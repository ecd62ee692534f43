/*
 * Checks what has to be right from the first request on: the theme of the stored plan, the policy
 * for scripts, the links between the legal pages, and the session in requests to the backend. Each
 * test opens a page of its own.
 */
import { expect, test } from 'vitest';
import { standInKey } from '../backend/local/stand-in-key.ts';
import { signedIn } from './kit/account.ts';
import { makePlan } from './kit/plans.ts';
import { expectAccessible, pressOn, visit } from './kit/visit.ts';

test.each(['draft', 'black'])('the page opens in the theme "%s" of the plan', async (theme) => {
  const stored = { 'orvane.data.v1': JSON.stringify(makePlan({ settings: { theme } })) };
  const page = await visit('/', { stored });
  await page.getByRole('heading', { level: 1 }).waitFor();
  // The sign-in card appears before the application has loaded and applied the theme.
  await page.locator(`html[data-theme="${theme}"]`).waitFor();
  await expectAccessible(page);
});

test('from other hosts, only the allowed scripts can run', async () => {
  const page = await visit('/terms');
  const policy = (await page.request.get('/')).headers()['content-security-policy'];
  // The first word of the directive is its name and is dropped. Without the header, no sources are
  // left, and the last expectation fails.
  const [, ...sources] = /script-src[^;]*/.exec(policy ?? '')?.[0].split(' ') ?? [];
  const others = sources.filter((source) => source !== "'self'");
  // A source that names only a host has the path "/" and would allow all scripts of that host.
  // Keywords other than 'self' aren't URLs, so they make the test fail here.
  expect(others.map((source) => new URL(source).pathname)).not.toContain('/');
  expect(others.length).toBeGreaterThan(0);
});

test('the terms and the privacy policy link to each other and back to the application', async () => {
  const page = await visit('/terms');
  for (const name of ['Privacy', 'Terms']) {
    await pressOn(page, name);
    await page.getByRole('heading', { level: 1, name }).waitFor();
    await expectAccessible(page);
  }
  await pressOn(page, 'Orvane');
  await page.locator('#app').waitFor();
});

test('a page uses the stored session for requests to the backend on its own host', async () => {
  const page = await visit('/', { stored: await signedIn('faye@example.org') });
  // The function runs in the browser and can't see variables of the test, so the key is handed
  // over as its argument.
  const answer = await page.evaluate(async (apikey) => {
    const { accessToken, email } = JSON.parse(localStorage.getItem('orvane.session.v1') ?? '{}');
    const headers = { apikey, authorization: `Bearer ${accessToken}` };
    const user = await (await fetch('/auth/v1/user', { headers })).json();
    return { asked: email, answered: user.email };
  }, standInKey());
  expect(answer).toEqual({ asked: 'faye@example.org', answered: 'faye@example.org' });
});
