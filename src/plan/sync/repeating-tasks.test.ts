import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { todayKey } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { lastDoneIn, openIn } from '#kit/series-of-tasks.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';
import { mergeFromBase } from './merge-from-base.ts';

// Two devices go on with one repeating task, each without the other, and sync now and then.

const numRuns = Number(process.env.ORVANE_RUNS) || 40;
const minute = 60_000;
const water = makeTask('Water', {
  ...{ scheduledFor: '2027-08-02', scheduledStart: '08:00', deadline: '2027-08-02' },
  repeat: { unit: 'day', n: 1, from: 'scheduled' },
});

/** What can be done on a device; each gets a word that was never used before. */
const deeds = {
  tick: (store: PlanStore, { id }: Task) => store.toggleTaskDone(id),
  untick: (store: PlanStore) => {
    const done = lastDoneIn(store.data);
    if (done) store.toggleTaskDone(done.id);
  },
  skip: (store: PlanStore, { id }: Task) => store.skipOccurrence(id),
  'move to the 9th': (store: PlanStore, { id }: Task) => store.moveToDay([id], '2027-08-09'),
  'add a step': (store: PlanStore, { id }: Task, word: string) => store.addStep(id, word),
  'write a note': (store: PlanStore, { id, note }: Task, word: string) =>
    store.updateTask(id, { note: [...(note ? [note] : []), word].join('\n') }),
} as const;

const allDeeds = {
  ...deeds,
  'put off to today': (store: PlanStore, { id }: Task) => store.pushTaskWith(id, todayKey(), '12:00'),
  'delete the series': (store: PlanStore, { id }: Task) => store.deleteTask(id),
  'answer its last reminder': (store: PlanStore, { id }: Task) =>
    store.toggleTaskDone(id, { upTo: todayKey() }),
  'set it aside': (store: PlanStore, { id }: Task) => store.releaseTask(id, 'Not now'),
  'delete the last done one': (store: PlanStore) => store.deleteTask(lastDoneIn(store.data)?.id ?? ''),
} as const;

type Deed = keyof typeof allDeeds | 'sync';
type Step = readonly [device: 'desk' | 'phone', deed: Deed, daysLater?: number];
type Merge = (base: PlanDocument, mine: PlanDocument, theirs: PlanDocument) => PlanDocument;

/** The plan that both devices have in the end, after they have done all steps and synced. */
function planAfter(steps: readonly Step[], merge: Merge): PlanDocument {
  vi.setSystemTime('2027-08-02T10:00:00.000Z');
  let account = upgradePlan(makePlan({ tasks: [structuredClone(water)] }));
  const open = () => new PlanStore(structuredClone(account), { save: async () => {} });
  const inStep = () => ({ base: account, store: open(), isAhead: false });
  const devices = { desk: inStep(), phone: inStep() };
  const sync = (device: 'desk' | 'phone') => {
    const { base, store, isAhead } = devices[device];
    if (isAhead) account = upgradePlan(merge(base, structuredClone(store.data), account));
    devices[device] = inStep();
  };
  for (const [index, [device, deed, daysLater = 0]] of steps.entries()) {
    vi.setSystemTime(Date.now() + minute + daysLater * 24 * 60 * minute);
    const { store } = devices[device];
    const task = openIn(store.data);
    if (deed === 'sync') sync(device);
    else if (task) {
      allDeeds[deed](store, task, `word${index}`);
      devices[device].isAhead = true;
    }
  }
  for (const device of ['desk', 'phone', 'desk'] as const) sync(device);
  expect(devices.desk.store.data.tasks).toEqual(devices.phone.store.data.tasks);
  return account;
}

test.each<[string, Step[], string[]]>([
  [
    'was ticked by mistake on one device, and rightly on the other',
    [
      ['desk', 'tick'],
      ['phone', 'tick'],
      ['desk', 'untick'],
    ],
    ['done 2027-08-02', 'open 2027-08-03'],
  ],
  [
    'was ticked days later where the ticks of the other device were not known',
    [
      ['desk', 'tick'],
      ['desk', 'sync'],
      ['desk', 'tick'],
      ['phone', 'tick', 3],
      ['phone', 'sync'],
    ],
    ['done 2027-08-02', 'done 2027-08-03', 'open 2027-08-05'],
  ],
  [
    'was moved after the other device had made its next occurrence',
    [
      ['desk', 'tick'],
      ['desk', 'sync'],
      ['desk', 'move to the 9th'],
    ],
    ['done 2027-08-02', 'open 2027-08-09 due 2027-08-03'],
  ],
  [
    'was moved where it was not known that the other device had ticked it late',
    [
      ['desk', 'tick'],
      ['desk', 'sync'],
      ['phone', 'tick', 3],
      ['phone', 'sync'],
      ['desk', 'move to the 9th'],
    ],
    ['done 2027-08-02', 'open 2027-08-09 due 2027-08-03'],
  ],
  [
    'was ticked on one device after the other had moved it',
    [
      ['phone', 'move to the 9th'],
      ['desk', 'tick'],
    ],
    ['done 2027-08-02', 'open 2027-08-03'],
  ],
  [
    'was moved on one device after the other had ticked it',
    [
      ['desk', 'tick'],
      ['phone', 'move to the 9th'],
    ],
    ['done 2027-08-02', 'open 2027-08-03'],
  ],
  [
    'was ticked for a later day where it was not known that this one was done, too',
    [
      ['desk', 'tick'],
      ['desk', 'tick', 1],
      ['phone', 'answer its last reminder'],
    ],
    ['done 2027-08-02', 'done 2027-08-03', 'open 2027-08-04'],
  ],
  [
    'was put off on one device, and ticked there, too, before it knew that the other had done it',
    [
      ['phone', 'tick'],
      ['desk', 'put off to today', 1],
      ['desk', 'sync'],
      ['phone', 'sync'],
      ['desk', 'tick'],
    ],
    ['done 2027-08-02', 'open 2027-08-04'],
  ],
  [
    'was ticked on both devices, and then unticked on one',
    [
      ['desk', 'tick'],
      ['phone', 'tick'],
      ['phone', 'sync'],
      ['desk', 'sync'],
      ['phone', 'untick'],
    ],
    ['open 2027-08-02'],
  ],
  [
    'was unticked on both devices, and then skipped on one',
    [
      ['phone', 'tick'],
      ['phone', 'sync'],
      ['desk', 'sync'],
      ['phone', 'untick'],
      ['desk', 'untick'],
      ['desk', 'skip'],
    ],
    ['open 2027-08-03', 'released 2027-08-02'],
  ],
  [
    'was ticked on one device, and for a later day by an answer on the other',
    [
      ['desk', 'tick'],
      ['phone', 'answer its last reminder', 1],
    ],
    ['done 2027-08-02', 'done 2027-08-03', 'open 2027-08-04'],
  ],
])('a series goes on on the right day when it %s', (_, steps, expected) => {
  setClock('2027-08-02T10:00:00.000Z');
  const { tasks, trash } = planAfter(steps, mergeFromBase);
  expect(trash ?? []).toEqual([]);
  const told = tasks.map(({ status, scheduledFor, deadline }) =>
    [status, scheduledFor, ...(deadline === scheduledFor ? [] : ['due', deadline])].join(' '),
  );
  expect(told.sort()).toEqual(expected);
});

test('a deleted series does not go on because another device has ticked it off, unless its next one was used', () => {
  setClock('2027-08-02T10:00:00.000Z');
  const cases: Step[][] = [
    [
      ['phone', 'tick'],
      ['desk', 'delete the series'],
    ],
    [
      ['desk', 'delete the series'],
      ['phone', 'tick'],
      ['phone', 'tick', 1],
    ],
  ];
  for (const steps of cases) {
    expect(openIn(planAfter(steps, mergeFromBase))).toBeUndefined();
    const used = planAfter([...steps, ['phone', 'write a note']], mergeFromBase);
    expect(openIn(used)).toMatchObject({ note: expect.stringContaining('word') });
  }
});

test('a series goes on if one device has deleted a task after it was done, and the other has done more', () => {
  setClock('2027-08-02T10:00:00.000Z');
  const merged = planAfter(
    [
      ['phone', 'write a note'],
      ['phone', 'tick'],
      ['phone', 'tick', 1],
      ['desk', 'tick'],
      ['desk', 'delete the last done one'],
    ],
    mergeFromBase,
  );
  expect(openIn(merged)).toMatchObject({ scheduledFor: '2027-08-04', note: 'word0' });
});

test('a series that one device has set aside does not come back because the other has written in it', () => {
  setClock('2027-08-02T10:00:00.000Z');
  const { tasks } = planAfter(
    [
      ['phone', 'write a note'],
      ['desk', 'set it aside'],
    ],
    mergeFromBase,
  );
  expect(tasks).toMatchObject([{ status: 'released', note: 'word0' }]);
});

test.each<[string, RepeatRule | null]>([
  ['a new rule', { unit: 'week', n: 1, from: 'scheduled', until: null, count: null }],
  ['the end', null],
])(
  '%s of a series that one device chooses after a tick stays if the other has written in it',
  (_, repeat) => {
    setClock('2027-08-02T10:00:00.000Z');
    const base = upgradePlan(makePlan({ tasks: [structuredClone(water)] }));
    const open = () => new PlanStore(structuredClone(base), { save: async () => {} });
    const [desk, phone] = [open(), open()];
    phone.updateTask(water.id, { note: 'Ferns twice' });
    desk.toggleTaskDone(water.id);
    desk.newestUndo();
    desk.setTaskRepeat(openIn(desk.data)?.id ?? '', repeat);
    desk.newestUndo();
    for (const sides of [[desk, phone] as const, [phone, desk] as const]) {
      const next = openIn(mergeFromBase(base, sides[0].data, sides[1].data));
      expect(next).toMatchObject({ scheduledFor: '2027-08-03', note: 'Ferns twice', repeat });
    }
  },
);

test.each([
  ['did not repeat', null],
  ['was the last of its series', { ...water.repeat, until: '2027-08-02' } as RepeatRule],
])('a task that %s comes back if one device has let it go on, and the other has ticked it', (_, repeat) => {
  setClock('2027-08-02T10:00:00.000Z');
  const base = upgradePlan(makePlan({ tasks: [{ ...structuredClone(water), repeat }] }));
  const open = () => new PlanStore(structuredClone(base), { save: async () => {} });
  const [desk, phone] = [open(), open()];
  desk.setTaskRepeat(water.id, water.repeat ?? null);
  phone.toggleTaskDone(water.id);
  for (const sides of [[desk, phone] as const, [phone, desk] as const]) {
    const merged = mergeFromBase(base, sides[0].data, sides[1].data);
    expect(openIn(merged)).toMatchObject({ scheduledFor: '2027-08-03', deadline: '2027-08-03' });
  }
});

test('a task that counts from when it was done comes back, though both devices have done it before the day that they had chosen', () => {
  setClock('2027-08-02T10:00:00.000Z');
  const repeat = { unit: 'day', n: 3, from: 'completed' } as const;
  const base = upgradePlan(makePlan({ tasks: [{ ...structuredClone(water), repeat, deadline: null }] }));
  const [desk, phone] = ['2027-08-06', '2027-08-07'].map((day) => {
    const store = new PlanStore(structuredClone(base), { save: async () => {} });
    store.moveToDay([water.id], day);
    store.toggleTaskDone(water.id);
    return store.data;
  }) as [PlanDocument, PlanDocument];
  expect(openIn(mergeFromBase(base, desk, phone))?.scheduledFor).toBe('2027-08-05');
});

test('what was written in the next task of a series is in the trash if another device, which has made it too, has deleted it', async () => {
  setClock('2027-08-02T10:00:00.000Z');
  const base = upgradePlan(makePlan({ tasks: [structuredClone(water)] }));
  const [desk, phone] = [base, base].map((plan) => {
    const store = new PlanStore(structuredClone(plan), { save: async () => {} });
    store.toggleTaskDone(water.id);
    return store;
  }) as [PlanStore, PlanStore];
  phone.addStep(openIn(phone.data)?.id ?? '', 'Ferns twice');
  vi.setSystemTime(Date.now() + minute);
  desk.addStep(openIn(desk.data)?.id ?? '', 'Roses');
  await Promise.resolve();
  desk.deleteTask(openIn(desk.data)?.id ?? '');
  await Promise.resolve();
  for (const sides of [[desk, phone] as const, [phone, desk] as const]) {
    const { tasks, trash } = mergeFromBase(base, sides[0].data, sides[1].data);
    expect([openIn({ ...base, tasks }), trash?.length]).toEqual([undefined, 1]);
    expect(JSON.stringify(trash)).toMatch(/Roses.*Ferns twice|Ferns twice.*Roses/);
  }
});

test('what two devices have changed in the next task of a series that a third one has deleted stays', () => {
  setClock('2027-08-02T10:00:00.000Z');
  const steps = [{ id: 'st-can', text: 'Fill the can', done: false, order: 0 }];
  const base = upgradePlan(makePlan({ tasks: [{ ...structuredClone(water), steps, note: 'Roses' }] }));
  const open = () => new PlanStore(structuredClone(base), { save: async () => {} });
  const [desk, phone, tablet] = [open(), open(), open()];
  for (const store of [phone, tablet]) store.toggleTaskDone(water.id);
  vi.setSystemTime(Date.now() + minute);
  desk.deleteTask(water.id);
  vi.setSystemTime(Date.now() + minute);
  const { id = '' } = openIn(phone.data) ?? {};
  phone.removeStep(id, 'st-can');
  phone.addStep(id, 'Ferns twice');
  phone.updateTask(id, { note: 'Roses and ferns' });
  vi.setSystemTime(Date.now() + minute);
  tablet.addStep(id, 'Close the tap');
  const account = upgradePlan(mergeFromBase(base, desk.data, phone.data));
  const next = openIn(mergeFromBase(base, tablet.data, account));
  expect(next?.steps?.map(({ text }) => text).sort()).toEqual(['Close the tap', 'Ferns twice']);
  expect(next?.note).toBe('Roses and ferns');
});

test.each<[string, (store: PlanStore) => void]>([
  ['its series was deleted', (store) => store.deleteTask(openIn(store.data)?.id ?? '')],
  ['the one before it was unticked', (store) => store.toggleTaskDone(water.id)],
])('a task that is gone because %s takes along its Google task, which was not known there', (_, press) => {
  setClock('2027-08-02T10:00:00.000Z');
  const desk = new PlanStore(upgradePlan(makePlan({ tasks: [structuredClone(water)] })), {
    save: async () => {},
  });
  desk.toggleTaskDone(water.id);
  const base = structuredClone(desk.data);
  const linked = { gtaskId: 'g-1', gtaskList: 'G' };
  const tasks = base.tasks.map((task) => (task.status === 'open' ? { ...task, ...linked } : task));
  vi.setSystemTime(Date.now() + minute);
  press(desk);
  const merged = mergeFromBase(base, desk.data, { ...base, tasks });
  expect(merged.gtaskGone).toMatchObject([{ id: 'g-1', list: 'G', why: 'deleted' }]);
});

test('a start for one day does not take back the usual one that the other device has changed', () => {
  const plan = (changes: Partial<Task>) => makePlan({ tasks: [{ ...water, ...changes }] });
  const usual = plan({ scheduledStart: '10:00' });
  const today = plan({
    ...{ scheduledStart: '18:00', dayStart: { start: '18:00', usual: '08:00' } },
    updatedAt: '2027-08-02T10:00:00.000Z',
  });
  for (const merged of [mergeFromBase(plan({}), usual, today), mergeFromBase(plan({}), today, usual)]) {
    expect(merged.tasks).toMatchObject([
      { scheduledStart: '18:00', dayStart: { start: '18:00', usual: '10:00' } },
    ]);
  }
});

const wordsOf = ({ steps = [], note }: Task): string[] =>
  [...steps.map(({ text }) => text), ...(note ?? '').split('\n').filter(Boolean)].sort();

/** What a task has. An empty field and a missing one are the same. */
const filledFields = (task: Task | undefined) =>
  Object.fromEntries(Object.entries(task ?? {}).filter(([, value]) => value !== null));

test('whatever two devices do with a series, it goes on once, with all that was written in it', () => {
  setClock('2027-08-02T10:00:00.000Z');
  const step = fc.tuple(
    fc.constantFrom('desk' as const, 'phone' as const),
    fc.constantFrom(...(Object.keys(deeds) as Deed[]), 'sync' as const),
    fc.constantFrom(0, 0, 1, 3),
  );
  const merge: Merge = (base, mine, theirs) => {
    const [merged, other] = [mergeFromBase(base, mine, theirs), mergeFromBase(base, theirs, mine)];
    const next = openIn(merged);
    expect(filledFields(openIn(other))).toEqual(filledFields(next));
    const words = [mine, theirs].flatMap((plan) => wordsOf(openIn(plan) as Task));
    expect(wordsOf(next as Task)).toEqual([...new Set(words)].sort());
    return merged;
  };
  const usedAndUnticked: Step[] = [
    ['desk', 'tick'],
    ['desk', 'sync'],
    ['phone', 'sync'],
    ['phone', 'untick'],
    ['phone', 'add a step'],
    ['desk', 'move to the 9th'],
  ];
  const tickedAfterUntick: Step[] = [
    ['phone', 'tick'],
    ['phone', 'sync'],
    ['desk', 'sync'],
    ['phone', 'untick'],
    ['phone', 'sync'],
    ['desk', 'tick'],
    ['phone', 'add a step'],
  ];
  fc.assert(
    fc.property(fc.array(step, { maxLength: 12, size: 'max' }), (steps) => {
      const { tasks } = planAfter(steps, merge);
      const followed = new Set(tasks.map(({ spawnedFrom }) => spawnedFrom));
      expect(tasks.filter(({ id }) => !followed.has(id)).map(({ status }) => status)).toEqual(['open']);
    }),
    { numRuns, examples: [[usedAndUnticked], [tickedAfterUntick]] },
  );
}, 600_000);
