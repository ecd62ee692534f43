import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { drag } from '#kit/drag.ts';
import { makeGoal, makeHabit, makeList, makePillar, makeTask, makeVision } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, choose, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { openNew } from '#tasks/capture/create-sheet.ts';
import { renderAllPillarsPage } from './all-pillars.ts';
import { renderPillarPage } from './pillar-page.ts';

registerOpeners({ openNew });
registerPages({ pillars: renderAllPillarsPage, pillar: renderPillarPage });

// Outside this element, there may still be a copy of the dragged card.
const main = () => document.querySelector('main') ?? document;
const card = (name: string) => {
  const found = button(name, main()).closest('[data-pillar]');
  if (!found) throw new Error(`no card of ${name}`);
  return found;
};
const columnOf = (heading: string) => {
  const head = [...document.querySelectorAll('h3')].find(({ textContent }) => textContent === heading);
  const column = head?.closest('section');
  if (!column) throw new Error(`no column ${heading}`);
  return column;
};

test('a new pillar needs a unique name, and Escape or an empty name adds nothing', () => {
  const store = makeStore({ pillars: [makePillar('Unassigned', { system: 'unassigned' })] });
  const page = openRoomPage(store, 'pillars');
  const names = () => store.data.pillars.slice(1).map(({ name }) => name);
  press('+ Pillar');
  write('Name', ' unassigned ');
  pressKey('Enter');
  expect(document.body.textContent).toContain(
    'You already have a pillar called “unassigned”. Pick another name.',
  );
  pressKey('Escape');
  expect(document.activeElement).toBe(button('+ Pillar'));
  press('+ Pillar');
  press('Create');
  expect([names(), buttonsNamed('Create')]).toEqual([[], []]);
  press('+ Pillar');
  write('Name', 'Money');
  press('Create');
  expect([names(), buttonsNamed('+ Pillar')]).toEqual([['Money'], []]);
  press('Money');
  expect(page.at).toBe(`pillar?${store.data.pillars[1]?.id}`);
});

test('a pillar dropped into another column joins it at that place, as one undo step', () => {
  const store = makeStore({
    pillars: [
      makePillar('Health', { satisfaction: 4, order: 0 }),
      makePillar('Home', { satisfaction: 2, order: 1 }),
      makePillar('Work', { satisfaction: 2, order: 2 }),
    ],
  });
  openRoomPage(store, 'pillars');
  choose('Group', 'Satisfaction');
  drag(card('Health'), card('Work'), { y: 0.2 });
  const shown = () =>
    [...columnOf('Unsatisfied').querySelectorAll('.pillar-card-name')].map((name) => name.textContent);
  expect([shown(), store.data.pillars.map(({ satisfaction }) => satisfaction)]).toEqual([
    ['Home', 'Health', 'Work'],
    [2, 2, 2],
  ]);
  store.undo();
  expect(store.data.pillars.find(({ name }) => name === 'Health')).toMatchObject({
    satisfaction: 4,
    order: 0,
  });
});

test('groups are renamed, reordered and deleted, and Undo returns the pillars of a deleted group to it', () => {
  const store = makeStore({ pillars: [makePillar('Health'), makePillar('Home')] });
  openRoomPage(store, 'pillars');
  choose('Group', 'Custom');
  for (const name of ['Body', 'Mind']) {
    press('Add group');
    press('New group');
    (document.activeElement as HTMLInputElement).value = name;
    pressKey('Enter');
  }
  drag(card('Health'), button('Body'));
  const groups = () => [...main().querySelectorAll('h3')].map(({ textContent }) => textContent);
  expect([groups(), columnOf('Body').contains(card('Health'))]).toEqual([['No group', 'Body', 'Mind'], true]);
  press('Move right: Body');
  expect(groups()).toEqual(['No group', 'Mind', 'Body']);
  drag(button('Body').closest('[draggable]') ?? document.body, columnOf('Mind'));
  expect(groups()).toEqual(['No group', 'Body', 'Mind']);
  press('Delete Body', main());
  press('Delete Body', main());
  expect([groups(), columnOf('No group').contains(card('Health'))]).toEqual([['No group', 'Mind'], true]);
  store.undo();
  expect(store.data.pillars[0]?.groupId).toBe(store.data.settings.pillarGroups?.[0]?.id);
});

test('the page of a pillar stores its rating and notes, and links existing items', () => {
  setClock('2026-03-04T10:00:00Z');
  const health = makePillar('Health', { satisfaction: 2, desiredSatisfaction: 4, goingWell: 'Sleep' });
  const store = makeStore({
    pillars: [health, makePillar('Home')],
    goals: [
      makeGoal('Run 5 km', { pillarId: health.id, targetDate: '2026-06-30' }),
      makeGoal('Some day', { pillarId: health.id, status: 'dormant' }),
    ],
    lists: [
      makeList('Inbox', { isInbox: true }),
      makeList('Gym', { pillarId: 'p-home' }),
      makeList('Running', { servesGoalId: 'g-run-5-km' }),
    ],
    tasks: [makeTask('Stretch', { pillarId: 'p-home' }), makeTask('Buy shoes', { listId: 'l-running' })],
    habits: [makeHabit('Jog', { goalId: 'g-run-5-km' })],
  });
  const page = openRoomPage(store, 'pillar', health.id);
  const pillar = () => store.data.pillars[0];
  const text = () => document.querySelector('.view')?.textContent;
  for (const shown of ['By Jun 30', 'Running', 'Buy shoes', 'Jog']) expect(text()).toContain(shown);
  for (const hidden of ['Some day', 'Stretch', 'Gym']) expect(text()).not.toContain(hidden);

  expect(button('4').className).toContain('is-wanted');
  press('4');
  expect([pillar()?.satisfaction, button('4').className.includes('is-wanted')]).toEqual([4, false]);
  press('4');
  expect(pillar()?.satisfaction).toBeNull();
  write('What could improve', ' Knees ').blur();
  write('What’s going well', ' ').blur();
  expect([pillar()?.couldImprove, 'goingWell' in (pillar() ?? {})]).toEqual(['Knees', false]);

  const link = (kind: string, name: string) => {
    buttonsNamed('+ Link')
      .find(({ title }) => title === `Link a ${kind} you already have`)
      ?.click();
    press(name);
    press('Close');
  };
  link('list', 'Gym');
  link('task', 'StretchInbox');
  expect(store.data.lists.find(({ name }) => name === 'Gym')?.pillarIds).toEqual(['p-home', health.id]);
  expect(store.data.tasks.find(({ title }) => title === 'Stretch')?.pillarIds).toEqual([health.id, 'p-home']);
  for (const shown of ['Gym', 'Stretch']) expect(text()).toContain(shown);
  store.undo();
  expect(store.data.tasks.find(({ title }) => title === 'Stretch')?.pillarId).toBe('p-home');
  expect(store.data.lists.find(({ name }) => name === 'Gym')?.pillarIds).toEqual(['p-home', health.id]);
  page.go('pillar', 'gone');
  expect(text()).toBe('← PillarsNot found');
});

test('a pillar is renamed, moved and deleted in its settings, and can be restored', async () => {
  const store = makeStore({
    pillars: ['Health', 'Home', 'Work'].map((name, order) => makePillar(name, { order })),
    pillarVisions: [makeVision('Sea', { pillarId: 'p-health' })],
    goals: [makeGoal('Run', { pillarId: 'p-health' })],
  });
  const page = openRoomPage(store, 'pillar', 'p-health');
  press('Health Settings');
  field('Name').select();
  await userEvent.keyboard('Body{Enter}');
  // The rest of the window shows the new name too, even while the field has the focus.
  await expect.poll(() => buttonsNamed('Body Settings')).toHaveLength(1);
  await expect.poll(() => document.querySelector('.sw h2')?.textContent).toContain('Body');
  write('Name', ' ').dispatchEvent(new Event('change'));
  expect(field('Name').value).toBe('Body');
  const order = () => store.data.pillars.toSorted((a, b) => a.order - b.order).map(({ name }) => name);
  press('Move down');
  expect(order()).toEqual(['Home', 'Body', 'Work']);
  press('Move down');
  expect([order(), (button('Move down') as HTMLButtonElement).disabled]).toEqual([
    ['Home', 'Work', 'Body'],
    true,
  ]);

  press('Delete', document.querySelector('.sw-side') ?? document);
  press('Delete pillar');
  expect(document.body.textContent).toContain('It still holds 1 vision.');
  pressKey('Escape');
  store.deleteGoal('g-run');
  page.go('pillar', 'p-health');
  press('Body Settings');
  expect(document.querySelector('.sw-scrim')?.textContent).toContain('Its visions are deleted with it.');
  press('Delete pillar');
  press('Delete Body');
  expect([page.at, order(), toastText()]).toEqual(['pillars?', ['Home', 'Work'], 'Deleted']);
  press('Undo');
  expect(order()).toEqual(['Home', 'Work', 'Body']);
});

test('the system’s own pillar can be viewed, but not changed', () => {
  const store = makeStore({ pillars: [makePillar('Unassigned', { system: 'unassigned' })] });
  openRoomPage(store, 'pillar', 'p-unassigned');
  expect(document.querySelector('h1')?.textContent).toBe('Unassigned');
  for (const name of ['Change icon', 'Unassigned', 'Unassigned Settings', '5'])
    expect(buttonsNamed(name)).toEqual([]);
});
