import { expect, test } from 'vitest';
import { openRoomPage } from '#kit/room-page.ts';
import { button, choose, field, press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderSettingsPage } from '#settings/settings-page.ts';
import { registerPages } from '#shell/page-builders.ts';

registerPages({ settings: renderSettingsPage });

function type(name: string, text: string): void {
  write(name, text).dispatchEvent(new Event('change', { bubbles: true }));
}

test('the day of a recap exists in every month, and the number of items has a limit', () => {
  const store = makeStore();
  openRoomPage(store, 'settings', 'plan');
  press('+ monthly');
  const recap = () => store.data.recaps.at(-1);
  const name = 'New monthly recap';
  for (const [typed, day] of [
    ['40', 28],
    ['', 1],
    ['7', 7],
  ] as const) {
    type(`${name}: day of the month`, typed);
    expect([typed, recap()?.anchor]).toEqual([typed, day]);
  }
  choose(`${name}: every`, 'Weekly');
  expect(recap()).toMatchObject({ cadence: 'weekly', anchor: 0 });

  choose(`${name}: add something to review`, 'Habits');
  for (const [typed, most] of [
    ['99', 50],
    ['0', 10],
  ] as const) {
    type('Habits: most', typed);
    expect([typed, recap()?.steps[0]?.limit]).toEqual([typed, most]);
  }
  type('Name of the recap', 'Looking back');
  choose('Looking back: add something to review', 'Goals');
  press('Move Goals up');
  expect(
    recap()
      ?.steps.toSorted((a, b) => a.order - b.order)
      .map(({ scope }) => scope),
  ).toEqual(['goals', 'habits']);
  press('Delete Looking back');
  press('Undo');
  expect(recap()?.name).toBe('Looking back');
});

test('after a deletion, the focus moves to the recap or status in the same place', async () => {
  const store = makeStore();
  for (const name of ['Evening', 'Sunday']) store.addRecap(name, 'daily', null);
  const deleteByKey = async (section: string, name: string, confirm?: string) => {
    openRoomPage(store, 'settings', section);
    for (const each of confirm ? [name, confirm] : [name]) {
      button(each).focus();
      press(each);
    }
    await new Promise((done) => setTimeout(done));
    return document.activeElement?.ariaLabel;
  };
  expect(await deleteByKey('plan', 'Delete Evening')).toBe('Delete Sunday');
  expect(await deleteByKey('tasks', 'Delete Waiting', 'Remove it')).toBe('Delete Active');
});

test('a new status is added before the final one, and the first change stores the default ones', () => {
  const store = makeStore();
  openRoomPage(store, 'settings', 'tasks');
  write('New status', ' Blocked ');
  button('Add status').scrollIntoView();
  const { top } = button('Add status').getBoundingClientRect();
  press('Add status');
  expect(field('New status').value).toBe('');
  expect(button('Add status').getBoundingClientRect().top, 'the next press adds another one').toBe(top);
  const stages = store.data.settings.stages ?? [];
  expect(stages.map(({ label }) => label)).toEqual([
    ...['Inbox', 'Waiting', 'Active', 'In review'],
    ...['Blocked', 'Done'],
  ]);
  expect(button('Move Done down')).toHaveProperty('disabled', true);
});
