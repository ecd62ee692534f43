/*
 * Opens windows by pressing controls in turn, as the table of ways lists them for each device, and
 * runs the checks for accessibility, focus and reading aloud on what is open at the end. All ways
 * of a device share one browser page, so each has to close its windows before the next begins. A
 * separate test opens windows with fields on a phone and measures the size of their text.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { focusFaults } from './kit/focus-walk.ts';
import { listenerFaults } from './kit/listener.ts';
import { goTo, openSamplePlan, tourDevices, wholeTour } from './kit/tour.ts';
import { expectAccessible } from './kit/visit.ts';

/**
 * Presses the frontmost control whose name starts with these words. With a "$" at the end, the whole name must match.
 */
function pressFront(page: Page, words: string): Promise<void> {
  // The first plus sign is escaped, since a pattern like "^+ Step" is invalid. "+ Step" becomes
  // /^\+ Step/. Other special characters keep their meaning, which is how "Pick$" becomes /^Pick$/
  // and doesn't match "Pick an icon". Upper and lower case matter.
  const named = { name: new RegExp(`^${words.replace('+', '\\+')}`) };
  const control = page.getByRole('button', named).or(page.getByRole('link', named));
  // Buttons and links are matched together in document order, and the last visible one is taken. A
  // control in a window is therefore found before one of the same name on the page only if the
  // window comes later in the document.
  return control.filter({ visible: true }).last().click();
}

/** For each kind of window: the page to start from, and the controls to press one after the other. */
const ways = {
  wide: [
    ['tasks', 'Walk after dinner', 'Does not repeat'],
    ['tasks', 'Walk after dinner', 'Pick$'],
    ['tasks', 'Walk after dinner', 'Assigned to', '+ New custom assignee'],
    ['habits', 'Eat a real breakfast'],
    ['notes', 'New', 'More options'],
    ['today', 'Today Settings'],
    ['today', 'Block Settings'],
    ['today', 'Arrange this page', 'Phone'],
    ['week', 'How this page works'],
    ['calendar', '1 task'],
    ['tasks', 'Find anything in Orvane'],
    ['tasks', 'Home'],
    ['tasks', 'Home', 'Home Settings'],
    ['tasks', 'Home', 'Group & Sort', '+ Add smart column'],
    ['tasks', 'Home', 'To do Column Settings'],
    ['calendar', 'Deep work', 'Edit'],
    ['tasks', 'Help'],
    ['tasks', 'Help', 'Smart add'],
    ['tasks', 'Walk after dinner', 'Delete', 'Trash'],
    ['planner', 'Planner Settings', 'Reminders'],
    ['reviewnow', 'Later', 'Show lists'],
    ['pillars', 'Health'],
    ['pillars', 'Health', 'Health Settings', 'Pick an icon'],
    ['balance', 'Log it', 'Link to a pillar'],
    ['goals', 'Lose 30 pounds', 'Edit', 'Add a photo'],
    ['goals', 'Be at home', 'Open full goal page', 'Be at home in this town Settings', 'Goal'],
    ['vision', 'Vision: Up the mountain', 'Add a photo'],
    ['vision', 'Vision board Settings', 'Custom columns'],
    ['tasks', 'AI Assistant'],
    ['tasks', 'AI Assistant', 'Focus mode', 'Start Focus'],
    ['planhome', 'Review my day'],
  ],
  phone: [
    ['tasks', 'Walk after dinner', 'Pick$'],
    ['tasks', 'Walk after dinner', 'Assigned to'],
    ['habits', 'Eat a real breakfast'],
    ['today', 'New'],
    ['today', 'Find'],
    ['today', 'You and the app'],
    ['today', 'You and the app', 'Help'],
    ['week', 'This page', 'The week Settings'],
    ['tasks', 'Group & Sort'],
    ['calendar', 'This page', 'Show the zones', '+ Dedicated zone'],
    ['reviewnow', 'Later', 'Someday', 'Someday'],
    ['pillars', 'Satisfaction'],
    ['pillars', 'Custom', 'Add group'],
    ['balance', 'Leave out'],
    ['vision', 'Vision: A garden that feeds us'],
    ['today', 'You and the app', 'Assistant', 'Focus mode', 'Start Focus', 'Mark done'],
  ],
} as const;

test.each([
  ['a wide screen', tourDevices.wide, ways.wide],
  ['a phone', tourDevices.phone, ways.phone],
])(
  'every window is accessible on %s',
  async (_name, device, presses) => {
    const page = await openSamplePlan(device);
    for (const [from, ...names] of presses) {
      // Several ways in a row start from the same page. The detour makes each start a change of
      // page, so that it doesn't build on what the way before has left there.
      await goTo(page, 'views');
      await goTo(page, from);
      for (const name of names) await pressFront(page, name);
      // The last press may have led to a page whose code is still loading.
      await page.locator('h1').first().waitFor({ state: 'attached' });
      const place = `${from}: ${names.join(', ')}`;
      await expectAccessible(page, place);
      expect(await focusFaults(page), `the focus at ${place}`).toEqual([]);
      expect(await listenerFaults(page), `read aloud at ${place}`).toEqual([]);
      // One Escape for each press, as each may have opened a layer, and one to spare: after "Home"
      // and "Home Settings" there are three. A dialog that is still open then would cover the
      // start of the next way.
      for (let layer = 0; layer < names.length + 1; layer++) await page.keyboard.press('Escape');
      expect(await page.getByRole('dialog').count(), `open after Escape at ${place}`).toBe(0);
    }
  },
  wholeTour,
);

test('phones don’t zoom in on fields, whose text is large enough', async () => {
  const page = await openSamplePlan(tourDevices.phone);
  const smallFields = () =>
    page.evaluate(() => {
      // The code of the window may still be loading, while the page behind it has fields of its own.
      const inWindow = '[role="dialog"] :is([type="text"], textarea, [contenteditable="true"])';
      const fields = [...document.querySelectorAll(inWindow)];
      // Safari on iPhones zooms in on a focused field whose text is smaller than 16 pixels. A size
      // of exactly 16 passes.
      const isSmall = (field: Element) => Number.parseFloat(getComputedStyle(field).fontSize) < 16;
      // An empty list of small fields would also be the answer before the window has any fields,
      // so `shown` has to be true as well. The class names tell which fields are too small when
      // the test fails.
      return { shown: fields.length > 0, small: fields.filter(isSmall).map(({ className }) => className) };
    });
  for (const [from, ...names] of [
    ['vision', 'Lose 30 pounds'],
    ['tasks', 'Walk after dinner', '+ Step'],
    ['notes', 'This week'],
  ] as const) {
    await goTo(page, from);
    for (const name of names) await pressFront(page, name);
    await expect.poll(smallFields, { message: names.join(', ') }).toEqual({ shown: true, small: [] });
    // The longest way here has two presses, so three times Escape is one more than the layers they
    // can open.
    for (let layer = 0; layer < 3; layer++) await page.keyboard.press('Escape');
  }
});
