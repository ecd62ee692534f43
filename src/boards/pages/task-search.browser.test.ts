import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { reactive } from '#foundation/signals.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeList, makePillar, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, field, press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderAllTasksPage } from './task-search.ts';

const now = '2026-03-10T09:00:00Z';
const old = '2026-02-20T09:00:00Z';
const inbox = makeList('Inbox', { isInbox: true, isDefault: true, order: -1 });
const work = makeList('Work');
const onWork = { listId: work.id, createdAt: now };

beforeEach(() => setClock(now));
afterEach(() => document.body.replaceChildren());

/** Opens the page as the shell does, which redraws it when the address changes. */
function open(store: PlanStore, query = ''): { query: string } {
  const address = reactive({ query });
  const main = document.createElement('main');
  document.body.append(main);
  showInParts(main, () =>
    renderAllTasksPage({
      store,
      query: address.query,
      setQuery(asked) {
        address.query = asked;
      },
    }),
  );
  return address;
}

/** The titles of the tasks, by the heading of their section. */
function sections(): Record<string, (string | null)[]> {
  return Object.fromEntries(
    [...document.querySelectorAll('.at-section')].map((section) => [
      section.querySelector('h2')?.textContent,
      [...section.querySelectorAll('.title')].map((title) => title.textContent),
    ]),
  );
}

const pageText = () => document.body.textContent ?? '';

test('each task is listed once, in the first section that applies', () => {
  const waiting = (since: string) => ({
    ...onWork,
    kind: 'waiting' as const,
    waiting: { person: 'Ann', since, nudgeOn: null, ghostAfterDays: 5 },
  });
  open(
    makeStore({
      lists: [inbox, work],
      tasks: [
        makeTask('In the inbox', { ...waiting('2026-03-01'), listId: inbox.id }),
        makeTask('Silent', waiting('2026-03-05')),
        makeTask('Asked yesterday', waiting('2026-03-09')),
        makeTask('Lies there', { ...onWork, createdAt: old }),
        makeTask('New', onWork),
        makeTask('Finished', { ...onWork, status: 'done', doneAt: now }),
      ],
    }),
  );
  expect(sections()).toEqual({
    Inbox: ['In the inbox'],
    'No reply': ['Silent'],
    'Waiting on someone': ['Asked yesterday'],
    Sitting: ['Lies there'],
    'The rest': ['New'],
  });
  expect(pageText()).toContain('5 open · 1 sitting · 2 with no reply');
  expect(pageText()).toContain('added 3 weeks ago');
});

test('the section for tasks that pile up can be emptied in one step', () => {
  const store = makeStore({
    lists: [inbox, work],
    tasks: ['A', 'B', 'C'].flatMap((name) => [
      makeTask(`Inbox ${name}`, { createdAt: now }),
      makeTask(`Work ${name}`, onWork),
    ]),
  });
  open(store);
  expect(buttonsNamed('Delete all 3')).toHaveLength(1);
  press('Delete all 3');
  expect(Object.keys(sections())).toEqual(['The rest']);
  expect(store.undo()).toBe('Deleted 3');
  expect(store.data.tasks).toHaveLength(6);
});

test('a repeating task is not deleted with its section, and the button says so', () => {
  const sitting = { ...onWork, createdAt: old };
  const repeat = { unit: 'month', n: 1, from: 'scheduled' } as const;
  const rent = makeTask('Pay the rent', { ...sitting, repeat, scheduledFor: '2026-04-01' });
  const store = makeStore({
    lists: [inbox, work],
    tasks: [...['A', 'B', 'C'].map((title) => makeTask(title, sitting)), rent],
  });
  open(store);
  press('Delete 3 that don’t repeat');
  expect(sections()).toEqual({ Sitting: ['Pay the rent'] });
});

test('a task that was just ticked is not deleted with its section', () => {
  const store = makeStore({
    lists: [inbox],
    tasks: ['A', 'B', 'C'].map((title) => makeTask(title, { createdAt: now })),
  });
  open(store);
  buttonsNamed('Mark done')[0]?.click();
  press('Delete all 3');
  expect(store.data.tasks.map(({ title }) => title)).toEqual(['A']);
});

describe('searching', () => {
  const health = makePillar('Health');
  const plan = () => ({
    lists: [inbox, work],
    pillars: [health],
    tasks: [
      makeTask('Book the dentist', { ...onWork, pillarId: health.id }),
      makeTask('Go for a run', { ...onWork, pillarId: health.id, scheduledFor: '2026-03-10' }),
      makeTask('Write to the dentist’s office', onWork),
    ],
  });

  test('finds tasks by words and by tokens, and puts the query into the address', () => {
    const address = open(makeStore(plan()));
    write('Find a task', 'DENTIST');
    expect(Object.values(sections()).flat()).toHaveLength(2);
    expect(document.querySelector('.at-line')?.textContent).toBe('');

    write('Find a task', 'p:health dentist ');
    expect(Object.values(sections()).flat()).toEqual(['Book the dentist']);
    expect(address.query).toBe('p:health dentist');

    write('Find a task', 'p:health piano');
    expect(pageText()).toContain('Nothing open is in Health and matches “piano”.');
    write('Find a task', 'tag:errand');
    expect(pageText()).toContain('no “tag:errand” — nothing matches');
    expect(sections()).toEqual({});
    expect(buttonsNamed('keep this question')).toEqual([]);

    press('show everything');
    expect(Object.values(sections()).flat()).toHaveLength(3);
  });

  test('a query can be saved, used again, changed and deleted', () => {
    const store = makeStore(plan());
    const address = open(store);
    write('Find a task', 'p:health');
    press('keep this question');
    expect(store.data.filters).toMatchObject([{ name: 'in Health', query: 'p:health' }]);

    const chip = () => button('in Health2');
    expect(chip().ariaPressed).toBe('true');
    chip().click();
    expect(address.query).toBe('');
    chip().click();
    expect(address.query).toBe('p:health');

    write('Find a task', 'p:health is:today');
    press('update “in Health”');
    expect(store.data.filters).toMatchObject([{ name: 'in Health', query: 'p:health is:today' }]);
    expect(button('in Health1').ariaPressed).toBe('true');

    press('Add to the sidebar');
    expect(store.data.shortcuts).toMatchObject([
      { targetType: 'filter', targetId: store.data.filters[0]?.id },
    ]);
    expect(pageText()).toContain('In the sidebar');
    press('forget it');
    expect([store.data.filters, store.data.shortcuts]).toEqual([[], []]);
  });

  test('hints complete the token that is being typed while the search has the focus', async () => {
    const address = open(makeStore(plan()));
    write('Find a task', 'p:');
    press('p:Health2');
    expect(field('Find a task').value).toBe('p:health ');
    expect(document.activeElement).toBe(field('Find a task'));
    expect(address.query).toBe('p:health');

    write('Find a task', 'is:');
    const hint = button('is:today1');
    hint.focus();
    await new Promise((resolve) => setTimeout(resolve, 250));
    expect(hint.isConnected).toBe(true);
    hint.blur();
    await expect.poll(() => buttonsNamed('is:today1')).toEqual([]);
  });
});

test('done tasks are shown on request, the newest 25', () => {
  const done = Array.from({ length: 30 }, (_, index) =>
    makeTask(`Done ${index}`, {
      status: 'done',
      doneAt: `2026-03-${String(index + 1).padStart(2, '0')}T08:00:00Z`,
    }),
  );
  open(makeStore({ tasks: done }));
  expect(pageText()).toContain('Nothing open. That is allowed to feel good.');
  press('▸30 done');
  const rows = [...document.querySelectorAll('.at-done .title')].map(({ textContent }) => textContent);
  expect([rows.length, rows[0], rows.at(-1)]).toEqual([25, 'Done 29', 'Done 5']);
  expect(pageText()).toContain('Showing the 25 most recent of 30.');
  press('▾Hide what is done');
  expect(document.querySelector('.at-done .title')).toBeNull();
});
