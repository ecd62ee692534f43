import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import {
  boxOf,
  dragTo,
  expectAccessible,
  phoneDevice,
  swipe,
  type,
  visit,
  waitForToast,
  walkTo,
} from './kit/visit.ts';

const task = (page: Page, title: string) => page.locator('.task', { hasText: title });
const column = (page: Page, name: string) => page.locator('.bcol', { hasText: name });
const habit = (page: Page, label: string) => page.locator('.habit-card', { hasText: label });

/** Moves to a control by the Tab key and presses it. */
async function walkAndPress(page: Page, name: string): Promise<void> {
  await walkTo(page, name);
  await page.keyboard.press('Enter');
}

/** Finds an item by its name and opens it. */
async function find(page: Page, words: string): Promise<void> {
  await walkAndPress(page, 'Find anything in Orvane');
  await type(page, words);
  await page.getByRole('grid').getByRole('row').first().waitFor();
  await page.keyboard.press('Enter');
}

test('a task can be created, changed, completed, deleted, restored and found by keyboard', async () => {
  const page = await visit('/?demo#tasks');
  await task(page, 'Find a swimming class').waitFor();
  await page.keyboard.press('t');
  await page.getByRole('dialog', { name: 'New task' }).waitFor();
  await type(page, 'Water plants tomorrow at 9 !high');
  await page.keyboard.press('Enter');
  await waitForToast(page, 'Task added');

  await walkAndPress(page, 'Water plants');
  const window = page.getByRole('dialog', { name: 'Water plants' });
  await window.waitFor();
  await expectAccessible(page);
  await walkAndPress(page, 'Today');
  await task(page, 'Water plants').getByText('today').waitFor();
  await page.keyboard.press('Control+z');
  // The open window shows the undone change, and stays open.
  await window.getByRole('button', { name: 'Tomorrow', pressed: true }).waitFor();
  await walkAndPress(page, 'Mark done');
  await waitForToast(page, 'Marked done');
  await task(page, 'Water plants').getByText('tomorrow').waitFor();
  await page.keyboard.press('Control+z');
  await task(page, 'Water plants').getByRole('button', { name: 'Mark done' }).waitFor();

  await walkAndPress(page, 'Delete: Water plants');
  await waitForToast(page, 'Deleted');
  expect(await task(page, 'Water plants').count()).toBe(0);
  await page.keyboard.press('Control+z');
  await task(page, 'Water plants').waitFor();
  await find(page, 'water');
  await window.waitFor();
});

test('a habit can be created, marked, changed, deleted, restored and found by keyboard', async () => {
  const page = await visit('/?demo#habits');
  await habit(page, 'Weigh in').waitFor();
  await walkAndPress(page, 'Create');
  await page.getByRole('dialog', { name: 'New habit' }).waitFor();
  await type(page, 'Stretch');
  await page.keyboard.press('Enter');
  await waitForToast(page, 'Habit added');

  const mark = page.getByRole('switch', { name: 'Stretch' });
  await walkAndPress(page, 'Stretch');
  await waitForToast(page, 'Nice — Stretch done');
  expect(await mark.isChecked()).toBe(true);
  await page.keyboard.press('Control+z');
  await expect.poll(() => mark.isChecked()).toBe(false);

  await find(page, 'stretch');
  const window = page.getByRole('dialog', { name: 'Stretch' });
  await window.waitFor();
  await expectAccessible(page);
  await walkAndPress(page, 'Every few days');
  await habit(page, 'Stretch').getByText('every 3 days after each time').waitFor();
  await walkAndPress(page, 'Delete');
  await waitForToast(page, 'Deleted');
  expect(await mark.count()).toBe(0);
  await page.keyboard.press('Control+z');
  await mark.waitFor();
  await page.keyboard.press('Control+z');
  await habit(page, 'Stretch').getByText('every day').waitFor();
});

test('on a phone, tasks can be created, completed and swiped, and habits marked, by touch', async () => {
  const page = await visit('/?demo#week', phoneDevice);
  await page.getByRole('button', { name: /^New(\.|$)/ }).tap();
  await type(page, 'Buy soap today at 23:00');
  await page.getByRole('button', { name: 'Save' }).tap();
  await waitForToast(page, 'Task added');

  await page.getByRole('tab', { name: 'Due this week' }).tap();
  await swipe(page, task(page, 'Buy soap'), 160);
  await waitForToast(page, 'Marked done');
  await page.getByRole('button', { name: 'Undo' }).tap();
  await swipe(page, task(page, 'Buy soap'), -160);
  await waitForToast(page, 'Deleted');
  await page.getByRole('button', { name: 'Undo' }).tap();

  // The time does nothing. The browser must not move the press to the title above, which opens the task.
  const time = task(page, 'Buy soap').locator('.m-time');
  const pressedAt = time.evaluate(
    (element) =>
      new Promise<number>((resolve) => {
        const { top } = element.getBoundingClientRect();
        addEventListener('click', ({ clientY }) => resolve(clientY - top), { capture: true, once: true });
      }),
  );
  await time.tap();
  expect(await pressedAt).toBeGreaterThan(5);
  expect(await page.getByRole('dialog').count()).toBe(0);
  await task(page, 'Buy soap').getByText('Buy soap').tap();
  const window = page.getByRole('dialog', { name: 'Buy soap' });
  await window.getByLabel('Description').fill('The green one');
  await page.goBack();
  await window.waitFor({ state: 'detached' });
  await task(page, 'Buy soap').getByText('The green one').waitFor();
});

test('on a phone, selecting a task leaves the ticks in their places, so that no tap on a box marks a task done', async () => {
  const page = await visit('/?demo#tasks', phoneDevice);
  const place = async () => (await boxOf(page.getByRole('button', { name: 'Mark done' }).first())).x;
  const before = await place();
  const { x, y, width } = await boxOf(page.locator('.task').first());
  const touch = await page.context().newCDPSession(page);
  const touchPoints = [{ x: x + width / 2, y: y + 20 }];
  await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  await page.locator('.task.picked').waitFor();
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  const bar = page.getByRole('region', { name: 'Selected tasks' });
  await bar.getByText('1 selected').waitFor();
  expect(await place()).toBe(before);

  // The left edge of the next box. Browsers give a press by a wide finger to the nearest thing that can be pressed.
  const next = await boxOf(page.locator('.task').nth(1));
  const edge = { x: next.x + 40, y: next.y + 25, radiusX: 12, radiusY: 12 };
  await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [edge] });
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await bar.getByText('2 selected').waitFor();
});

test('on a phone, a tap on “Task” in a result of Find opens the task, and doesn’t mark it done', async () => {
  const page = await visit('/?demo#tasks', phoneDevice);
  await page.getByRole('button', { name: 'Find anything' }).tap();
  await type(page, 'plumber');
  await page.getByRole('gridcell', { name: 'Task', exact: true }).tap({ position: { x: 6, y: 8 } });
  await page.getByRole('dialog', { name: 'Call the plumber' }).waitFor();
});

test('on a phone, a tap on the impact of a task opens the task, not the lists to which it can be moved', async () => {
  const page = await visit('/?demo#tasks', phoneDevice);
  const { x, y, width, height } = await boxOf(task(page, 'Book the exam date').getByTitle('High impact'));
  // Browsers give a press by a wide finger to the nearest thing that can be pressed.
  const place = { x: x + width / 2, y: y + height / 2, radiusX: 12, radiusY: 12 };
  const finger = await page.context().newCDPSession(page);
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [place] });
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.getByRole('dialog', { name: 'Book the exam date' }).waitFor();
});

test('with a mouse, a task can be moved to another list and back', async () => {
  const page = await visit('/?demo#tasks');
  await page.getByLabel('Add a task').fill('Sell the sofa #home');
  // Pressing elsewhere adds the typed task.
  await page.getByRole('heading', { name: 'All tasks' }).click();
  await waitForToast(page, 'Task added');
  await dragTo(page, task(page, 'Sell the sofa'), task(page, 'Find a swimming class'));
  const sofa = { hasText: 'Sell the sofa' };
  await column(page, 'Lose 30').locator('.task', sofa).waitFor();
  await page.keyboard.press('Control+z');
  await column(page, 'Home').locator('.task', sofa).waitFor();
});

test('a section that is moved down stays under the pointer, where the next press moves it on', async () => {
  const page = await visit('/?demo#tasks', { viewport: { width: 1280, height: 400 } });
  await page.getByRole('navigation').getByRole('button', { name: 'PMP Certification', exact: true }).click();
  await page.getByRole('button', { name: 'Show this list as List' }).click();
  await page.getByRole('button', { name: 'Move this section down' }).first().click();
  // Buttons that have just appeared don't take presses yet.
  await page.waitForTimeout(600);
  await page.mouse.down();
  await page.mouse.up();
  const names = () =>
    page
      .locator('.bcol-name')
      .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value));
  await expect.poll(names).toEqual(['Doing', 'Done', 'To do']);
});
