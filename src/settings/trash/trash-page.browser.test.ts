import { expect, onTestFinished, test, vi } from 'vitest';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { drag } from '#kit/drag.ts';
import { makeHabit, makeList, makeNote, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { type PageContext, registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { attachTrashDrop } from './trash-drop.ts';
import { renderTrashPage } from './trash-page.ts';

registerPages({ trash: renderTrashPage });

const rows = () => [...document.querySelectorAll('.trash-words')].map(({ textContent }) => textContent);

test('an item that was dropped on the trash can be restored from its page, or deleted for good', async () => {
  const series = { repeat: { unit: 'day', n: 1, from: 'scheduled' } as const, seriesId: 's' };
  const store = makeStore({
    tasks: [makeTask('Water'), makeTask('Stretch', series), makeTask('Stretch', { ...series, id: 't-next' })],
  });
  const [water, stretch] = store.data.tasks;
  const titles = () => store.data.tasks.map(({ title }) => title);
  const said: string[] = [];
  const bin = makeDiv('bin');
  attachTrashDrop(bin, store, (message) => said.push(message));
  const dragged = [
    makeDraggable(makeDiv('row'), water?.id ?? '', 'task'),
    makeDraggable(makeDiv('row'), 'l-home', 'list'),
    makeDraggable(makeDiv('row'), stretch?.id ?? '', 'task'),
  ];
  document.body.append(bin, ...dragged);
  for (const row of dragged) {
    drag(row, bin);
    await Promise.resolve();
  }
  expect([said, titles()]).toEqual([['Moved to Trash', 'Moved to Trash'], []]);

  openRoomPage(store, 'trash');
  expect(rows()).toEqual(['2 tasksStretch and 1 moretoday', 'TaskWatertoday']);
  press('Restore');
  expect([rows(), titles()]).toEqual([['2 tasksStretch and 1 moretoday'], ['Water']]);
  press('Delete forever');
  press('Delete for good');
  expect([document.body.textContent, buttonsNamed('Empty trash')]).toEqual(['TrashTrash is empty.', []]);
});

test.each<[string, (store: PlanStore) => void]>([
  ['List', (store) => store.deleteList('l-invoices')],
  ['Habit', (store) => store.deleteHabit('hb-tidy-up')],
  ['Note', (store) => store.deleteNote('n-rates')],
])('restoring something of another space says that it is there: %s', async (kind, remove) => {
  const spaces = ['Choir', 'Work'].map((name, order) => ({ id: name, name, hue: 0, order, createdAt: '' }));
  const store = makeStore({
    spaces,
    lists: [makeList('Invoices', { spaceId: 'Work' })],
    habits: [makeHabit('Tidy up', { spaceId: 'Work' })],
    notes: [makeNote('Rates', { attachedToType: 'list', attachedToId: 'l-invoices' })],
  });
  remove(store);
  await Promise.resolve();
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  setCurrentSpace(store.data, 'Choir');
  const toast = vi.fn();
  document.body.replaceChildren(renderTrashPage({ store, toast } as Partial<PageContext> as PageContext));
  press('Restore');
  expect(toast).toHaveBeenCalledWith(`${kind} restored, outside this space`);
});

test('a list whose name was taken in the meantime gets a free one when it is restored, and the page says so', async () => {
  const store = makeStore({ lists: [makeList('Inbox', { isInbox: true }), makeList('Rest')] });
  store.onNameClash = (message) => showLightToast(message);
  store.deleteList('l-rest');
  await Promise.resolve();
  store.addList('Rest');
  openRoomPage(store, 'trash');
  press('Restore');
  expect(store.data.lists.map(({ name }) => name)).toEqual(['Inbox', 'Rest 2', 'Rest']);
  await expect.poll(toastText).toContain('so this one is “Rest 2”');
});

test('an entry that has left the trash in the meantime disappears from the page after a press', async () => {
  const store = makeStore({ tasks: [makeTask('Water')] });
  store.deleteTask(store.data.tasks[0]?.id ?? '');
  await Promise.resolve();
  openRoomPage(store, 'trash');
  const restore = button('Restore');
  store.emptyTrash();
  restore.click();
  expect([rows(), store.data.tasks]).toEqual([[], []]);
});

test('deleting an item for good also deletes its pictures, unless something else shows them', async () => {
  const picture = (id: string) => [
    { id: `at-${id}`, imageId: id, name: '', type: 'image/png', size: 1, addedAt: '' },
  ];
  const store = makeStore({
    tasks: [
      makeTask('Roof', { attachments: [...picture('im-tiles'), ...picture('im-house')] }),
      makeTask('Paint', { attachments: picture('im-house') }),
    ],
  });
  store.deleteTask('t-roof');
  await Promise.resolve();
  openRoomPage(store, 'trash');
  press('Empty trash');
  press('Delete all for good');
  const released = JSON.parse(localStorage.getItem('orvane.photos.released.v1') ?? '{}');
  expect(Object.keys(released)).toEqual(['im-tiles']);
  localStorage.clear();
});
