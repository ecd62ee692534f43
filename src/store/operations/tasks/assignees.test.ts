import { expect, test } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('the name of an assignee is unique, and tasks of a deleted assignee are assigned to nobody', () => {
  const store = makeStore();
  const id = store.addAssignee('  Aunt   May ', { description: ' Baker ' });
  expect(store.data.settings.assignees).toEqual([{ id, name: 'Aunt May', description: 'Baker' }]);
  expect(store.addAssignee('AUNT MAY')).toBe(id);
  store.updateAssignee(id, { name: ' ', description: '', image: { url: 'https://example.org/may.png' } });
  expect(store.data.settings.assignees).toEqual([
    { id, name: 'Aunt May', image: { url: 'https://example.org/may.png' } },
  ]);

  store.data.tasks = ['Bake', 'Sell'].map((title) => makeTask(title, { assignee: `ca:${id}` }));
  store.commit();
  expect(store.deleteAssignee(id)).toBe(2);
  expect(store.data.tasks.map((task) => task.assignee)).toEqual([null, null]);
  expect(store.data.tombs).toHaveProperty(id);
  store.undo();
  expect(store.data.settings.assignees).toHaveLength(1);
  expect(store.data.tasks[0]?.assignee).toBe(`ca:${id}`);
});
