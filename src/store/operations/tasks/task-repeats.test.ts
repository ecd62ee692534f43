import fc from 'fast-check';
import { beforeEach, expect, test } from 'vitest';
import { addDays } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { taskReminders } from '#plan/reminders/reminded-tasks.ts';
import { anchorForPicker } from '#plan/tasks/repeat-choices.ts';
import { firstRepeatDayFrom } from '#plan/tasks/repeat-rules.ts';
import { overdueCount } from '#plan/tasks/task-queries.ts';
import { comingDays, usualDay } from '#plan/tasks/task-series.ts';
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

test('the next occurrence has a day, so it isn’t in Someday, and counts as overdue when it is missed', () => {
  const store = storeWith({ repeat: daily, scheduledFor: '2026-03-04' });
  store.updateTask('t-water', { reviewOff: true });
  store.toggleTaskDone('t-water');
  setClock('2026-03-07T10:00:00.000Z');
  expect(overdueCount(store.data)).toBe(1);
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store)).toMatchObject({ id: 't-water', reviewOff: true });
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
      store.edit(next).comments = [
        { id: 'c-1', at: new Date().toISOString(), by: { name: 'Ann' }, text: 'Use the can' },
      ];
      store.commit();
    },
  ];
  for (const use of [undefined, ...uses]) {
    const store = storeWith({ repeat: daily });
    store.toggleTaskDone('t-water');
    const next = onlyOpen(store);
    // The commit stamps the task a moment after it was made.
    store.edit(next).updatedAt = new Date(Date.parse(next.createdAt) + 40).toISOString();
    use?.(store, next);
    store.toggleTaskDone('t-water');
    expect(openTasks(store), String(use)).toHaveLength(use ? 2 : 1);
    store.toggleTaskDone('t-water');
    expect(onlyOpen(store).id).toBe(next.id);
  }
});

test.each<[string, RepeatRule, day: string, to: string, next: string]>([
  ['a daily task that was missed', daily, '2026-03-02', '2026-03-02', '2026-03-04'],
  [
    'one counted from when it is done',
    { ...daily, from: 'completed' },
    '2026-03-02',
    '2026-03-02',
    '2026-03-05',
  ],
  ['a monthly task on another date', monthly, '2026-03-04', '2026-03-06', '2026-04-06'],
  ['a weekly task on another day', weekly, '2026-03-04', '2026-03-06', '2026-03-13'],
  ['one for Fridays on a Monday', { ...weekly, days: [5] }, '2026-03-06', '2026-03-09', '2026-03-13'],
])('%s goes on from its own day, at its own time', (_, repeat, day, to, next) => {
  const store = storeWith({ scheduledFor: day, scheduledStart: '09:00' });
  store.setTaskRepeat('t-water', repeat);
  store.scheduleTask('t-water', to, '17:00');
  expect(overdueCount(store.data)).toBe(to < '2026-03-04' ? 1 : 0);
  store.toggleTaskDone('t-water');
  expect(store.data.tasks[0]).toMatchObject({ status: 'done', scheduledFor: to });
  // If only this one was moved, its hour was meant for this one, too.
  const start = repeat.days ? '09:00' : '17:00';
  expect(onlyOpen(store)).toMatchObject({ scheduledFor: next, scheduledStart: start });
});

const twoWeekly: RepeatRule = { ...weekly, n: 2 };
const onTuesdays: RepeatRule = { ...twoWeekly, days: [2] };
const onFirst: RepeatRule = { ...monthly, monthMode: 'date', fixed: true, dayOfMonth: 1 };
const moveTo = (day: string) => (store: PlanStore) => store.moveToDay(['t-water'], day);
const snoozeTo = (day: string) => (store: PlanStore) => store.snoozeReminder('t-water', `${day}T09:00`);

// Tuesdays of the series are March 3, 17 and 31.
test.each<[string, RepeatRule, day: string, now: string, next: string, ...((store: PlanStore) => void)[]]>([
  [
    'a missed one that moves to today',
    onTuesdays,
    '2026-03-03',
    '2026-03-11',
    '2026-03-17',
    moveTo('2026-03-11'),
  ],
  [
    'one that moves to a Tuesday between',
    onTuesdays,
    '2026-03-03',
    '2026-03-10',
    '2026-03-17',
    moveTo('2026-03-10'),
  ],
  [
    'one that is done the day before',
    onTuesdays,
    '2026-03-17',
    '2026-03-16',
    '2026-03-31',
    moveTo('2026-03-16'),
  ],
  [
    'one that moves past the next one',
    onTuesdays,
    '2026-03-03',
    '2026-03-04',
    '2026-03-31',
    moveTo('2026-03-18'),
  ],
  [
    'one that moves twice',
    onTuesdays,
    '2026-03-17',
    '2026-03-16',
    '2026-03-31',
    moveTo('2026-03-18'),
    moveTo('2026-03-16'),
  ],
  [
    'one that moves back',
    onTuesdays,
    '2026-03-17',
    '2026-03-17',
    '2026-03-31',
    moveTo('2026-03-16'),
    moveTo('2026-03-17'),
  ],
  [
    'a monthly one that is done before its day',
    onFirst,
    '2026-04-01',
    '2026-03-30',
    '2026-05-01',
    moveTo('2026-03-30'),
  ],
  ['one that is put off', twoWeekly, '2026-03-03', '2026-03-04', '2026-03-17', snoozeTo('2026-03-04')],
  [
    'a monthly one that is put off',
    monthly,
    '2026-03-01',
    '2026-03-02',
    '2026-04-01',
    snoozeTo('2026-03-02'),
  ],
  // Its first task is on a Tuesday, and the others are on March 4, 18 and April 1.
  ...['2026-03-09', '2026-03-11'].map(
    (day): [string, RepeatRule, string, string, string, (store: PlanStore) => void] => [
      `one for Wednesdays that was on a Tuesday, and moves to ${day},`,
      { ...twoWeekly, days: [3] },
      '2026-03-03',
      day,
      '2026-03-18',
      moveTo(day),
    ],
  ),
  [
    'one for Wednesdays that was on a Tuesday, and is done the week before,',
    { ...twoWeekly, days: [3] },
    '2026-03-10',
    '2026-03-06',
    '2026-03-11',
    moveTo('2026-03-06'),
  ],
  // Somebody who plans one ahead for another day of the rule, or has no fixed days, means the series.
  [
    'one that goes to the other week',
    onTuesdays,
    '2026-03-17',
    '2026-03-10',
    '2026-03-24',
    moveTo('2026-03-10'),
  ],
  ['one without days of its own', twoWeekly, '2026-03-03', '2026-03-04', '2026-03-18', moveTo('2026-03-04')],
  [
    'one that is put off, then moved',
    twoWeekly,
    '2026-03-03',
    '2026-03-04',
    '2026-03-19',
    snoozeTo('2026-03-04'),
    moveTo('2026-03-05'),
  ],
  [
    'one that gets a new rule after it',
    onTuesdays,
    '2026-03-03',
    '2026-03-04',
    '2026-03-18',
    moveTo('2026-03-04'),
    (store) => store.setTaskRepeat('t-water', { ...onTuesdays, days: [3] }),
  ],
  [
    'a monthly one that gets a new day after it was moved ahead',
    onFirst,
    '2026-04-01',
    '2026-03-30',
    '2026-03-31',
    moveTo('2026-03-30'),
    (store) => store.setTaskRepeat('t-water', { ...onFirst, dayOfMonth: 31 }),
  ],
  [
    'one that moves again after that',
    onTuesdays,
    '2026-03-03',
    '2026-03-04',
    '2026-03-18',
    moveTo('2026-03-04'),
    (store) => store.setTaskRepeat('t-water', { ...onTuesdays, days: [3] }),
    moveTo('2026-03-09'),
  ],
])('%s comes next on the day that its series has', (_, repeat, day, now, next, ...steps) => {
  const store = storeWith({ scheduledFor: day });
  store.setTaskRepeat('t-water', repeat);
  setClock(`${now}T10:00:00.000Z`);
  for (const step of steps) step(store);
  const moved = onlyOpen(store).scheduledFor;
  expect(store.skipTarget('t-water')).toBe(next);
  for (const _again of [1, 2]) {
    store.toggleTaskDone('t-water');
    expect(onlyOpen(store).scheduledFor).toBe(next);
    store.toggleTaskDone('t-water');
    expect(onlyOpen(store)).toMatchObject({ id: 't-water', scheduledFor: moved });
  }
});

const onWorkDays: RepeatRule = { ...weekly, days: [1, 2, 3, 4, 5] };

test('a task that is done in advance, on a day that its series has had, doesn’t come again', () => {
  const store = storeWith({ scheduledFor: today, repeat: onWorkDays });
  const doToday = () => {
    const { id } = onlyOpen(store);
    store.moveToDay([id], today);
    store.toggleTaskDone(id);
    return onlyOpen(store).scheduledFor;
  };
  expect([doToday(), doToday(), doToday()]).toEqual(['2026-03-05', '2026-03-06', '2026-03-09']);
  expect(store.mergeTwinTasks()).toBe(0);
});

test('a task that was moved on and comes back to its own day leaves out none after it', () => {
  const store = storeWith({ scheduledFor: '2026-03-03', repeat: onWorkDays });
  store.toggleTaskDone('t-water');
  const { id, scheduledFor } = onlyOpen(store);
  expect(scheduledFor).toBe(today);
  store.moveToDay([id], '2026-03-06');
  store.moveToDay([id], today);
  store.toggleTaskDone(id);
  expect(onlyOpen(store).scheduledFor).toBe('2026-03-05');
});

test('a deadline stays with the series when one task is moved, or with that task if it moves, too', () => {
  for (const deadline of ['2026-03-03', '2026-03-11']) {
    const store = storeWith({ scheduledFor: '2026-03-03', deadline: '2026-03-03', repeat: onTuesdays });
    moveTo('2026-03-11')(store);
    store.setTaskDeadline('t-water', deadline);
    store.toggleTaskDone('t-water');
    expect(onlyOpen(store)).toMatchObject({ scheduledFor: '2026-03-17', deadline: '2026-03-17' });
    expect(onlyOpen(store)).not.toHaveProperty('movedDay');
  }
});

const onMondays: RepeatRule = { ...weekly, days: [1], from: 'completed' };
test.each<[string, RepeatRule, Partial<Task>, to: string, Partial<Task>]>([
  [
    'a monthly task',
    monthly,
    { scheduledFor: '2026-04-12', deadline: '2026-04-14' },
    '2026-04-18',
    { scheduledFor: '2026-05-12', deadline: '2026-05-14' },
  ],
  [
    'a monthly task that stays before its deadline',
    monthly,
    { scheduledFor: '2026-04-12', deadline: '2026-04-14' },
    '2026-04-13',
    { scheduledFor: '2026-05-13', deadline: '2026-05-14' },
  ],
  [
    'one for Mondays that counts from when it is done',
    onMondays,
    { scheduledFor: '2026-04-13', deadline: '2026-04-14' },
    '2026-04-16',
    { scheduledFor: '2026-04-20', deadline: '2026-04-21' },
  ],
  [
    'one for any day that counts from when it is done',
    { ...weekly, from: 'completed' },
    { scheduledFor: '2026-04-13', deadline: '2026-04-14' },
    '2026-04-16',
    { scheduledFor: '2026-04-23', deadline: '2026-04-24' },
  ],
])('%s keeps its distance to the deadline when one is moved', (_, repeat, fields, to, next) => {
  const store = storeWith(fields);
  store.setTaskRepeat('t-water', repeat);
  setClock(`${to}T10:00:00.000Z`);
  moveTo(to)(store);
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store)).toMatchObject(next);
});

test('after a move past its deadline and a rule for other days, a task has its deadline as long after its day as before', () => {
  const store = storeWith({ scheduledFor: '2026-03-04', deadline: '2026-03-05', repeat: onFirst });
  moveTo('2026-03-06')(store);
  store.setTaskRepeat('t-water', daily);
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store)).toMatchObject({ scheduledFor: '2026-03-07', deadline: '2026-03-08' });
});

test('a deadline that is over before the day of its task isn’t so for the next ones', () => {
  const store = storeWith({ scheduledFor: '2026-03-04', deadline: '2026-03-05', repeat: daily });
  store.scheduleTask('t-water', null, null);
  moveTo('2026-03-06')(store);
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store)).toMatchObject({ scheduledFor: '2026-03-07', deadline: '2026-03-07' });
});

test.each<[string, RepeatRule, (store: PlanStore) => void]>([
  ['is moved', onTuesdays, moveTo('2026-03-16')],
  ['is put off', twoWeekly, snoozeTo('2026-03-18')],
])(
  'a series keeps its days and hour when one task %s, gets another hour, and its rule an end',
  (_, rule, change) => {
    const store = storeWith({ scheduledFor: '2026-03-17', scheduledStart: '09:00' });
    store.setTaskRepeat('t-water', rule);
    change(store);
    const { repeat, scheduledFor } = onlyOpen(store);
    if (rule.days) store.scheduleTask('t-water', scheduledFor, '17:00');
    store.setTaskRepeat('t-water', { ...(repeat ?? rule), count: 10 });
    store.toggleTaskDone('t-water');
    expect(onlyOpen(store)).toMatchObject({ scheduledFor: '2026-03-31', scheduledStart: '09:00' });
  },
);

test('however a task is moved or put off, it comes next on the day that its repeat editor names, before its deadline', () => {
  const rules = fc.oneof(
    fc.record({ unit: fc.constant('week'), days: fc.uniqueArray(fc.integer({ min: 0, max: 6 })) }),
    fc.record({ unit: fc.constantFrom('day', 'month', 'year') }),
    fc.record({ unit: fc.constant('month'), fixed: fc.constant(true), dayOfMonth: fc.nat(31) }),
    fc.record({ unit: fc.constant('month'), monthMode: fc.constant('weekday') }),
  ) as fc.Arbitrary<Pick<RepeatRule, 'unit'>>;
  const moves = fc.array(fc.tuple(fc.constantFrom(moveTo, snoozeTo), fc.nat(40)), { maxLength: 3 });
  fc.assert(
    fc.property(rules, fc.integer({ min: 1, max: 3 }), fc.nat(5), moves, (shape, n, ahead, steps) => {
      setClock(`${today}T10:00:00.000Z`);
      const rule: RepeatRule = { ...shape, n, from: 'scheduled' };
      const day = firstRepeatDayFrom(rule, today) ?? today;
      const store = storeWith({ scheduledFor: day, deadline: addDays(day, ahead) });
      store.setTaskRepeat('t-water', rule);
      for (const [move, days] of steps) move(addDays(today, days))(store);
      const [next] = comingDays(onlyOpen(store));
      // Whoever saves the editor without a change gets the rule as it shows it.
      const { repeat, scheduledFor: moved } = onlyOpen(store);
      store.setTaskRepeat('t-water', anchorForPicker(repeat ?? rule, usualDay(onlyOpen(store)) ?? today));
      store.toggleTaskDone('t-water');
      const { scheduledFor, deadline } = onlyOpen(store);
      expect(scheduledFor).toBe(next);
      expect([moved, scheduledFor, deadline]).toEqual([moved, scheduledFor, deadline].sort());
    }),
    { numRuns: 500 },
  );
});

test('a typed second Tuesday stays one when a task is moved, also if it was stored without its weekday', () => {
  const typed: RepeatRule = { ...monthly, monthMode: 'weekday', weekOfMonth: 2 };
  const earlier = storeWith({ scheduledFor: '2026-03-10', repeat: { ...typed, dayOfMonth: 10 } });
  const store = storeWith({ scheduledFor: '2026-03-10' });
  store.setTaskRepeat('t-water', typed);
  for (const each of [store, earlier]) {
    moveTo('2026-03-11')(each);
    each.toggleTaskDone('t-water');
    expect(onlyOpen(each).scheduledFor).toBe('2026-04-14');
  }
});

test('a task that was moved doesn’t remind on the day that it has in its series', () => {
  setClock('2026-03-16T10:00:00.000Z');
  const store = storeWith({ scheduledFor: '2026-03-17', scheduledStart: '19:30', repeat: onTuesdays });
  moveTo('2026-03-16')(store);
  const days = ['2026-03-16', '2026-03-17', '2026-03-31'];
  expect(days.map((day) => taskReminders(store.data, day).length)).toEqual([1, 0, 1]);
});

const medicine = { scheduledStart: '19:30', remindRule: { at: 'start' } } as const;
const today = '2026-03-04';

test.each<[string, Partial<Task>, start: string | null, (store: PlanStore) => void]>([
  ['is done', medicine, '09:30', (store) => store.toggleTaskDone('t-water')],
  ['without a usual one is done', {}, '09:30', (store) => store.toggleTaskDone('t-water')],
  ['is done without a time', medicine, null, (store) => store.toggleTaskDone('t-water')],
  ['is skipped', medicine, '09:30', (store) => store.skipOccurrence('t-water')],
  ['moves to the next day', medicine, null, (store) => store.moveToDay(['t-water'], '2026-03-05')],
  [
    'is done by the reminder of the next day',
    medicine,
    null,
    (store) => {
      setClock('2026-03-05T20:00:00.000Z');
      store.completeReminded('t-water');
      expect(store.data.tasks[0]).toMatchObject({ scheduledFor: '2026-03-05', scheduledStart: '19:30' });
    },
  ],
])('a start for one day is gone when its task %s', (_, fields, start, goOn) => {
  const store = storeWith({ repeat: daily, scheduledFor: today, ...fields });
  // The second change of the day doesn't take the first one for the usual start.
  store.scheduleForDay('t-water', today, null);
  store.scheduleForDay('t-water', today, start);
  expect(onlyOpen(store).scheduledStart).toBe(start);
  goOn(store);
  const next = onlyOpen(store);
  const { scheduledStart: usual = null } = fields;
  expect(next.scheduledStart).toBe(usual);
  expect(next.remindAt ?? null).toBe(usual && `${next.scheduledFor}T19:30`);
  expect(next).not.toHaveProperty('dayStart');
});

test.each<[string, (store: PlanStore) => void]>([
  ['was moved to another day without one', (store) => store.scheduleTask('t-water', '2026-03-05')],
  [
    'was in Someday',
    (store) => store.updateTask('t-water', { reviewOff: true, scheduledFor: null, scheduledStart: null }),
  ],
  [
    'had no day for a while',
    (store) => {
      store.moveToDay(['t-water'], null);
      store.moveToDay(['t-water'], today);
      expect(onlyOpen(store).scheduledStart).toBe('19:30');
    },
  ],
])('a repeating task goes on with its usual start after it %s', (_, plan) => {
  const store = storeWith({ repeat: daily, scheduledFor: today, ...medicine });
  plan(store);
  store.toggleTaskDone('t-water');
  const { scheduledFor, remindAt } = onlyOpen(store);
  expect(remindAt).toBe(`${scheduledFor}T19:30`);
});

test('a start that somebody chooses after one for a day stays for the series, also in an earlier version', () => {
  const choices: ((store: PlanStore) => void)[] = [
    (store) => store.scheduleTask('t-water', today, '20:00'),
    (store) => {
      store.edit(onlyOpen(store)).scheduledStart = '20:00';
    },
  ];
  for (const choose of choices) {
    const store = storeWith({ repeat: daily, scheduledFor: today, ...medicine });
    store.scheduleForDay('t-water', today, '09:30');
    choose(store);
    store.toggleTaskDone('t-water');
    expect(onlyOpen(store).scheduledStart).toBe('20:00');
  }
});

test('a task with a start for one day leaves one task when it is done, reopened and done again', () => {
  const store = storeWith({ repeat: daily, scheduledFor: today, ...medicine });
  store.scheduleForDay('t-water', today, '09:30');
  store.toggleTaskDone('t-water');
  const { id } = onlyOpen(store);
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store)).toMatchObject({ id: 't-water', scheduledStart: '09:30' });
  store.toggleTaskDone('t-water');
  expect(onlyOpen(store)).toMatchObject({ id, scheduledStart: '19:30' });

  // An earlier version takes the whole task over into the next one, whose next one has the usual start again.
  const dayStart = { start: '09:30', usual: '19:30' };
  Object.assign(store.edit(onlyOpen(store)), { scheduledStart: dayStart.start, dayStart });
  store.toggleTaskDone(id);
  expect(onlyOpen(store).scheduledStart).toBe('19:30');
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

test('skipping goes to the announced day, counts as an occurrence, and can be undone', () => {
  const store = storeWith({ repeat: weekly, scheduledFor: '2026-03-02', seriesDone: 4 });
  expect(store.skipTarget('t-water')).toBe('2026-03-09');
  store.skipOccurrence('t-water');
  expect(store.data.tasks[0]).toMatchObject({ status: 'released', releasedReason: 'Skipped this one' });
  expect(onlyOpen(store)).toMatchObject({ scheduledFor: '2026-03-09', seriesDone: 5 });
  expect(store.undo()).toBe('Skipped');
  expect(onlyOpen(store).id).toBe('t-water');
});

test('a skipped task that is brought back takes its place in the series again', () => {
  const store = storeWith({ repeat: { ...weekly, from: 'completed' }, scheduledFor: '2026-03-02' });
  store.skipOccurrence('t-water');
  const next = onlyOpen(store);
  store.batch('Brought back', () => store.restoreTask('t-water'));
  expect(onlyOpen(store)).toMatchObject({ id: 't-water', releasedAt: null, releasedReason: null });
  store.undo();
  expect(onlyOpen(store).id).toBe(next.id);

  // What somebody has changed since stays.
  store.updateTask(next.id, { note: 'With the new can' });
  store.restoreTask('t-water');
  expect(store.data.tasks.map(({ status }) => status)).toEqual(['open', 'open']);
});

test.each<[string, (store: PlanStore) => void]>([
  ['marked done', (store) => store.toggleTaskDone('t-water')],
  ['skipped', (store) => store.skipOccurrence('t-water')],
])(
  'when a task is no longer %s after Ctrl+Z, the next one stays if somebody else has written in it',
  async (_, end) => {
    const store = storeWith({ repeat: daily, scheduledFor: '2026-03-04' });
    end(store);
    const { id } = onlyOpen(store);
    // What the person has written there was taken back before.
    store.batch('Renamed', () => store.updateTask(id, { title: 'Flowers' }));
    store.undo();
    store.undo();
    expect(onlyOpen(store).id).toBe('t-water');

    end(store);
    await Promise.resolve();
    const guest = { uid: 'u-fin', name: 'Fin', email: 'fin@example.org' };
    store.asActor(guest, () => store.applying(() => store.updateTask(id, { note: 'The red can' })));
    store.undo();
    expect(openTasks(store)).toMatchObject([{ id: 't-water' }, { id, note: 'The red can' }]);
    end(store);
    expect(onlyOpen(store)).toMatchObject({ id, note: 'The red can' });
  },
);

test('ending a series keeps its tasks, and the done ones keep their rule', () => {
  const store = storeWith({ repeat: weekly, scheduledFor: '2026-03-02' });
  store.toggleTaskDone('t-water');
  store.endSeries('t-water');
  expect(store.data.tasks.map((task) => Boolean(task.repeat))).toEqual([true, false]);
});
