import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { expectAccessible, phoneDevice, pressOn, type, visit } from './kit/visit.ts';

async function askOnPhone(page: Page): Promise<void> {
  await pressOn(page, 'You and the app');
  await page.getByRole('button', { name: 'Assistant', exact: true }).click();
  await page.getByRole('textbox', { name: 'Ask Assistant anything' }).click();
}

test.each([
  ['a wide screen', {}, (page: Page) => page.getByRole('button', { name: /^AI Assistant/ }).click()],
  ['a phone', phoneDevice, askOnPhone],
])(
  'a proposal of the Assistant can be added with one press, and undone with one, on %s',
  async (name, device, ask) => {
    const email = `assistant-${name.replaceAll(' ', '-')}@example.com`;
    const page = await visit('/#today', { stored: await signedIn(email), ...device });
    await ask(page);
    await type(page, 'A goal to learn the cello, with three tasks, an event and a habit');
    await page.keyboard.press('Enter');

    const offered = (kind: string) => page.getByRole('group', { name: new RegExp(`^${kind}: `) });
    const count = async () => [
      await offered('Goal').count(),
      await offered('Task').count(),
      await offered('Event').count(),
      await offered('Habit').count(),
    ];
    await expect.poll(count).toEqual([1, 3, 1, 1]);
    await expectAccessible(page);
    const added = () => page.getByText('Added', { exact: true }).count();
    await page.getByRole('button', { name: /^Add all/ }).click();
    await expect.poll(added).toBeGreaterThanOrEqual(6);
    await pressOn(page, 'Undo');
    await expect.poll(added).toBe(0);

    // Adding a task also adds its goal, and the pillar of the goal.
    await offered('Task').first().getByRole('button', { name: 'Add it' }).click();
    await expect.poll(added).toBe(3);
    await page.goto('/#tasks');
    await page.getByRole('main').getByText('Write down what reaching it looks like').waitFor();
  },
);

test('an interrupted answer is complete when the conversation is opened again', async () => {
  const stored = await signedIn('assistant-cut@example.com');
  const page = await visit('/#chat', { stored });
  const thread = page.getByRole('log', { name: 'Conversation', exact: true });
  await thread.getByText('Nothing here yet.').waitFor();
  await page
    .getByRole('main')
    .getByRole('textbox', { name: 'Message Assistant' })
    .fill('/cut What can you do?');
  await page.keyboard.press('Enter');
  await thread.getByRole('alert').waitFor();
  expect(await thread.getByText('or another day.').count()).toBe(0);
  await page.reload();
  await thread.getByText('or another day.').waitFor();
});

test('the Assistant knows immediately what was just added to the plan', async () => {
  const page = await visit('/#chat', { stored: await signedIn('assistant-news@example.com') });
  const thread = page.getByRole('log', { name: 'Conversation', exact: true });
  await thread.getByText('Nothing here yet.').waitFor();
  const field = page.getByRole('main').getByRole('textbox', { name: 'Message Assistant' });
  await field.fill('Add a task to water the roses today');
  await page.keyboard.press('Enter');
  await thread.getByRole('button', { name: 'Add it' }).click();
  await field.fill('What is on today?');
  await page.keyboard.press('Enter');
  await thread.getByText('• Water the roses').waitFor();
});
