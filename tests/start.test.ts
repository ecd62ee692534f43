import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { makeTask } from './kit/plans.ts';
import { pressOn, visit } from './kit/visit.ts';

test('a plan that can’t be read isn’t changed until the person sets it aside', async () => {
  const stored = { 'orvane.data.v1': '{"tasks": [' };
  const page = await visit('/', { stored });
  await page.getByRole('heading', { name: 'Something is stored here' }).waitFor();
  const kept = () =>
    page.evaluate(() => Object.entries(localStorage).filter(([key]) => key.includes('.data.')));
  expect(await kept()).toEqual(Object.entries(stored));

  await pressOn(page, 'Set it aside and start fresh');
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  const [[key, value] = []] = (await kept()).filter(([key]) => key.includes('unreadable'));
  expect([key, value]).toEqual([expect.stringContaining('orvane.data.v1'), '{"tasks": [']);
});

test.each([
  ['nothing where a task should be', null],
  ['a task without a title', { id: 't-1', kind: 'action', status: 'open', listId: 'l-inbox' }],
])('a stored plan with %s opens, and shows everything else', async (_, task) => {
  const stored = await signedIn(`odd-${task ? 'task' : 'null'}@example.org`);
  const plan = JSON.parse(stored['orvane.data.v1'] ?? '');
  const text = JSON.stringify({ ...plan, tasks: [task, makeTask('Milk')] });
  const page = await visit('/#tasks', { stored: { ...stored, 'orvane.data.v1': text } });
  await page.getByRole('heading', { name: 'All tasks', level: 1 }).waitFor();
  await page.getByText('Milk').first().waitFor();
});

test('files with a version in their name are cached permanently, and the page that lists them is always revalidated', async () => {
  const page = await visit('/terms');
  const [script = ''] = /\/assets\/[^"]+\.js/.exec(await (await page.request.get('/')).text()) ?? [];
  const cacheOf = async (path: string) => (await page.request.get(path)).headers()['cache-control'];
  expect(await cacheOf(script)).toContain('immutable');
  expect(await cacheOf('/')).not.toContain('immutable');
});

test('the demo stores nothing', async () => {
  const page = await visit('/?demo');
  await page.getByText('nothing is saved').waitFor();
  await page.waitForTimeout(500);
  const kept = await page.evaluate(async () => ({
    plans: Object.keys(localStorage).filter((key) => key.startsWith('orvane.data')),
    databases: await indexedDB.databases(),
  }));
  expect(kept).toEqual({ plans: [], databases: [] });
});

test('if the page’s own script can’t be loaded at first, the page doesn’t stay empty', async () => {
  const page = await visit('/terms');
  await page.route('**/assets/index-*.js', (route) => route.abort(), { times: 1 });
  await page.goto('/');
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
});

test('on a slow connection, a press isn’t lost if its code hasn’t loaded yet', async () => {
  const page = await visit('/terms');
  await page.route('**/assets/*.js', async (route) => {
    await new Promise((done) => setTimeout(done, 400));
    await route.continue();
  });
  await page.goto('/?demo#newboard');
  await page.getByRole('heading', { name: 'New list', level: 1 }).waitFor();
  await page.goto('/?demo=1#tasks');
  await pressOn(page, 'Find a swimming class');
  await page.getByRole('dialog', { name: 'Find a swimming class' }).waitFor();
});
