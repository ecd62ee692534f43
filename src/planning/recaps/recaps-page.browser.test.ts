import '#foundation/theme.css';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, press, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { recapDueText } from '#plan/planning/recaps.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderRecaps } from './recaps-page.ts';

registerPages({ recaps: renderRecaps });

const today = '2026-03-04';

/** A store with a recap that has the given sections. */
function storeWith(scopes: string[], records: Parameters<typeof makeStore>[0]): PlanStore {
  setClock(`${today}T19:00:00Z`);
  const store = makeStore(records);
  const { id } = store.addRecap('Daily close', 'daily');
  for (const scope of scopes) store.addRecapStep(id, scope);
  return store;
}

const heading = () => document.querySelector('.recap-card h2')?.textContent;
const titles = () =>
  [...document.querySelectorAll('.decision-row')].map((row) => row.firstChild?.firstChild?.textContent);

test('a recap shows one section at a time, and is done when it is finished', () => {
  const store = storeWith(['today', 'waiting', 'inbox'], {
    lists: [makeList('Inbox', { isInbox: true }), makeList('Home')],
    tasks: [
      makeTask('Call', { scheduledFor: today, listId: 'l-home' }),
      makeTask('Idea'),
      makeTask('Old thing'),
    ],
  });
  const room = openRoomPage(store, 'recaps');
  expect(document.querySelector('.recap-due')?.textContent).toBe('Due now');
  press('Start Daily close');
  expect([heading(), titles()]).toEqual(['Today', ['Call']]);
  press('Tomorrow');
  expect(store.data.tasks[0]?.scheduledFor).toBe('2026-03-05');
  // A decision is one undo step, and after its Undo the question is asked again.
  press('Undo');
  expect([store.data.tasks[0]?.scheduledFor, store.data.recapRuns[0]?.decisions, titles()]).toEqual([
    today,
    [],
    ['Call'],
  ]);
  press('Mark done');

  // Nobody waits for anything, so that section is skipped.
  press('Next: Uncategorized');
  press('Leave it');
  expect(toastText()).toBe('Left as it is');
  expect(titles()).toEqual(['Idea']);
  // After a visit to another page, the recap continues where it was.
  room.go('today');
  room.go('recaps');
  expect(titles()).toEqual(['Idea']);
  press('Delete');
  press('To the end');
  write('Note', 'Good day').dispatchEvent(new Event('change'));
  expect(store.data.recapRuns[0]?.note).toBe('Good day');
  press('Finish');
  expect(store.data.recapRuns[0]).toMatchObject({ note: 'Good day', finishedAt: expect.any(String) });
  expect(store.data.recaps.map((recap) => recapDueText(recap))).toEqual(['tomorrow']);
  expect(document.querySelector('.recap-note')?.textContent).toBe('Mar 4 · Daily closeGood day');
  press('Undo');
  expect(heading()).toBe('That is all');
});

test('a note written after midnight belongs to the day that was closed', () => {
  const store = storeWith(['today'], { tasks: [makeTask('Call', { scheduledFor: today })] });
  setClock('2026-03-05T00:40:00Z');
  openRoomPage(store, 'recaps');
  press('Start Daily close');
  expect(heading()).toBe('Yesterday');
  press('Mark done');
  press('To the end');
  write('Note', 'Good day');
  press('Finish');
  expect(document.querySelector('.recap-note')?.textContent).toBe('Mar 4 · Daily closeGood day');
});

test('a task that two sections ask about is left for the next time only once', () => {
  openRoomPage(
    storeWith(['today', 'inbox'], { tasks: [makeTask('Call', { scheduledFor: today })] }),
    'recaps',
  );
  press('Start Daily close');
  press('Next: Uncategorized');
  press('To the end');
  expect(document.body.textContent).toContain('1 thing can wait for the next time.');
});

test('after midnight, the evening before is still reviewed, and its tasks can be moved to today', () => {
  const store = storeWith(['today'], {
    tasks: [makeTask('Call', { scheduledFor: today }), makeTask('Sleep', { scheduledFor: '2026-03-05' })],
  });
  const room = openRoomPage(store, 'recaps');
  press('Start Daily close');
  setClock('2026-03-05T00:20:00Z');
  room.go('today');
  room.go('recaps');
  expect([heading(), titles()]).toEqual(['Yesterday', ['Call']]);
  press('Today');
  expect(store.data.tasks[0]?.scheduledFor).toBe('2026-03-05');
});

test('habits and pillars are reviewed with one press each, and a recap can be stopped', () => {
  const store = storeWith(['habits', 'pillars'], {
    habits: [makeHabit('Read')],
    pillars: [makePillar('Health')],
  });
  openRoomPage(store, 'recaps');
  press('Start Daily close');
  press('It is automatic');
  expect(store.data.habits[0]?.status).toBe('graduated');
  press('Next: Pillars');
  press('4, Satisfied');
  expect(store.data.pillars[0]?.satisfaction).toBe(4);
  press('Stop');
  expect([store.data.recapRuns, buttonsNamed('Start Daily close').length]).toEqual([[], 1]);
  press('Undo');
  expect(heading()).toBe('Pillars');
});

async function beOnPhone(): Promise<void> {
  await page.viewport(390, 844);
  document.documentElement.classList.add('is-phone');
  onTestFinished(async () => {
    document.documentElement.classList.remove('is-phone');
    await page.viewport(1200, 800);
  });
}

test('on a phone, no other button comes to the place of a section’s last answer', async () => {
  await beOnPhone();
  const tasks = [makeTask('Call', { scheduledFor: today })];
  openRoomPage(storeWith(['waiting', 'today'], { tasks }), 'recaps');
  press('Start Daily close');
  const answers = document.querySelector('.recap-card .decisions')?.getBoundingClientRect();
  press('Leave it');
  expect(button('To the end').getBoundingClientRect().top).toBeGreaterThan(answers?.bottom ?? 844);
});

test('on a phone, the next task has its answers at the same place, also if only one of the two has a note and a long title', async () => {
  await beOnPhone();
  const tasks = [makeTask('Idea '.repeat(40), { deadline: '2026-03-06' }), makeTask('Old thing')];
  openRoomPage(storeWith(['inbox'], { tasks }), 'recaps');
  press('Start Daily close');
  const [first, second] = [...document.querySelectorAll('.decision-row')].map((row) => {
    const answers = row.querySelector('.decisions')?.getBoundingClientRect();
    return (answers?.top ?? 0) - row.getBoundingClientRect().top;
  });
  expect(first).toBe(second);
});

test('while test features are off, nothing leads to the settings of recaps, which are hidden then', () => {
  const store = storeWith([], { settings: { experimental: false } });
  const room = openRoomPage(store, 'recaps');
  press('Start Daily close');
  const texts = [toastText(), document.body.textContent];
  store.deleteRecap(store.data.recaps[0]?.id ?? '');
  room.go('recaps');
  texts.push(document.body.textContent);
  expect(texts.join()).not.toMatch(/Scheduling|Change the recaps/);
  expect(document.body.textContent).toContain('No recaps yet.');
});
