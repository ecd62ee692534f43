import { expect, inject, test } from 'vitest';
import type { PlanStore } from '#store/plan-store.ts';
import { standInKey } from '../../backend/local/stand-in-key.ts';
import { handFiles } from '../kit/engines/files.ts';
import type { Person } from '../kit/engines/person.ts';
import { accountWith, newAddress, sitDown } from '../kit/engines/sit-down.ts';
import { makeGoal, makeList, makeNote, makeTask } from '../kit/plans.ts';
import { password, Visitor } from '../kit/visitor.ts';

/** Goes to another page in the same tab. Told from outside to open one, WebKit now and then doesn't say that it has. */
async function leave(me: Person): Promise<void> {
  await me.run(() => {
    location.href = '/terms';
  });
  await me.see('Terms of Service');
}

declare const orvane: { store: PlanStore };

test('a newcomer signs up and writes, and nothing is lost when they close the tab in the middle of a word', async () => {
  const email = newAddress();
  const me = await sitDown('/');
  await me.press('Create account');
  await me.press('Email');
  await me.type(email);
  await me.keys('Tab');
  await me.type(password);
  await me.keys('Return');
  await me.see(`Code sent to ${email}`);
  await me.type(
    await new Visitor({ url: new URL(inject('address')).origin, key: standInKey() }, email).readCode(),
  );
  await me.keys('Return');
  await me.press('I’m 13 or older and agree to the Terms of Service and Privacy Policy.');
  await me.press('Continue');
  await me.press('Welcome to the Orvane beta › Get started');
  await me.press('[data-nav-view="tasks"]');
  await me.press('Add a task');
  await me.type('Water the plants');
  await me.keys('Return');
  await me.find('Water the plants › Mark done');
  await me.type('Call Ann about the gar');
  await me.rest();
  await me.openAnew('/#tasks');
  await me.find('Water the plants › Mark done');
  await me.find('Call Ann about the gar › Mark done');
});

test('whoever leaves Orvane in the same tab right after writing finds everything again, also with Back', async () => {
  // It takes a moment to save this plan.
  const notes = Array.from({ length: 40 }, (_, at) =>
    makeNote(`Book ${at}`, { body: 'Word '.repeat(20_000) }),
  );
  const me = await sitDown('/#tasks', { stored: await accountWith({ notes }) });
  const add = async (title: string) => {
    await me.press('Add a task');
    await me.type(title);
    await me.keys('Return');
    await me.find(`${title} › Mark done`);
  };
  await add('Water the plants');
  await leave(me);
  await me.open('/#tasks');
  await me.find('Water the plants › Mark done');
  await add('Call Ann');
  await leave(me);
  await me.back();
  await add('Bake bread');
  await me.openAnew('/#tasks');
  for (const title of ['Water the plants', 'Call Ann', 'Bake bread']) await me.find(`${title} › Mark done`);
});

test('a new name is kept when Back closes the window in which it is being written', async () => {
  const me = await sitDown('/#tasks', { stored: await accountWith({ tasks: [makeTask('Call Ann')] }) });
  await me.press('Call Ann');
  await me.press('[role="dialog"] › Call Ann');
  await me.keys('End');
  await me.type(' and Bo');
  await me.rest();
  await me.back();
  await me.find('Call Ann and Bo › Mark done');
});

test('a task is written, done, and open again after Undo', async () => {
  const me = await sitDown('/#tasks', { stored: await accountWith() });
  await me.find('Add a task');
  await me.keys('t');
  await me.find('New task › Title');
  await me.type('Water the plants');
  await me.keys('Return');
  await me.press('Water the plants › Mark done');
  await me.find('Water the plants › Mark not done');
  await me.keys('ctrl+z');
  await me.find('Water the plants › Mark done');
});

test('a long page stays where it is scrolled to when a task is added elsewhere', async () => {
  const tasks = Array.from({ length: 30 }, (_, at) => makeTask(`Task ${at}`));
  const me = await sitDown('/#tasks', { stored: await accountWith({ tasks }) });
  await me.find('Task 29');
  const places = await me.run(async () => {
    const placeNow = () => document.querySelector('main')?.scrollTop;
    const before = placeNow();
    orvane.store.addTask('Water the plants');
    while (!document.querySelector('main')?.textContent.includes('Water the plants')) {
      await new Promise(requestAnimationFrame);
    }
    return [before, placeNow()];
  });
  expect(places[0]).toBeGreaterThan(0);
  expect(places[1]).toBe(places[0]);
});

test('a long list scrolls as long as a dragged task rests at its lower edge', async () => {
  const tasks = Array.from({ length: 60 }, (_, at) => makeTask(`Task ${at}`));
  const me = await sitDown('/#tasks', { stored: await accountWith({ tasks }) });
  const [x, y] = await me.find('Task 3 › .title');
  await me.desk.hand('mousemove', x, y, 'sleep', 0.1, 'mousedown', 1);
  for (const at of [y + 10, y + 60, 600, 790]) await me.desk.hand('sleep', 0.1, 'mousemove', x, at);
  await me.run(async () => {
    const scrolls = () =>
      new Promise((done) => addEventListener('scroll', done, { capture: true, once: true }));
    for (let times = 0; times < 20; times += 1) await scrolls();
  });
  await me.desk.hand('mouseup', 1);
});

test('in a menu that was opened with the mouse, one sees where the arrow keys are', async () => {
  const me = await sitDown('/?demo#tasks');
  await me.press('Your account');
  await me.find('[role="menu"] › [role^="menuitem"]');
  await me.keys('Down');
  await me.find('[role^="menuitem"]:focus-visible');
});

test('the press that leaves a field which was written in opens the menu below it', async () => {
  const stored = await accountWith({ goals: [makeGoal('Run a marathon')] });
  const me = await sitDown('/#goals', { stored });
  await me.press('Run a marathon');
  await me.press('Edit');
  await me.press('Finish line');
  await me.type('42 km');
  await me.press('Type');
  await me.keys('Up', 'Return');
  await me.find('Unit');
  // Left without a choice, it no longer holds back what comes from elsewhere.
  await me.press('Type');
  await me.keys('Escape');
  await me.run(() => {
    for (const goal of orvane.store.data.goals) orvane.store.edit(goal).title = 'Run two marathons';
    orvane.store.commit();
  });
  await me.see('Run two marathons');
});

test('several tasks are selected with Ctrl and done at once, and open again after one Undo', async () => {
  const titles = ['Water the plants', 'Call Ann', 'Bake bread'];
  const stored = await accountWith({ tasks: titles.map((title) => makeTask(title)) });
  const me = await sitDown('/#tasks', { stored });
  const place = await me.find('Water the plants › .title');
  await me.desk.hand('keydown', 'ctrl');
  await me.press(place);
  await me.desk.hand('keyup', 'ctrl');
  await me.run(() => document.querySelector<HTMLElement>('[aria-label="Call Ann"] .title')?.focus());
  await me.keys('ctrl+space');
  await me.see('2 selected');
  await me.press('.bulk-bar › Done');
  await me.find('Water the plants › Mark not done');
  await me.find('Call Ann › Mark not done');
  await me.find('Bake bread › Mark done');
  await me.keys('ctrl+z');
  for (const title of titles) await me.find(`${title} › Mark done`);
});

test('a task is dragged to another column', async () => {
  const lists = [makeList('Garden'), makeList('Kitchen')];
  const tasks = [
    makeTask('Water the plants', { listId: 'l-garden' }),
    makeTask('Bake bread', { listId: 'l-kitchen' }),
  ];
  const me = await sitDown('/#tasks', { stored: await accountWith({ lists, tasks }) });
  await me.find('Garden › Water the plants');
  await me.drag('Water the plants', 'Bake bread', [0.5, 0.9]);
  await me.find('Kitchen › Water the plants');
});

test('a new view stays open after the window that explains it, and takes a block', async () => {
  const me = await sitDown('/#today', { stored: await accountWith() });
  await me.press('New view');
  await me.find('New view › Title');
  await me.type('Deep work');
  await me.keys('Return');
  await me.press('Add blocks to your new view › Close');
  await me.press('Arrange this view');
  await me.press('+ Add a block');
  await me.type('clock');
  await me.press('ClockThe time and date, with an optional second time zone.');
  await me.press('Save');
  await me.find('Clock › Block Settings');
  await me.see('Deep work');
});

test('an event is drawn in the calendar, and moved to another day', async () => {
  const me = await sitDown('/#calendar?q=2030-01-06', { stored: await accountWith() });
  const [tuesday] = await me.find('Tuesday Jan 1st');
  const [friday] = await me.find('Friday Jan 4th');
  await me.drag([tuesday, 400], [tuesday, 460]);
  await me.type('Meet Mara');
  await me.keys('Return');
  await me.drag('Tuesday Jan 1st › .tg-open', [friday, 500]);
  await me.find('Friday Jan 4th › .tg-open');
});

test('a sketch is still there after the tab was closed right after the last line', async () => {
  const me = await sitDown('/#notes', { stored: await accountWith() });
  await me.press('New note with a sketch');
  await me.drag(await me.find('Sketch', [0.3, 0.3]), await me.find('Sketch', [0.6, 0.5]));
  await me.openAnew('/#notes');
  await me.press('[aria-label^="Sketch"]');
  await me.find('Sketch 1: open to keep drawing');
});

const dot =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

// WebKit opens only private windows for tests, so that both are the same there.
test.each(['a window', 'a private window'])(
  'a picture in a note is there after a reload in %s',
  async (kind) => {
    const me = await sitDown('/#notes', { stored: await accountWith(), isPrivate: kind.includes('private') });
    await me.press('Take a note');
    await me.type('The roof');
    await me.keys('Return');
    await me.press('The roof');
    await handFiles(me, { name: 'tiles.png', type: 'image/png', base64: dot });
    // Without a connection, the device alone has to keep it.
    await me.run(() => {
      window.fetch = () => Promise.reject(new TypeError());
    });
    await me.press('📎 Attach');
    await me.find('[alt="tiles.png"]');
    await leave(me);
    await me.open('/#notes');
    await me.press('The roof');
    await me.until('The picture', () =>
      [...document.images].some(({ alt, naturalWidth }) => alt === 'tiles.png' && naturalWidth === 1),
    );
  },
);

test('a backup brings back what was deleted since', async () => {
  const me = await sitDown('/#settings?q=general', {
    stored: await accountWith({ tasks: [makeTask('Water the plants')] }),
  });
  await me.find('Download');
  await handFiles(me);
  await me.press('Download');
  await me.see('to your downloads.');
  await me.open('/#tasks');
  await me.press('Water the plants › Mark done');
  await me.find('Water the plants › Mark not done');
  await me.open('/#settings?q=general');
  await me.press('Choose a file…');
  await me.press('Replace everything');
  await me.see('Restored.');
  await me.open('/#tasks');
  await me.find('Water the plants › Mark done');
});

test('what is written on one device is there on another', async () => {
  const stored = await accountWith();
  const me = await sitDown('/#tasks', { stored });
  await me.press('Add a task');
  await me.type('Water the plants');
  await me.keys('Return');
  await me.find('Water the plants');
  await me.until(
    'The end of syncing',
    () => JSON.parse(localStorage.getItem('orvane.sync.v1') ?? '{}').dirty === false,
  );
  const other = await sitDown('/#tasks', { stored });
  await other.find('Water the plants › Mark done');
});
