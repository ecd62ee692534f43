import { beforeEach, expect, test } from 'vitest';
import { addDays } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { goalOpenTasks } from '#plan/goals/goal-queries.ts';
import { collectLinkedItems } from '#plan/links/linked-items.ts';
import { beltTasks, tasksWithDeadline } from '#plan/planning/belt/belt-tasks.ts';
import { overdueCount, tasksByDeadline, tasksOfDay } from '#plan/tasks/task-queries.ts';
import { taskAsOf } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const daily: RepeatRule = { unit: 'day', n: 1, from: 'scheduled' };
const weekly: RepeatRule = { unit: 'week', n: 1, from: 'scheduled' };
const monthly: RepeatRule = { unit: 'month', n: 1, from: 'scheduled' };

const storeWith = (fields: Partial<Task>, events = [makeEvent('Class', '2026-03-02')]) =>
  makeStore({ tasks: [makeTask('Water', fields)], events });
const openTasks = (store: PlanStore) => store.data.tasks.filter((task) => task.status === 'open');
const onlyOpen = (store: PlanStore): Task => {
  const [task, ...others] = openTasks(store);
  expect(others).toEqual([]);
  return task as Task;
};

test('the next occurrence is the same task on its next day, with nothing done yet', () => {
  const store = storeWith({
    repeat: weekly,
    scheduledFor: '2026-03-02',
    scheduledStart: '09:00',
    deadline: '2026-03-05',
    shortlisted: true,
    steps: [{ id: 'st-1', text: 'Roses', done: true, order: 0 }],
    remindRule: { at: 'start', minutesBefore: 15 },
    gtaskId: 'google',
    eventId: 'ev-class',
  });
  store.toggleTaskDone('t-water');
  const next = onlyOpen(store);
  expect(next).toMatchObject({
    title: 'Water',
    scheduledFor: '2026-03-09',
    scheduledStart: '09:00',
    deadline: '2026-03-12',
    shortlisted: false,
    steps: [{ id: 'st-1', text: 'Roses', done: false, order: 0 }],
    remindAt: '2026-03-09T08:45',
    seriesId: 't-water',
    seriesDone: 1,
    spawnedFrom: 't-water',
  });
  expect(next).not.toHaveProperty('gtaskId');
  store.followLinkedEvents();
  expect(next.scheduledFor).toBe('2026-03-09');

  const twin = storeWith({ repeat: weekly, scheduledFor: '2026-03-02' });
  twin.toggleTaskDone('t-water');
  expect(onlyOpen(twin).id).toBe(next.id);
});

test('the next occurrence leaves the done column for the one its task came from', () => {
  const lanes = [
    { id: 'now', name: 'Now', order: 0 },
    { id: 'done', name: 'Done', order: 1, done: true as const },
  ];
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true, lanes })],
    tasks: [makeTask('Water', { repeat: daily, laneId: 'now' })],
  });
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store)).toMatchObject({ laneId: 'now', doneFromLaneId: null });
});

test('a series of three has three occurrences, even when one was reopened and done again', () => {
  const store = storeWith({ repeat: { ...daily, count: 3 }, scheduledFor: '2026-03-04' });
  store.toggleTaskDone('t-water');
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store)).toMatchObject({ id: 't-water' });
  for (let done = 0; openTasks(store).length; done++) {
    expect(done).toBeLessThan(4);
    store.toggleTaskDone(onlyOpen(store).id);
  }
  expect(store.data.tasks).toHaveLength(3);
});

test.each([
  ['2026-03-04', '2026-03-04T10:00:00.000Z'],
  ['2026-12-01', '2026-12-01T10:00:00.000Z'],
])('reopening on %s drops the next occurrence only while nobody used it', (_day, moment) => {
  setClock(moment);
  const uses: ((store: PlanStore, next: Task) => void)[] = [
    (store, next) => store.updateTask(next.id, { title: 'Water the roses' }),
    (store, next) => store.toggleShortlist(next.id),
    (store, next) => {
      setClock(moment.replace(':00.000', ':30.000'));
      next.comments = [{ id: 'c-1', at: new Date().toISOString(), by: { name: 'Ann' }, text: 'Use the can' }];
      store.commitAll();
    },
  ];
  for (const use of [undefined, ...uses]) {
    const store = storeWith({ repeat: daily });
    store.toggleTaskDone('t-water');
    const next = onlyOpen(store);
    // The commit stamps the task a moment after it was made.
    next.updatedAt = new Date(Date.parse(next.createdAt) + 40).toISOString();
    use?.(store, next);
    store.toggleTaskDone('t-water');
    expect(openTasks(store), String(use)).toHaveLength(use ? 2 : 1);
    store.toggleTaskDone('t-water');
    expect(onlyOpen(store).id).toBe(next.id);
  }
});

test.each<[string, Partial<RepeatRule>, day: string, to: string, next: string]>([
  ['put off by a day', { ...monthly, fixed: true, dayOfMonth: 4 }, '2026-03-04', '2026-03-05', '2026-04-04'],
  [
    'put off into the next month',
    { ...monthly, n: 3, fixed: true, dayOfMonth: 31 },
    '2026-03-31',
    '2026-04-01',
    '2026-06-30',
  ],
  ['put off over a weekend', { ...weekly, n: 2, days: [5] }, '2026-03-06', '2026-03-09', '2026-03-20'],
  ['put off to its next day', { ...weekly, days: [5] }, '2026-03-06', '2026-03-13', '2026-03-20'],
  ['done a day early', { ...monthly, fixed: true, dayOfMonth: 5 }, '2026-03-05', '2026-03-04', '2026-04-05'],
  [
    'put off when it was due, though it names no day',
    { unit: 'year' },
    '2026-03-04',
    '2026-03-06',
    '2027-03-04',
  ],
  ['the same', monthly, '2026-03-04', '2026-03-05', '2026-04-04'],
  ['given another day before it was due', monthly, '2026-03-20', '2026-03-25', '2026-04-25'],
  ['every second day, put off', { ...daily, n: 2 }, '2026-03-04', '2026-03-05', '2026-03-07'],
])('%s, it comes back on the day of its series', (_, rule, day, to, next) => {
  const repeat = { ...weekly, ...rule };
  const store = storeWith({ repeat, scheduledFor: day, createdAt: '2026-01-01' });
  store.scheduleTask('t-water', to);
  if (to > '2026-03-04') setClock(`${to}T10:00:00.000Z`);
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store).scheduledFor).toBe(next);
});

test.each<[string, Partial<RepeatRule>, day: string, to: string, next: string]>([
  ['another time', { days: [3] }, '2026-03-04', '2026-03-04', '2026-03-11'],
  ['a later day', { days: [3] }, '2026-03-04', '2026-03-05', '2026-03-11'],
  ['a later day, though its rule names none', { unit: 'month' }, '2026-03-20', '2026-03-25', '2026-04-20'],
  ['an earlier day', { unit: 'day', n: 2 }, '2026-03-05', '2026-03-04', '2026-03-07'],
  ['another time, when the last one was missed', { days: [3] }, '2026-02-25', '2026-03-04', '2026-03-11'],
  [
    'another day, counted from when it is done',
    { from: 'completed' },
    '2026-03-04',
    '2026-03-05',
    '2026-03-12',
  ],
])('a single task that gets %s leaves the later ones as they are', (_, rule, day, to, next) => {
  const store = storeWith({ repeat: { ...weekly, ...rule }, scheduledFor: day, scheduledStart: '19:30' });
  store.timeTaskOnDay('t-water', to, '17:00');
  expect(onlyOpen(store)).toMatchObject({ scheduledFor: to, scheduledStart: '17:00' });
  setClock(`${to}T18:00:00.000Z`);
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store)).toMatchObject({ scheduledFor: next, scheduledStart: '19:30' });
});

test('a time chosen for a repeating task is for all later ones, unless this one was put off', () => {
  const nextStart = (to: string, day = '2026-03-04') => {
    const store = storeWith({ repeat: { ...weekly, days: [3] }, scheduledFor: day, scheduledStart: '19:30' });
    store.scheduleTask('t-water', to, '19:30');
    store.scheduleTask('t-water', to, '17:00');
    store.toggleTaskDone('t-water');
    return onlyOpen(store).scheduledStart;
  };
  expect(nextStart('2026-03-04')).toBe('17:00');
  expect(nextStart('2026-03-04', '2026-02-25')).toBe('17:00');
  expect(nextStart('2026-03-05')).toBe('19:30');
});

test('however often a task is put off, the next one has its own deadline and can be put off again', () => {
  const repeat: RepeatRule = { ...monthly, fixed: true, dayOfMonth: 4 };
  const store = storeWith({ repeat, scheduledFor: '2026-03-04', deadline: '2026-03-10' });
  for (const next of ['04', '05', '06']) {
    const { id, scheduledFor } = onlyOpen(store);
    for (const days of [1, 2]) store.scheduleTask(id, addDays(scheduledFor ?? '', days));
    store.toggleTaskDone(id);
    expect(onlyOpen(store)).toMatchObject({ scheduledFor: `2026-${next}-04`, deadline: `2026-${next}-10` });
  }
});

test('a monthly task stays on its day of the month', () => {
  const nextDay = (fields: Partial<Task>) => {
    const store = storeWith(fields);
    store.toggleTaskDone('t-water');
    return onlyOpen(store).scheduledFor;
  };
  expect(nextDay({ repeat: { ...monthly, dayOfMonth: 31 }, scheduledFor: '2026-04-30' })).toBe('2026-05-31');
  expect(nextDay({ repeat: { ...monthly, dayOfMonth: 10 }, scheduledFor: '2026-04-12' })).toBe('2026-05-12');

  const store = storeWith({ scheduledFor: '2026-03-15' });
  store.setTaskRepeat('t-water', monthly);
  expect(store.data.tasks[0]).toMatchObject({
    repeat: { dayOfMonth: 15, weekOfMonth: 3 },
    seriesId: 't-water',
  });
});

test.each<[rule: Partial<RepeatRule>, day: string, isOnToday: boolean, next: string | undefined]>([
  [{ unit: 'day' }, '2026-03-02', true, '2026-03-05'],
  [{ unit: 'week' }, '2026-02-18', true, '2026-03-11'],
  [{ unit: 'week', days: [1, 3] }, '2026-03-02', true, '2026-03-09'],
  [{ unit: 'week' }, '2026-03-02', false, '2026-03-09'],
  [{ unit: 'day', n: 2 }, '2026-03-01', false, '2026-03-05'],
  [{ unit: 'day', from: 'completed' }, '2026-03-02', false, '2026-03-05'],
  [{ unit: 'day', until: '2026-03-03' }, '2026-03-02', false, undefined],
  [{ unit: 'day', count: 1 }, '2026-03-02', true, undefined],
])('a task with the rule %j, not done since %s, is on today: %s', (rule, day, isOnToday, next) => {
  const repeat: RepeatRule = { ...daily, ...rule };
  const deadline = addDays(day, 1);
  const store = storeWith({ repeat, scheduledFor: day, scheduledStart: '08:00', deadline });
  const onToday = () => tasksOfDay(store.data, '2026-03-04').map(({ status }) => status);
  expect([onToday(), overdueCount(store.data)]).toEqual(isOnToday ? [['open'], 0] : [[], 1]);

  store.toggleTaskDone('t-water');
  expect(onToday()).toEqual(isOnToday ? ['done'] : []);
  const after = openTasks(store).map((task) => [task.scheduledFor, task.deadline]);
  expect(after).toEqual(next ? [[next, addDays(next, 1)]] : []);

  store.toggleTaskDone('t-water');
  expect([onToday(), openTasks(store).length]).toEqual([isOnToday ? ['open'] : [], 1]);
  expect(store.skipTarget('t-water')).toBe(next ?? null);
  store.skipOccurrence('t-water');
  expect(openTasks(store).map((task) => task.scheduledFor)).toEqual(next ? [next] : []);
});

test('a repeating task that nobody has ticked off has the same day and deadline everywhere', () => {
  const days = { scheduledFor: '2026-03-02', deadline: '2026-03-03' };
  const store = makeStore({
    lists: [makeList('Garden', { gtaskListId: 'google' })],
    tasks: [makeTask('Water', { ...days, repeat: daily, listId: 'l-garden', goalId: 'g-garden' })],
  });
  const { data } = store;
  const none = () => false;
  const belongs = { tasks: () => true, lists: none, habits: none, notes: none, events: none, goals: none };
  const places = {
    belt: beltTasks(data),
    'deadlines beside the belt': tasksWithDeadline(data),
    goal: goalOpenTasks(data, { id: 'g-garden' }),
    links: collectLinkedItems(data, belongs).tasks,
    'Google Tasks': store.tasksForGoogle('list', 'l-garden'),
  };
  for (const [place, tasks] of Object.entries(places)) {
    expect(tasks, place).toMatchObject([{ scheduledFor: '2026-03-04', deadline: '2026-03-05' }]);
  }
  expect(tasksByDeadline(data).get('2026-03-05')).toHaveLength(1);
});

test.each([weekly, null])(
  'a task that nobody has ticked off stays on today when its rule becomes %j',
  (rule) => {
    const store = storeWith({ repeat: daily, scheduledFor: '2026-03-02' });
    store.setTaskRepeat('t-water', rule);
    expect(tasksOfDay(store.data, '2026-03-04')).toHaveLength(1);
  },
);

test('the deadline and reminder of a repeating task that nobody has ticked off are those that were chosen', () => {
  const store = storeWith({ repeat: daily, scheduledFor: '2026-03-02', scheduledStart: '18:00' });
  const seen = () => taskAsOf(store.data, onlyOpen(store));
  store.updateTask('t-water', { remindAt: '2026-03-04T17:00' });
  expect(seen()).toMatchObject({ scheduledFor: '2026-03-04', remindAt: '2026-03-04T17:00' });
  store.setTaskDeadline('t-water', '2026-03-06');
  expect(seen()).toMatchObject({ deadline: '2026-03-06', remindAt: '2026-03-04T17:00' });
});

test('a task that was reopened after the next one was used stays on its day', () => {
  setClock('2026-03-03T10:00:00.000Z');
  const store = storeWith({ repeat: daily, scheduledFor: '2026-03-03' });
  store.toggleTaskDone('t-water');
  store.updateTask(onlyOpen(store).id, { title: 'Water the ferns' });
  setClock('2026-03-04T10:00:00.000Z');
  store.toggleTaskDone('t-water');
  expect(tasksOfDay(store.data, '2026-03-04').map(({ title }) => title)).toEqual(['Water the ferns']);
});

test('skipping goes to the announced day, counts as an occurrence, and can be undone', () => {
  const store = storeWith({ repeat: weekly, scheduledFor: '2026-03-02', seriesDone: 4 });
  expect(store.skipTarget('t-water')).toBe('2026-03-09');
  store.skipOccurrence('t-water');
  expect(store.data.tasks[0]).toMatchObject({ status: 'released', releasedReason: 'Skipped this one' });
  expect(onlyOpen(store)).toMatchObject({ scheduledFor: '2026-03-09', seriesDone: 5 });
  expect(store.undo()).toBe('Skipped');
  expect(onlyOpen(store).id).toBe('t-water');
});

test('ending a series keeps its tasks, and the done ones keep their rule', () => {
  const store = storeWith({ repeat: weekly, scheduledFor: '2026-03-02' });
  store.toggleTaskDone('t-water');
  store.endSeries('t-water');
  expect(store.data.tasks.map((task) => Boolean(task.repeat))).toEqual([true, false]);
});
