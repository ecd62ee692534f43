import { beforeEach, expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

test('a day takes tasks out of Someday, removing the day also removes start and short list, and done tasks do not move', () => {
  const day = '2026-03-09';
  const planned = { scheduledFor: '2026-03-04', scheduledStart: '09:00', shortlisted: true };
  const store = makeStore({
    tasks: [
      makeTask('Paint', { reviewOff: true }),
      makeTask('Wash', planned),
      makeTask('Old', { status: 'done' }),
    ],
  });
  const before = structuredClone(store.data.tasks);
  const task = (id: string) => recordById(store.data.tasks, id);
  store.moveToDay(['t-paint', 't-wash', 't-old', 't-gone'], day, 'Moved to Monday');
  expect(task('t-paint')).toMatchObject({ scheduledFor: day, reviewOff: false });
  expect(task('t-wash')).toMatchObject({ scheduledFor: day, scheduledStart: '09:00' });
  expect(task('t-old')?.scheduledFor).toBeNull();

  store.moveToDay(['t-wash'], null);
  expect(task('t-wash')).toMatchObject({ scheduledFor: null, scheduledStart: null, shortlisted: false });
  store.undo();
  expect(store.undo()).toBe('Moved to Monday');
  expect(store.data.tasks.map((task) => task.scheduledFor)).toEqual(before.map((task) => task.scheduledFor));
  store.moveToDay([], day);
  expect(store.canUndo).toBe(false);
});

test('moving a task to another day updates its place on the short list', () => {
  const store = makeStore({ tasks: [makeTask('Wash')] });
  const wash = () => store.data.tasks[0];
  store.toggleShortlist('t-wash');
  expect(wash()).toMatchObject({ scheduledFor: '2026-03-04', shortlisted: true });
  store.toggleShortlist('t-wash');
  expect(wash()).toMatchObject({ scheduledFor: '2026-03-04', shortlisted: false });
  store.scheduleTask('t-wash', '2026-03-05', '08:00');
  expect(wash()).toMatchObject({ scheduledFor: '2026-03-05', scheduledStart: '08:00' });
  store.dropTaskOnDay('t-wash', '2026-03-04');
  expect(wash()).toMatchObject({ scheduledStart: '08:00', shortlisted: true });
  store.dropTaskOnDay('t-wash', '2026-03-05');
  expect(wash()?.shortlisted).toBe(false);
});
