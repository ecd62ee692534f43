import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('logged time is changed, removed with a tomb and brought back', () => {
  const store = makeStore();
  const id = store.logTime({ title: ' ', day: '2026-03-04', minutes: 0.4 });
  store.updateLogged(id, { minutes: 20 });
  expect(store.data.activity).toMatchObject([{ title: 'Logged time', minutes: 20 }]);
  store.removeActivity(id);
  expect(store.data.tombs).toHaveProperty(id);
  expect(store.undo()).toBe('Removed');
  expect(store.data.activity).toMatchObject([{ id, minutes: 20 }]);
});

test('a task whose day passed without it being done is noted once, without redrawing anything', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const store = makeStore({ tasks: [makeTask('Call', { scheduledFor: '2026-03-02' })] });
  store.sweepActivity();
  store.sweepActivity();
  expect(store.data.activity).toMatchObject([{ kind: 'missed', day: '2026-03-02' }]);
  expect(store.revision).toBe(0);
});
