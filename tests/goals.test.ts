/*
 * Takes goals of the demo plan through their life in the browser: on a wide screen from creation
 * through links, tasks and habits to the achieved goals, and on a phone by hand without a measure.
 * The steps of a test build on each other, since they change one and the same plan. The last test
 * is about scrolling: adding a goal must not move the page away from the new field.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { expectAccessible, phoneDevice, pressOn, type, visit, waitForToast } from './kit/visit.ts';

/**
 * The text may be any part of the line, so a goal is also found by its progress, such as "0 → 10
 * books", or by the beginning of its title.
 */
const goal = (page: Page, title: string) => page.locator('.goal-line', { hasText: title });

test('a goal can be created, advanced by a task and a habit, reached and celebrated', async () => {
  const page = await visit('/?demo#goals');
  // A locator only searches when it is used, so it can be made before the goal exists.
  const details = page.getByRole('complementary', { name: 'Read ten books' });
  await pressOn(page, '+ Add an active goal');
  await type(page, 'Read ten books');
  await page.keyboard.press('Enter');
  await waitForToast(page, 'Goal added');
  await page.keyboard.press('Escape');

  await goal(page, 'Read ten books').click();
  await details.getByRole('button', { name: 'Edit' }).click();
  const popover = page.getByRole('dialog', { name: 'Read ten books' });
  await popover.getByLabel('Type').selectOption('A number to move');
  // Without `exact`, any label that contains the word would match, in upper or lower case.
  await popover.getByLabel('Target', { exact: true }).fill('10');
  await popover.getByLabel('Unit', { exact: true }).fill('books');
  // By key, since a press this quick would be for what was there before the fields moved.
  await popover.getByRole('button', { name: 'Link to this goal' }).press('Enter');
  await page.getByRole('button', { name: 'Home List' }).click();
  // This Escape may only close the choice of links. The popover has to stay open with its unsaved
  // fields, since Save is pressed next.
  await page.keyboard.press('Escape');
  await expectAccessible(page, 'a goal beside the page');
  await popover.getByRole('button', { name: 'Save' }).click();
  await goal(page, '0 → 10 books').waitFor();

  await details.getByRole('button', { name: '+ Task' }).click();
  await type(page, 'Find a quiet corner');
  await page.keyboard.press('Enter');
  await details.getByRole('button', { name: 'Find a quiet corner' }).waitFor();
  // By key, since the new task has just moved the button.
  await details.getByRole('button', { name: '+ Habit' }).press('Enter');
  await type(page, 'Read before bed');
  await page.keyboard.press('Enter');
  await details.getByRole('button', { name: 'Read before bed', exact: true }).waitFor();
  await expectAccessible(page, 'the page of goals');

  // By key, since the page is scrolled for a click, and people who scroll do that by hand.
  await details.getByTitle('Log where you are now').press('Enter');
  // Exactly the target of 10 counts as reached. Undo then takes the goal back to 0, so that it can
  // be reached a second time.
  await type(page, '10');
  await page.keyboard.press('Enter');
  await waitForToast(page, 'You reached “Read ten books”');
  await pressOn(page, 'Undo');
  await goal(page, '0 → 10 books').waitFor();
  await details.getByTitle('Log where you are now').click();
  // A value beyond the target counts as reached as well. This time it isn't undone, and the goal
  // moves to the achieved ones.
  await type(page, '11');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Achieved goals' }).click();
  const achieved = page.getByRole('region', { name: 'Achieved goals' });
  await achieved.getByRole('button', { name: 'Read ten books' }).waitFor();
});

test('on a phone, a goal without a measure can be marked as reached', async () => {
  const page = await visit('/?demo#goals', phoneDevice);
  await goal(page, 'Learn to play the cello').getByRole('button', { name: 'Make active' }).tap();
  await waitForToast(page, 'Now an active goal');
  await goal(page, 'One evening a week').tap();
  // Its details are below the goals, and the page scrolls to them.
  const details = page.getByRole('complementary', { name: 'One evening a week' });
  await details.getByRole('button', { name: 'Edit' }).tap();
  const sheet = page.getByRole('dialog', { name: 'One evening a week' });
  await sheet.getByRole('button', { name: '+ Add a target date' }).tap();
  await expectAccessible(page, 'a goal on a phone');
  await sheet.getByRole('button', { name: 'Save' }).tap();
  // No date was picked after adding one, so the goal is due on the day it was added.
  await details.getByText('Due today').waitFor();
  await details.getByRole('button', { name: 'Mark achieved' }).tap();
  // The message has the full title, of which the steps above used only the beginning.
  await waitForToast(page, 'You reached “One evening a week without screens”');
  await expectAccessible(page, 'the page of goals on a phone');
});

test('on a phone, adding a goal far down the Vision board keeps the scroll position', async () => {
  const page = await visit('/?demo#vision', phoneDevice);
  const adder = page.getByRole('button', { name: 'A new active goal under Health' });
  const field = page.getByRole('textbox', { name: 'An active goal…' });
  await adder.scrollIntoViewIfNeeded();
  await adder.tap();
  // The focus may come a moment after the tap, so it is polled. The position is only measured
  // afterwards, once a jump caused by focusing would have happened.
  await expect.poll(() => field.evaluate((element) => element === document.activeElement)).toBe(true);
  const isInSight = (element: Element) => {
    // The rectangle is relative to the window, not to the page. In a window 700 pixels high, a
    // field from 600 to 640 is in sight, while one from 680 to 720 is cut off and fails.
    const { top, bottom } = element.getBoundingClientRect();
    return top >= 0 && bottom <= window.innerHeight;
  };
  expect(await field.evaluate(isInSight)).toBe(true);
});
