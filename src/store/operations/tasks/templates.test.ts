import { expect, test } from 'vitest';
import { makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('running a template makes its tasks again, starting from another day, in one step', () => {
  const steps = [{ id: 'st-1', text: 'Socks', done: true, order: 0 }];
  const tasks = [
    makeTask('Pack', { scheduledFor: '2026-03-02', steps, tags: ['trip'] }),
    makeTask('Leave', { scheduledFor: '2026-03-04' }),
    makeTask('Rest'),
  ];
  const store = makeStore({ tasks, lists: [makeList('Inbox', { isInbox: true }), makeList('Trips')] });
  const template = store.saveTemplate(' ', tasks);
  expect(template.name).toBe('Template');
  store.renameTemplate(template.id, ' Trip ');
  store.renameTemplate(template.id, ' ');

  const made = store.runTemplate(template.id, '2026-03-06', 'l-trips');
  expect(made.map(({ title, scheduledFor }) => [title, scheduledFor])).toEqual([
    ['Pack', '2026-03-06'],
    ['Leave', '2026-03-08'],
    ['Rest', null],
  ]);
  expect(made.every(({ listId }) => listId === 'l-trips')).toBe(true);
  expect(made[0]).toMatchObject({ tags: ['trip'], steps: [{ text: 'Socks', done: false }] });
  expect(made[0]?.steps?.[0]?.id).not.toBe('st-1');
  expect(store.undo()).toBe('Ran the template “Trip”');
  expect(store.data.tasks).toHaveLength(3);

  expect(store.runTemplate('no template', '2026-03-06')).toEqual([]);
  store.deleteTemplate(template.id);
  expect([store.templates, store.canUndo]).toEqual([[], false]);
});
