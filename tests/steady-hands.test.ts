import type { Page, Route } from 'playwright';
import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { makeGoal, makePlan } from './kit/plans.ts';
import { boxOf, phoneDevice, swipe, type, visit, waitForToast } from './kit/visit.ts';

const titles = (page: Page) => page.locator('main .bcol').first().locator('.title').allTextContents();
const focused = (page: Page) =>
  page.evaluate(() => {
    const { activeElement } = document;
    return `${activeElement?.ariaLabel} · ${activeElement?.closest('.task')?.querySelector('.title')?.textContent}`;
  });

test('keys and presses reach the intended control, even if the page was redrawn', async () => {
  const page = await visit('/?demo#today', { reducedMotion: 'reduce' });
  await page.getByRole('navigation').getByRole('button', { name: 'Home', exact: true }).click();
  const [first = '', second = '', third = '', last = ''] = await titles(page);
  const tickOf = (title: string) =>
    page.locator('.task', { hasText: title }).getByRole('button', { name: 'Mark done' });
  await tickOf(third).click();
  await expect.poll(() => titles(page)).toEqual([first, second, last]);
  // A mouse user hasn't looked at the task that moved into its place, so the key must not complete it.
  await page.keyboard.press('Space');
  await tickOf(first).focus();
  expect(await titles(page)).toEqual([first, second, last]);
  await page.keyboard.press('Space');
  await expect.poll(() => focused(page)).toBe(`Mark done · ${second}`);
  expect(await titles(page)).toEqual([second, last]);
  await page.getByText('Show 2 done').waitFor();

  // The buttons of a column appear under the pointer without moving anything.
  const add = page.getByTitle('Add a task here').first();
  const place = await boxOf(add);
  await add.hover();
  expect(await boxOf(add)).toEqual(place);

  await type(page, 't');
  const sheet = page.getByRole('dialog', { name: 'New task' });
  await sheet.waitFor();
  await type(page, 'Call Bob');
  await sheet.getByRole('button', { name: 'Pick' }).first().click();
  const days = page.locator('.floating');
  await days.waitFor();
  await page.mouse.click(5, 400);
  await days.waitFor({ state: 'detached' });
  expect(await sheet.getByLabel('Title').inputValue()).toBe('Call Bob');
  await page.mouse.click(5, 400);
  await sheet.waitFor({ state: 'detached' });

  // Moving through a menu by arrow keys doesn't choose anything on the way.
  await page.getByRole('button', { name: 'New link' }).click();
  // The first arrow key opens the menu.
  const secondChoice = await page.locator('select:focus option').nth(2).textContent();
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter']) {
    await page.keyboard.press(key);
    await page.waitForTimeout(100);
  }
  const links = page.getByTitle('view · a link in your sidebar');
  await links.waitFor();
  expect(await links.textContent()).toBe(secondChoice);
});

test('the settings of a block return the focus, even if they are the first change to its page', async () => {
  const page = await visit('/?demo#today', { reducedMotion: 'reduce' });
  const gear = page.getByRole('button', { name: 'Block Settings' }).nth(1);
  await gear.focus();
  const place = await boxOf(gear);
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await page.locator(':focus').getAttribute('aria-label')).toBe('Block Settings');
  expect(await boxOf(page.locator(':focus'))).toEqual(place);
});

test('on a phone, everything in a window can be reached while the keyboard is open, and a new item is visible', async () => {
  const page = await visit('/?demo#today', { ...phoneDevice, reducedMotion: 'reduce' });
  const keyboard = 336;
  // The value that the page measures when the keyboard covers its lower end.
  const openKeyboard = () =>
    page.evaluate((height) => document.documentElement.style.setProperty('--kb', `${height}px`), keyboard);
  const expectInSight = async (name: string) => {
    const end = async () => {
      const { y, height } = await boxOf(page.getByRole('button', { name, exact: true }).last());
      return y + height;
    };
    // The window may still be moving up.
    await expect.poll(end, { message: name }).toBeLessThanOrEqual(844 - keyboard);
  };
  await page.getByRole('tab', { name: 'Tasks' }).click();
  await page.getByRole('button', { name: 'Walk after dinner' }).click();
  await openKeyboard();
  await expectInSight('Save');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /^New\b/ }).click();
  await page.getByRole('dialog', { name: 'New task' }).waitFor();
  await openKeyboard();
  await expectInSight('Save');
  await page.keyboard.press('Escape');
  await page.evaluate(() => document.documentElement.style.removeProperty('--kb'));

  await page.getByRole('button', { name: /^Today - / }).click();
  await page.getByRole('dialog', { name: 'Go to' }).getByText('Home').click();
  for (const name of ['Soon', 'Later', 'Never']) {
    await page.getByRole('button', { name: 'This page' }).click();
    await page.getByRole('button', { name: 'Add a column' }).click();
    await page.getByRole('button', { name: '+ Add custom column' }).click();
    await expect.poll(() => page.evaluate(() => document.activeElement?.className)).toBe('bcol-name');
    await type(page, name);
    await page.keyboard.press('Enter');
    await page.evaluate(() => scrollTo(0, 0));
  }
  await page.getByRole('button', { name: 'This page' }).click();
  await page.getByRole('button', { name: 'Add a column' }).click();
  await page.getByRole('button', { name: '+ Add custom column' }).click();
  const end = () => page.evaluate(() => document.activeElement?.getBoundingClientRect().bottom ?? 0);
  await expect.poll(end).toBeLessThan(844 - 60);
  // The browser goes back in its history in the meantime.
  await page.waitForTimeout(400);
  expect(await end()).toBeLessThan(844 - 60);
});

test('the mouse wheel scrolls on over the number that was just typed, and doesn’t change it', async () => {
  const page = await visit('/?demo#settings?q=plan');
  const most = page.getByRole('spinbutton', { name: 'Today: most' });
  await most.fill('7');
  await most.hover();
  await page.mouse.wheel(0, 100);
  await expect.poll(() => page.locator('main').evaluate(({ scrollTop }) => scrollTop)).toBe(100);
  expect(await most.inputValue()).toBe('7');
});

test('on a phone, tapping the arrow of a column again in the same place moves the column on', async () => {
  // Low enough for the page to scroll.
  const page = await visit('/?demo#today', { ...phoneDevice, viewport: { width: 390, height: 480 } });
  await page.getByRole('button', { name: /^Today - / }).tap();
  await page.getByRole('dialog', { name: 'Go to' }).getByText('Lose 30').tap();
  const column = page.getByRole('region', { name: 'To do', exact: true });
  await column.getByRole('textbox').tap();
  const { x, y } = await boxOf(column.getByRole('button', { name: 'Move this column right' }));
  const columns = () => page.locator('.bcol').evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel));
  await page.touchscreen.tap(x + 20, y + 20);
  await expect.poll(columns).toEqual(['Doing', 'To do', 'Done']);
  await page.touchscreen.tap(x + 20, y + 20);
  await expect.poll(columns).toEqual(['Doing', 'Done', 'To do']);
});

test('on a phone, the page stays where it is when a press changes its look', async () => {
  const page = await visit('/?demo#settings?q=appearance', phoneDevice);
  const look = page.getByRole('button', { name: 'Slate', exact: true }).first();
  await look.waitFor();
  await page.evaluate(() => scrollBy(0, 200));
  await page.locator('.pbar-away').waitFor();
  await look.tap();
  await page.getByRole('button', { name: 'Slate', pressed: true }).waitFor();
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
  expect(await page.evaluate(() => scrollY)).toBe(200);
});

test('on a tablet that lies across, the line that is written stays between the toolbar and the keyboard', async () => {
  const page = await visit('/?demo#notepad?q=np-default', {
    viewport: { width: 1180, height: 820 },
    isMobile: true,
    hasTouch: true,
  });
  const text = page.locator('main').getByLabel('Text', { exact: true });
  await text.click();
  // The keyboard only comes after the press, which the page still shows for a moment.
  await page.locator('main:not(:active)').waitFor();
  await page.evaluate(() => document.documentElement.style.setProperty('--kb', '400px'));
  for (let line = 0; line < 15; line++) await page.keyboard.press('Enter');
  await type(page, 'Coda');
  const toolbar = await boxOf(page.locator('.rich-tools').last());
  const edge = (side: 'top' | 'bottom') =>
    page.evaluate((side) => getSelection()?.getRangeAt(0).getClientRects()[0]?.[side], side);
  await expect.poll(() => edge('bottom')).toBeLessThanOrEqual(820 - 400);
  expect(await edge('top')).toBeGreaterThanOrEqual(toolbar.y + toolbar.height);
});

test('a part of the page that is loaded later doesn’t remove the field in which somebody is writing', async () => {
  const plan = makePlan({
    goals: [makeGoal('Sail')],
    settings: { betaNoticeSeen: true, calendarInviteSeen: true },
  });
  const stored = { ...(await signedIn('sam@steady.example')), 'orvane.data.v1': JSON.stringify(plan) };
  const page = await visit('/terms', { stored, reducedMotion: 'reduce' });
  const held: Route[] = [];
  // With this file, the page of a goal is drawn again from its title on.
  await page.route('**/assets/goals-*.js', (route) => void held.push(route));
  await page.goto('/#goal?q=g-sail');
  await page.locator('main').getByRole('button', { name: 'Sail', exact: true }).click();
  await page.keyboard.press('ControlOrMeta+A');
  await type(page, 'Our');
  await expect.poll(() => held.length).toBe(1);
  await held[0]?.continue();
  // The loaded code runs immediately.
  await page.waitForTimeout(500);
  await type(page, ' boat');
  await page.keyboard.press('Enter');
  await page.locator('main').getByRole('button', { name: 'Our boat', exact: true }).waitFor();
});

test('on a phone, Back first closes what covers the page, and only then leaves it', async () => {
  const page = await visit('/?demo#week', phoneDevice);
  await page.getByRole('button', { name: 'Notes', exact: true }).tap();
  const thisPage = page.getByRole('button', { name: 'This page' });
  const row = (name: string) => page.locator('.psheet').getByText(name);
  const open = {
    'This page': () => thisPage.tap(),
    'All notes Settings': async () => {
      await thisPage.tap();
      await row('All notes Settings').tap();
    },
    'Add a block': async () => {
      await thisPage.tap();
      await row('Arrange this page').tap();
      await page.getByRole('button', { name: '+ Add a block' }).first().tap();
    },
  };
  for (const [name, press] of Object.entries(open)) {
    await press();
    const window = page.getByRole('dialog', { name });
    await window.waitFor();
    await page.goBack();
    await window.waitFor({ state: 'detached' });
    expect(page.url(), name).toContain('#notes');
  }
  await page.getByRole('button', { name: 'Discard' }).tap();
  // A press on the bar only affects the bar, even if something on the page is below it.
  await page.getByTitle('Go to').tap();
  await page.getByRole('button', { name: 'Notes', exact: true }).tap();
  await page.locator('.psheet').waitFor({ state: 'detached' });
  // The application is still leaving the sheet's entry in the history, and nobody presses Back within that moment.
  await expect.poll(() => page.evaluate(() => history.state?.__orvaneSpent)).toBeUndefined();
  await page.goBack();
  await page.getByRole('heading', { name: 'The week', level: 1 }).waitFor({ state: 'attached' });
});

test('after a reload with an open window, Back leads to the previous page', async () => {
  const page = await visit('/?demo#week');
  await page.getByRole('button', { name: /^All tasks/ }).click();
  await page.locator('.task .title').first().click();
  await page.locator('.tw').waitFor();
  await page.reload();
  await page.locator('.task .title').first().waitFor();
  await expect.poll(() => page.evaluate(() => history.state?.__orvaneOverlay)).toBeUndefined();
  await page.goBack();
  await page.getByRole('heading', { name: 'The week', level: 1 }).waitFor({ state: 'attached' });
});

test('a finger can scroll the page from anywhere, and press what is in the place of a hidden bar', async () => {
  const page = await visit('/?demo#today', { ...phoneDevice, reducedMotion: 'reduce' });
  const scrolled = (selector: string, side: 'scrollTop' | 'scrollLeft') =>
    page.evaluate(([found, way]) => document.querySelector(found)?.[way], [selector, side] as const);
  await page.getByRole('tab', { name: 'Schedule' }).tap();
  await page.evaluate(() => scrollTo(0, 0));
  const { y } = await boxOf(page.locator('.tg-scroll'));
  await swipe(page, page.locator('.tg-scroll'), 0, -120);
  await expect.poll(async () => (await boxOf(page.locator('.tg-scroll'))).y).toBeLessThan(y - 60);

  // Actions on the way keep the scroll position.
  await page.getByRole('tab', { name: 'Tasks' }).tap();
  const first = page.locator('main .task').first();
  await page.evaluate(() => scrollTo(0, 9999));
  await first.evaluate((row) => row.scrollIntoView({ block: 'center' }));
  const place = await scrolled('html', 'scrollTop');
  expect(place).toBeGreaterThan(0);
  await swipe(page, first, 170);
  await waitForToast(page, 'Marked done');
  expect(await scrolled('html', 'scrollTop')).toBe(place);

  await page.getByRole('button', { name: 'Calendar', exact: true }).tap();
  const day = page.locator('.cal-page').getByRole('group', { name: /^All day on/ });
  const today = await day.getAttribute('aria-label');
  await page.evaluate(() => scrollTo(0, 0));
  await page.locator(':root:not(.pbar-away)').waitFor();
  await swipe(page, page.locator('.cal-page .tg-days'), 0, -200);
  await page.locator(':root.pbar-away').waitFor();
  await page.getByRole('button', { name: 'Next day' }).tap();
  await expect.poll(() => day.getAttribute('aria-label')).not.toBe(today);

  await page.goto('/?demo#newboard');
  await page.getByLabel('Name').fill('Move house');
  await page.getByRole('button', { name: 'Kanban' }).tap();
  await page.getByLabel('Name').press('Enter');
  // After a new name, no button lies over the tasks of the column.
  await page.getByLabel('Inbox. Double-click to rename').dblclick();
  await type(page, 'Boxes');
  await page.keyboard.press('Enter');
  const isOpen = (button: Element) => {
    const { x, y, width, height } = button.getBoundingClientRect();
    return button.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  };
  expect(await page.getByRole('button', { name: /^Remove Boxes/ }).evaluate(isOpen)).toBe(false);
  await page.getByRole('radio', { name: 'Columns' }).tap();
  // The columns may still be moving when the finger touches them.
  const swipeColumns = async () => {
    await swipe(page, page.locator('.bcol-body').first(), -120);
    return scrolled('.strip-box', 'scrollLeft');
  };
  await expect.poll(swipeColumns).toBeGreaterThan(60);

  // A phone on its side has no room for the whole sheet.
  await page.setViewportSize({ width: 844, height: 390 });
  await page.getByRole('button', { name: /^New\. / }).tap();
  const impact = page.getByRole('dialog', { name: 'New task' }).getByText('Impact');
  await swipe(page, impact, 0, 120);
  await expect.poll(async () => (await boxOf(impact)).y).toBeGreaterThan(240);
});
