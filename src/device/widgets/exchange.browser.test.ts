import { beforeEach, expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { openOnPhone } from '#kit/phone-bridge.ts';
import { makeList, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { defaultWidgetConfig, widgetKinds } from '#plan/widgets/widget-config.ts';
import { goHome, listWidgets, saveWidgetConfig, startWidgetSync, syncWidgets } from './exchange.ts';

const now = Date.parse('2026-03-10T12:00:00Z');

beforeEach(() => setClock(new Date(now).toISOString()));

const edit = (body: string, fields = {}) => ({
  id: 'n-shop',
  title: 'Shop',
  body,
  base: 'Milk',
  at: now,
  ...fields,
});

test('every widget gets its content according to its settings, from all spaces', async () => {
  const phone = openOnPhone({
    widgets: [
      { id: 4, kind: 'tasks', config: '{"source":"all","header":false}', w: 300, h: 200 },
      { id: 5, kind: 'note', config: '{unreadable' },
    ],
  });
  const work = { id: 'sp-work', name: 'Work', hue: 0, order: 0, createdAt: '2026-01-01' };
  const store = makeStore({
    spaces: [work],
    lists: [makeList('Job', { spaceId: 'sp-work' }), makeList('House')],
    tasks: [makeTask('Report', { listId: 'l-job' }), makeTask('Sweep', { listId: 'l-house' })],
  });
  setCurrentSpace(store.data, 'sp-work');
  await syncWidgets(store);
  setCurrentSpace(store.data, 'all');

  const [tasks, note] = phone.widgetContent?.items ?? [];
  expect([tasks?.id, note?.id]).toEqual([4, 5]);
  expect(tasks?.content).toContain('"title":"Report"');
  expect(tasks?.content).toContain('"title":"Sweep"');
  expect(Object.keys(phone.widgetContent?.defaults ?? {})).toEqual([...widgetKinds]);
  expect(await listWidgets()).toEqual([
    {
      id: 4,
      kind: 'tasks',
      config: { ...defaultWidgetConfig('tasks'), source: 'all', header: false },
      w: 300,
      h: 200,
    },
    { id: 5, kind: 'note', config: defaultWidgetConfig('note'), w: 0, h: 0 },
  ]);

  await saveWidgetConfig(store, 5, { ...defaultWidgetConfig('note'), opacity: 50 });
  await goHome();
  expect(phone.widgetContent?.items[1]?.content).toContain('"opacity":50');
  expect(phone.wentHome).toBe(1);
});

test('text that was written on a widget is added to the plan once, and not while the page is hidden', async () => {
  const phone = openOnPhone({ noteEdits: [edit('Milk\nEggs')] });
  const store = makeStore({ notes: [makeNote('Shop', { body: 'Milk' })] });
  const body = () => store.data.notes[0]?.body;
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  await syncWidgets(store);
  expect([body(), phone.noteEdits.length]).toEqual(['Milk', 1]);
  hidden.mockRestore();
  await syncWidgets(store);
  expect([body(), phone.noteEdits.length]).toEqual(['Milk\nEggs', 0]);

  // The phone fails before it knows that the next edit was merged, and the person continues in the application.
  phone.noteEdits = [edit('Bread', { at: now + 1 })];
  const stopFailing = store.subscribe(() => {
    phone.failing = ['Widgets'];
  });
  await syncWidgets(store);
  stopFailing();
  phone.failing = [];
  expect([body(), phone.noteEdits.length]).toEqual(['Bread', 1]);
  store.updateNote('n-shop', { body: 'Butter' });
  await syncWidgets(store);
  expect([body(), phone.noteEdits.length]).toEqual(['Butter', 0]);
});

test('an edit that was sent to the account is kept until it has arrived in the plan, or for ten minutes', async () => {
  const sent = (id: string, fields = {}) => edit('Milk\nEggs', { id, sent: true, ...fields });
  const phone = openOnPhone({
    noteEdits: [
      sent('n-shop'),
      sent('n-old', { at: now - 601_000 }),
      sent('n-gone'),
      sent('n-same', { title: 'Same' }),
    ],
  });
  const store = makeStore({
    notes: [makeNote('Shop', { body: 'Milk' }), makeNote('Old'), makeNote('Same', { body: 'Milk\nEggs' })],
  });
  await syncWidgets(store);
  expect(phone.noteEdits.map(({ id }) => id)).toEqual(['n-shop']);
  expect(store.data.notes[0]?.body).toBe('Milk');
});

const exchanges = (calls: readonly string[]) => calls.filter((call) => call === 'Widgets.setContent').length;

test('if an exchange is requested while one is running, only one more follows', async () => {
  const phone = openOnPhone();
  const store = makeStore({});
  const first = syncWidgets(store);
  expect([syncWidgets(store), syncWidgets(store)]).toEqual([first, first]);
  await first;
  await expect.poll(() => exchanges(phone.calls)).toBe(2);
  await syncWidgets(store);
  expect(exchanges(phone.calls)).toBe(3);
});

test('widgets follow the plan, and the plan follows what is written on them', async () => {
  const store = makeStore({ notes: [makeNote('Shop', { body: 'Milk' })] });
  startWidgetSync(store);
  expect(await listWidgets()).toEqual([]);

  const phone = openOnPhone();
  vi.useFakeTimers({ now, toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  startWidgetSync(store);
  startWidgetSync(store);
  await vi.advanceTimersByTimeAsync(0);
  expect(exchanges(phone.calls)).toBe(1);

  for (const title of 'abcdefghij') {
    store.addTask(title);
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(1_000);
  expect(exchanges(phone.calls)).toBe(1);
  await vi.advanceTimersByTimeAsync(100);
  expect(exchanges(phone.calls)).toBe(2);

  phone.noteEdits = [edit('Milk\nEggs')];
  phone.refreshWidgets();
  const written = () => store.data.notes[0]?.body;
  expect(written()).toBe('Milk');
  await vi.advanceTimersByTimeAsync(1_200);
  expect(written()).toBe('Milk\nEggs');

  const before = exchanges(phone.calls);
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.advanceTimersByTimeAsync(0);
  expect(exchanges(phone.calls)).toBe(before + 1);
  vi.restoreAllMocks();
});
