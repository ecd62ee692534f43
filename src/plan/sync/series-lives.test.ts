import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { addDays, nowStamp, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { lastDoneIn, openIn } from '#kit/series-of-tasks.ts';
import { isRemoval } from '#plan/changes/trash.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { remindersUntil } from '#plan/reminders/reminded-tasks.ts';
import {
  isUntouchedNext,
  laterDayOf,
  nextInSeries,
  occurrenceOn,
  usualDay,
} from '#plan/tasks/task-series.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';
import { mergeFromBase } from './merge-from-base.ts';

// Two or three devices go on with one series, each without the others for a while, and some with a wrong clock. In the
// end, the series is what it would be if everything had been pressed on one device, in the order of the times that they
// wrote.

const numRuns = Number(process.env.ORVANE_RUNS) || 200;
const minute = 60_000;
const hour = 60 * minute;
const start = Date.parse('2027-08-02T10:00:00.000Z');

const rules: readonly RepeatRule[] = [
  { unit: 'day', n: 1, from: 'scheduled' },
  { unit: 'week', n: 1, days: [1, 4], from: 'scheduled' },
  { unit: 'day', n: 3, from: 'completed' },
  { unit: 'month', n: 1, from: 'scheduled' },
];

const openStore = (plan: PlanDocument) => new PlanStore(structuredClone(plan), { save: async () => {} });

/** What can be pressed at the open task, or at the last one that is done. */
const presses = {
  tick: (store: PlanStore, { id }: Task, _word: string) => store.toggleTaskDone(id),
  untick: (store: PlanStore, { id }: Task, _word: string) => store.toggleTaskDone(id),
  skip: (store: PlanStore, { id }: Task, _word: string) => store.skipOccurrence(id),
  'answer its last reminder': (store: PlanStore, { id }: Task, _word: string) => store.completeReminded(id),
  'put it off': (store: PlanStore, { id, scheduledFor }: Task, _word: string) =>
    store.pushTaskWith(id, addDays(String(scheduledFor), 1), '12:00'),
  'add a step': (store: PlanStore, { id }: Task, word: string) => store.addStep(id, word),
  'write a note': (store: PlanStore, { id, note }: Task, word: string) =>
    store.updateTask(id, { note: [...(note ? [note] : []), word].join('\n') }),
  'give it a time': (store: PlanStore, { id }: Task, word: string) =>
    store.updateTask(id, { scheduledStart: `12:${word.slice(1).padStart(2, '0')}` }),
  'delete the series': (store: PlanStore, { id }: Task, _word: string) => store.deleteTask(id),
} as const;

const ending = ['tick', 'skip', 'answer its last reminder'] as const;
const writing = ['add a step', 'write a note'] as const;
const isOneOf = (kinds: readonly string[], kind: string): boolean => kinds.includes(kind);

type Kind = keyof typeof presses;
type Step = readonly [device: number, kind: Kind | 'sync', hoursLater: number];

/** A press as it was on its device. */
interface Pressed {
  kind: Kind;
  word: string;
  /** What the clock of the device showed. */
  at: number;
  /** The day that the task had there, and the one in its series. */
  day: string;
  usual: string;
  /** Whether the next day of the series had come. */
  isLate: boolean;
  /** What the device knew of. */
  known: ReadonlySet<Pressed>;
}

/** Whether somebody presses this. */
function isPressed(kind: Kind, plan: PlanDocument, task: Task): boolean {
  const [day, nextDay] = [String(task.scheduledFor), addDays(String(task.scheduledFor), 1)];
  const countsFromDone = task.repeat?.from === 'completed';
  // A day that the series has anyway belongs to another of its tasks.
  if (kind === 'put it off') return !countsFromDone && laterDayOf(plan, task, nextDay) !== nextDay;
  const hasReminded = remindersUntil(plan, task, new Date()).length > 0;
  if (kind === 'answer its last reminder' && !hasReminded) return false;
  // What counts from when it was done is not done days ahead.
  return !countsFromDone || !isOneOf(ending, kind) || day <= todayKey();
}

/** The plan that all devices have in the end, and all that was pressed. */
function lifeOf(rule: RepeatRule, clocks: readonly number[], steps: readonly Step[]) {
  vi.setSystemTime(start);
  const task = makeTask('Water', {
    ...{ scheduledFor: '2027-08-02', scheduledStart: '08:00', deadline: '2027-08-03', repeat: rule },
    remindRule: { at: 'start', minutesBefore: 15 },
  });
  let account = upgradePlan(makePlan({ tasks: [task] }));
  const first = account;
  let known: ReadonlySet<Pressed> = new Set();
  const inStep = () => ({ base: account, store: openStore(account), known: new Set(known), isAhead: false });
  const devices = clocks.map(inStep);
  const sync = (at: number) => {
    const device = devices[at];
    if (!device) return;
    if (device.isAhead) {
      const [mine, theirs] = [structuredClone(device.store.data), account];
      account = upgradePlan(mergeFromBase(device.base, mine, theirs));
      known = new Set([...known, ...device.known]);
    }
    devices[at] = inStep();
  };
  let now = start;
  for (const [index, [at, kind, hoursLater]] of steps.entries()) {
    now += minute + hoursLater * hour;
    const written = now + (clocks[at] ?? 0);
    vi.setSystemTime(written);
    const device = devices[at];
    const open = device && (kind === 'untick' ? lastDoneIn : openIn)(device.store.data);
    if (kind === 'sync') sync(at);
    else if (open && isPressed(kind, device.store.data, open)) {
      const { data } = device.store;
      const nextDay = laterDayOf(data, open, addDays(String(open.scheduledFor), 1));
      const isLate = nextDay !== undefined && nextDay <= todayKey();
      const word = `w${index}`;
      presses[kind](device.store, open, word);
      // Each is a press of its own, which is over before the next one.
      device.store.newestUndo();
      // An answer is for the last day that has reminded.
      const isAnswer = kind === 'answer its last reminder';
      const its = (isAnswer && recordById(device.store.data.tasks, open.id)) || open;
      const [usual, day] = [String(usualDay(its)), String(its.scheduledFor)];
      const press = { kind, word, at: written, day, usual, isLate };
      device.known.add({ ...press, known: new Set(device.known) });
      device.isAhead = true;
    }
  }
  vi.setSystemTime(now + hour);
  for (const at of [...clocks.keys(), ...clocks.keys()]) sync(at);
  const [one, ...others] = devices.map(({ store }) => store.data.tasks);
  for (const other of others) expect(other).toEqual(one);
  return { first, plan: account, pressed: [...known], end: nowStamp() };
}

/** In the order of the times that the devices wrote, but after all that was known there. */
function inOrder(pressed: readonly Pressed[]): Pressed[] {
  const left = pressed.toSorted((one, other) => one.at - other.at);
  const ordered: Pressed[] = [];
  while (left.length > 0) {
    const next = left.findIndex(({ known }) => !left.some((other) => known.has(other)));
    ordered.push(...left.splice(next, 1));
  }
  return ordered;
}

/** The plan of a single device on which everything was pressed. */
function onOneDevice(first: PlanDocument, pressed: readonly Pressed[]): PlanDocument {
  const store = openStore(first);
  const bringTo = ({ id }: Task, usual: string, day = usual) => {
    const task = recordById(store.data.tasks, id);
    if (task) store.updateTask(id, { ...occurrenceOn(task, usual), movedDay: undefined });
    if (day !== usual) store.pushTaskWith(id, day, '12:00');
  };
  let timed: Pressed | undefined;
  for (const press of inOrder(pressed)) {
    const { kind, word, at, day, usual, known } = press;
    vi.setSystemTime(at);
    const open = openIn(store.data);
    if (!open) continue;
    const [own, ownDay] = [String(usualDay(open)), String(open.scheduledFor)];
    const its = store.data.tasks.find((task) => usualDay(task) === usual) ?? open;
    if (kind === 'put it off') {
      const isPast = store.data.tasks.some(
        (task) => task.status !== 'open' && String(usualDay(task)) >= usual,
      );
      if (its.status !== 'open' || isPast) continue;
      bringTo(its, usual, day);
      presses[kind](store, recordById(store.data.tasks, its.id) ?? its, word);
    } else if (kind === 'give it a time') {
      // Clocks decide between two starts, unless one was chosen in place of the other.
      if (timed && !known.has(timed) && at < timed.at) continue;
      timed = press;
      presses[kind](store, open, word);
    } else if (!isOneOf(ending, kind)) presses[kind](store, open, word);
    else if (its.status === 'open') {
      if (day !== ownDay) bringTo(its, usual, day);
      presses[kind === 'skip' ? kind : 'tick'](store, its, word);
      // One for a day that was left out doesn't bring back the days after it.
      const next = openIn(store.data);
      const isBack = own !== ownDay || own > String(next?.scheduledFor);
      if (next && own > usual && isBack) bringTo(next, own, ownDay);
    } else {
      // What one has skipped and another has done is done.
      if (kind !== 'skip' && its.status === 'released') store.toggleTaskDone(its.id);
      // Whoever ticks late has nothing left to do before that.
      const next = nextInSeries(store.data, its, todayKey())?.scheduledFor;
      if (next && next > own) bringTo(open, next);
    }
  }
  return store.data;
}

const wordsOf = ({ steps = [], note }: Task): string[] =>
  [...steps.map(({ text }) => text), ...(note ?? '').split('\n')].filter(Boolean).sort();

/** The tasks in a few words. Without `days`, an open one can have any day. */
const told = ({ tasks }: PlanDocument, end: string, days = true): string[] =>
  tasks
    .map((task) => {
      const { status, scheduledFor, scheduledStart, deadline, remindAt } = task;
      const isOpen = status === 'open';
      // A reminder that is over makes no difference any more.
      const isAhead = String(remindAt) > end;
      const when = [scheduledFor, scheduledStart, `due ${deadline}`, isAhead ? remindAt : ''];
      const open = [...(days ? when : []), ...wordsOf(task)];
      return [status, ...(isOpen ? open : [usualDay(task)])].join(' ');
    })
    .sort();

const daysOf = ({ plan }: ReturnType<typeof lifeOf>): string[] =>
  plan.tasks.map(({ status, scheduledFor }) => `${status} ${scheduledFor}`).sort();

test('a series ends after the last of its days, whichever device has done which, unless somebody has written in the next', () => {
  setClock(new Date(start).toISOString());
  const rule = { unit: 'day', n: 1, from: 'scheduled', count: 3 } as const;
  // One ticks the second day on the first, the other both late.
  const steps: Step[] = [
    [0, 'tick', 0],
    [0, 'tick', 0],
    [1, 'tick', 72],
    [1, 'tick', 0],
  ];
  const done = ['done 2027-08-02', 'done 2027-08-03', 'done 2027-08-05'];
  expect(daysOf(lifeOf(rule, [0, 0], steps))).toEqual(done);
  expect(daysOf(lifeOf(rule, [0, 0], [...steps, [1, 'write a note', 0]]))).toEqual([
    ...done,
    'open 2027-08-06',
  ]);
});

test('a task stays put off that a late tick had brought to its day before, though another device has done the earlier day', () => {
  setClock(new Date(start).toISOString());
  const steps: Step[] = [
    [0, 'tick', 0],
    [0, 'sync', 0],
    [1, 'sync', 0],
    [1, 'tick', 72],
    [2, 'tick', 24],
    [2, 'sync', 0],
    [0, 'sync', 0],
    [0, 'put it off', 0],
  ];
  const rule: RepeatRule = { unit: 'week', n: 1, days: [1, 4], from: 'scheduled' };
  expect(daysOf(lifeOf(rule, [0, 0, 0], steps))).toEqual([
    'done 2027-08-02',
    'done 2027-08-05',
    'open 2027-08-10',
  ]);
});

test('what was written in a task goes on to the last one, though one in between was done before that was known', () => {
  setClock(new Date(start).toISOString());
  const steps: Step[] = [
    [0, 'tick', 0],
    [1, 'write a note', 0],
    [2, 'write a note', 0],
    [0, 'sync', 0],
    [1, 'tick', 0],
    [1, 'answer its last reminder', 72],
    [1, 'sync', 0],
    [0, 'tick', 0],
    [1, 'tick', 0],
  ];
  const { plan } = lifeOf({ unit: 'day', n: 1, from: 'scheduled' }, [0, 0, -3.5 * minute], steps);
  expect(openIn(plan)?.note).toBe('w1\nw2');
});

/** The rule, the clocks and the steps of a random life, with some further presses. */
function someLife(...more: readonly Kind[]) {
  const kinds = [...ending, 'tick', ...writing, ...more, 'sync', 'sync'] as const;
  const step = fc.tuple(fc.nat(2), fc.constantFrom(...kinds), fc.constantFrom(0, 0, 1, 24, 72));
  // No two presses have the same time: either order of these would do.
  const clock = fc.constantFrom(0, 0, -3.5 * minute, 10.5 * minute, -30.1 * hour);
  return [
    fc.constantFrom(...rules),
    fc.array(clock, { minLength: 2, maxLength: 3 }),
    fc.array(step, { maxLength: 12, size: 'max' }),
  ] as const;
}

// A start belongs to its day: if two devices change both, it comes from the one whose day stays. So no life has both.
test.each(['give it a time', 'put it off'] as const)(
  'a series that several devices have gone on with is as if one had done it all, also when some %s',
  (kind) => {
    setClock(new Date(start).toISOString());
    fc.assert(
      fc.property(...someLife(kind), (rule, clocks, steps) => {
        const { first, plan, pressed, end } = lifeOf(rule, clocks, steps);
        // What was put off on two devices, or ticked late on another one, can be open for either day.
        const putOff = pressed.filter((press) => press.kind === 'put it off');
        const isApart = (one: Pressed) =>
          putOff.some((other) => one !== other && !one.known.has(other) && !other.known.has(one));
        const days = putOff.length === 0 || !(pressed.some(({ isLate }) => isLate) || putOff.some(isApart));
        expect(told(plan, end, days)).toEqual(told(onOneDevice(first, pressed), end, days));
      }),
      { numRuns },
    );
  },
  6_000_000,
);

test('a series that was unticked on some devices goes on once, with all that was written and all other ticks', () => {
  setClock(new Date(start).toISOString());
  fc.assert(
    fc.property(...someLife('untick', 'untick', 'put it off', 'give it a time'), (rule, clocks, steps) => {
      const { plan, pressed } = lifeOf(rule, clocks, steps);
      const unticked = pressed.filter(({ kind }) => kind === 'untick');
      const done = plan.tasks.filter(({ status }) => status === 'done').map(usualDay);
      const ticked = pressed.filter(({ kind }) => kind === 'tick');
      // A tick and an untick that did not know of each other are not judged here.
      const isKept = (tick: Pressed) =>
        unticked.every((one) => tick.known.has(one) || (one.known.has(tick) && one.usual !== tick.usual));
      const kept = [...new Set(ticked.filter(isKept).map(({ usual }) => usual))];
      expect(done.length).toBeGreaterThanOrEqual(kept.length);
      // If devices have made the same task for different days, another of these can be open in place of the unticked.
      const isSameDay = rule.from !== 'completed' && !pressed.some(({ isLate }) => isLate);
      if (isSameDay) expect(done).toEqual(expect.arrayContaining(kept));

      const followed = new Set(plan.tasks.map(({ spawnedFrom }) => spawnedFrom));
      const last = plan.tasks.filter(({ id }) => !followed.has(id));
      expect(last.map(({ status }) => status)).toEqual(['open']);
      // An unticked task stands beside the next one only if somebody has used that.
      const isUnused = (next: Task) => {
        const before = recordById(plan.tasks, next.spawnedFrom);
        return before?.status === 'open' && isUntouchedNext(next, before);
      };
      expect(plan.tasks.filter(isUnused)).toEqual([]);
      const written = pressed.filter(({ kind }) => isOneOf(writing, kind));
      expect(last.flatMap(wordsOf)).toEqual(written.map(({ word }) => word).sort());
    }),
    { numRuns },
  );
}, 6_000_000);

test('what was written in a series that some devices have deleted is in its tasks or in the trash', () => {
  setClock(new Date(start).toISOString());
  fc.assert(
    fc.property(...someLife('delete the series'), (rule, clocks, steps) => {
      const { plan, pressed } = lifeOf(rule, clocks, steps);
      const trashed = (plan.trash ?? []).flatMap((entry) => entry?.changes ?? []);
      const deleted = trashed.flatMap((change) =>
        isRemoval(change) ? (change.before as unknown as Task) : [],
      );
      const found = new Set([...plan.tasks, ...deleted].flatMap(wordsOf));
      // Whoever deletes a series also deletes what was known to be in it.
      const deletions = pressed.filter(({ kind }) => kind === 'delete the series');
      const written = pressed
        .filter(({ kind }) => isOneOf(writing, kind))
        .filter((press) => !deletions.some(({ known }) => known.has(press)));
      expect(written.filter(({ word }) => !found.has(word))).toEqual([]);
    }),
    { numRuns },
  );
}, 6_000_000);
