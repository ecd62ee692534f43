import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { buildGroupSortModel } from '#boards/group-sort/board-group-sort.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeEvent, makeGoal, makeHabit, makeList, makeNote, makePillar, makeTask } from '#kit/plans.ts';
import { button, press, pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import { collectLinkedItems } from '#plan/links/linked-items.ts';
import { registerOpeners } from '#shell/openers.ts';
import { renderGoalColumns } from './goal-columns.ts';
import { renderLinkedColumns } from './linked-columns.ts';
import { renderListLinkedStrip, renderNotebookLinkedStrip } from './list-and-notebook-links.ts';

const main = document.createElement('main');
beforeEach(() => {
  setClock('2026-03-10T09:00:00Z');
  document.body.append(main);
});
afterEach(() => document.body.replaceChildren());

const life = makePillar('Life');
const learn = makeGoal('Learn Dutch', { targetDate: '2026-04-01' });
const diary = { id: 'np', name: 'Diary', order: 0, sections: [], createdAt: '' };
const calendar: CalendarSource = {
  id: 'cal',
  name: 'Club',
  hue: 20,
  enabled: true,
  consumesCapacity: true,
  taskListId: 'l-words',
};
const words = makeList('Words', {
  pillarId: life.id,
  servesGoalId: learn.id,
  links: [{ kind: 'notebook', id: diary.id }],
});

const shown = () => [...document.querySelectorAll('.linked-title')].map(({ textContent }) => textContent);

test('a list shows its links and coming events in the person’s order', () => {
  registerOpeners({ openEventPopover: vi.fn(), openNote: vi.fn() });
  const event = (title: string, date: string) => makeEvent(title, date, { sourceId: calendar.id });
  const store = makeStore({
    lists: [words],
    goals: [learn],
    pillars: [life],
    notepads: [diary],
    notes: [makeNote('Verbs', { attachedToType: 'list', attachedToId: words.id })],
    events: [event('Exam', '2026-03-24'), event('Party', '2026-03-25'), event('Lesson', '2026-03-11')],
    calendar: { connectedAs: null, sources: [calendar], lastSyncedAt: null, lastError: null },
  });
  showInParts(main, () => makeDiv('', renderListLinkedStrip(store, words.id)));
  expect(shown()).toEqual(['Learn Dutch', 'Life', 'Club', 'Diary', 'Lesson', 'Exam', 'Verbs']);
  expect(button('GoalLearn Dutch').title).toBe('Learn Dutch — By Wed Apr 1');

  button('PillarLife').focus();
  pressKey('ArrowLeft', { altKey: true });
  expect(shown().slice(0, 2)).toEqual(['Life', 'Learn Dutch']);
  store.setPillars('list', words.id, []);
  store.setPillars('list', words.id, [life.id]);
  drawNow();
  expect(shown()[0]).toBe('Life');

  store.setListLook(words.id, { linked: 'hidden' });
  drawNow();
  expect(shown()).toEqual([]);
  showInParts(main, () => renderNotebookLinkedStrip(store, diary.id));
  expect(shown()).toEqual(['Words']);
});

test('items of a pillar are shown in columns, where they can be used', async () => {
  const ofLife = { pillarId: life.id };
  const store = makeStore({
    lists: [words],
    goals: [learn],
    pillars: [life],
    habits: [makeHabit('Read', ofLife), makeHabit('Old one', { ...ofLife, status: 'graduated' })],
    notes: [
      makeNote('Older', { ...ofLife, updatedAt: '2026-01-01' }),
      makeNote('Newer', { ...ofLife, updatedAt: '2026-02-01' }),
    ],
    tasks: [
      makeTask('Some day', ofLife),
      makeTask('Late', { ...ofLife, scheduledFor: '2026-03-09' }),
      makeTask('Pinned', { ...ofLife, starred: true }),
      makeTask('Elsewhere'),
    ],
  });
  const isOfLife = ({ pillarId }: { pillarId?: string | null }) => pillarId === life.id;
  const add = vi.fn();
  const draw = () => {
    const items = collectLinkedItems(store.data, {
      lists: isOfLife,
      tasks: isOfLife,
      habits: isOfLife,
      notes: isOfLife,
      events: isOfLife,
      goals: isOfLife,
    });
    return renderLinkedColumns(store, items, { go() {}, hide: ['goals'], add: { habits: add } });
  };
  const columns = () =>
    Object.fromEntries(
      [...document.querySelectorAll('.linked-col')].map((column) => [
        column.querySelector('h2')?.textContent,
        [...column.querySelectorAll('.linked-text')].map(({ textContent }) => textContent),
      ]),
    );
  showInParts(main, draw);
  expect(columns()).toMatchObject({
    Tasks: ['Pinned', 'Late', 'Some day'],
    Habits: ['Read'],
    Notes: ['Newer', 'Older'],
  });
  expect(columns()).not.toHaveProperty('Goals');

  button('Mark done: Late').focus();
  press('Mark done: Late');
  await expect.poll(() => columns().Tasks).toEqual(['Pinned', 'Some day']);
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Mark done: Some day');
  press('Mark done: Read');
  press('Read — marked for today. Press again to mark it missed.');
  expect(button('Read — missed. Press to clear it.').textContent).toBe('×');
  expect(store.undo()).toBe('Marked the habit');
  press('New habit');
  expect(add).toHaveBeenCalledOnce();
});

test('the tasks of a goal can be sorted, and grouped under headings', () => {
  const tasks = [
    makeTask('Verbs', { goalId: learn.id, scheduledFor: '2026-03-10' }),
    makeTask('Nouns', { goalId: learn.id }),
    makeTask('Accent', { goalId: learn.id }),
  ];
  const store = makeStore({ goals: [learn], tasks });
  showInParts(main, () => renderGoalColumns(store, learn.id, undefined));
  const lines = () =>
    [...main.querySelectorAll('[aria-label="Tasks"] :is(h3, .linked-text)')].map((each) => each.textContent);
  expect(lines()).toEqual(['Verbs', 'Nouns', 'Accent']);
  const model = () => buildGroupSortModel(store, { kind: 'goal', id: learn.id });
  model().setGroup('due');
  model().setSort('title');
  drawNow();
  expect(lines()).toEqual(['Today', 'Verbs', 'No date', 'Accent', 'Nouns']);
});

test('a goal shows what belongs to it, and existing items can be linked to it', () => {
  const store = makeStore({
    lists: [{ ...words, links: [] }, makeList('Films'), makeList('Board', { secluded: true })],
    goals: [learn],
    tasks: [
      makeTask('Learn ten words', { listId: words.id }),
      makeTask('Call Oma', { goalId: learn.id }),
      makeTask('Watch a film'),
      makeTask('Secret', { listId: 'l-board' }),
    ],
  });
  showInParts(main, () => renderGoalColumns(store, learn.id, undefined));
  const column = (name: string) =>
    [...document.querySelectorAll<HTMLElement>('.linked-col')].find(
      (each) => each.querySelector('h2')?.textContent === name,
    );
  expect(column('Lists')?.textContent).toContain('Words');
  expect(column('Tasks')?.textContent).toMatch(/Learn ten words.*Call Oma/);
  expect(column('Tasks')?.textContent).not.toContain('Watch a film');

  const openNew = vi.fn();
  registerOpeners({ openNew });
  press('Task', column('Tasks'));
  expect(openNew.mock.lastCall?.[1]).toMatchObject({ goalId: learn.id, board: { id: words.id } });

  press('+ Link', column('Tasks'));
  const offered = [...document.querySelectorAll('.link-option')].map((option) => option.textContent);
  expect(offered).toEqual(['Watch a film']);
  button('Watch a film').click();
  press('Close');
  expect(column('Tasks')?.textContent).toContain('Watch a film');
  expect(store.undo()).toBe('Linked');
});

test('a habit is not marked by a hand that was on its way to the one before it', async () => {
  const habits = ['Read', 'Speak'].map((label) => makeHabit(label, { goalId: learn.id }));
  const store = makeStore({ goals: [learn], habits });
  showInParts(main, () => renderGoalColumns(store, learn.id, undefined));
  // What the last test has pressed is drawn first.
  await new Promise(requestAnimationFrame);
  const { x, y } = button('Mark done: Read').getBoundingClientRect();
  const tap = () => {
    const at = { bubbles: true, cancelable: true, detail: 1, clientX: x + 5, clientY: y + 5 };
    for (const type of ['pointerdown', 'pointerup', 'click']) {
      button('Mark done: Speak').dispatchEvent(new PointerEvent(type, at));
    }
    return store.data.habitEntries.length;
  };
  store.updateHabit('hb-read', { status: 'graduated' });
  await expect.poll(() => main.textContent).not.toContain('Read');
  expect(tap()).toBe(0);
  await expect.poll(tap).toBe(1);
});

test('a goal names nothing of a secluded list that serves it, but everything on its own one', () => {
  const onList = (title: string, listId: string) => makeTask(title, { listId, goalId: learn.id });
  const store = makeStore({
    goals: [learn],
    lists: [
      makeList('Diary', { secluded: true, servesGoalId: learn.id }),
      makeList('Own', { secluded: true, goalId: learn.id, isDefault: true }),
    ],
    tasks: [onList('Confess', 'l-diary'), onList('Read', 'l-own')],
    habits: [makeHabit('Write', { listId: 'l-diary', goalId: learn.id })],
    notes: [makeNote('Fears', { notebookId: 'np', attachedToType: 'goal', attachedToId: learn.id })],
    notepads: [{ ...diary, secluded: true }],
  });
  showInParts(main, () => renderGoalColumns(store, learn.id, undefined));
  expect(main.textContent).toContain('Read');
  expect(main.textContent).toContain('Diary');
  expect(main.textContent).not.toMatch(/Confess|Write|Fears/);
});
