import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { nowStamp, todayKey } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { lastDoneIn, openIn } from '#kit/series-of-tasks.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { nextInSeries, occurrenceOn } from '#plan/tasks/task-series.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';
import { mergeFromBase } from './merge-from-base.ts';

// Two or three devices go on with one series, each without the others for a while, and some with a wrong clock. In the end,
// the series is what it would be if everything had been pressed on one device, in the order of the times that they wrote.

const numRuns = Number(process.env.ORVANE_RUNS) || 200;
const minute = 60_000;
const hour = 60 * minute;
const start = Date.parse('2026-03-02T10:00:00.000Z');

const rules: readonly RepeatRule[] = [
  { unit: 'day', n: 1, from: 'scheduled' },
  { unit: 'week', n: 1, days: [1, 4], from: 'scheduled' },
  { unit: 'day', n: 3, from: 'completed' },
  { unit: 'month', n: 1, from: 'scheduled' },
];

const openStore = (plan: PlanDocument) => new PlanStore(structuredClone(plan), { save: async () => {} });

const onDay = ({ tasks }: PlanDocument, day: string | null): Task[] =>
  tasks.filter(({ scheduledFor }) => scheduledFor === day);

/** What can be pressed at the open task. */
const presses = {
  tick: (store: PlanStore, { id }: Task, _word: string) => store.toggleTaskDone(id),
  skip: (store: PlanStore, { id }: Task, _word: string) => store.skipOccurrence(id),
  'add a step': (store: PlanStore, { id }: Task, word: string) => store.addStep(id, word),
  'write a note': (store: PlanStore, { id, note }: Task, word: string) =>
    store.updateTask(id, { note: [...(note ? [note] : []), word].join('\n') }),
  'give it a time': (store: PlanStore, { id }: Task, word: string) =>
    store.updateTask(id, { scheduledStart: `12:${word.slice(1).padStart(2, '0')}` }),
} as const;

/** These, and what can be pressed at the last task that is done. */
const allPresses = { ...presses, untick: presses.tick } as const;

type Kind = keyof typeof allPresses;
type Step = readonly [device: number, kind: Kind | 'sync', hoursLater: number];

/** A press as it was on its device. */
interface Pressed {
  kind: Kind;
  word: string;
  /** What the clock of the device showed. */
  at: number;
  /** The day that the task had there, and how many others of its series were there before. */
  day: string;
  sameDay: number;
  /** What the device knew of. */
  known: ReadonlySet<Pressed>;
}

/** The plan that all devices have in the end, and all that was pressed. */
function lifeOf(rule: RepeatRule, clocks: readonly number[], steps: readonly Step[]) {
  vi.setSystemTime(start);
  const task = makeTask('Water', {
    ...{ scheduledFor: '2026-03-02', scheduledStart: '08:00', deadline: '2026-03-03', repeat: rule },
    remindRule: { at: 'start', minutesBefore: 15 },
  });
  let account = upgradePlan(makePlan({ tasks: [task] }));
  const first = account;
  let known: ReadonlySet<Pressed> = new Set();
  const inStep = () => ({
    base: account,
    store: openStore(account),
    known: new Set(known),
    isAhead: false,
  });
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
    // What counts from when it was done is not done days ahead.
    const isAhead = rule.from === 'completed' && String(open?.scheduledFor) > todayKey();
    if (kind === 'sync') sync(at);
    else if (open && !(isAhead && (kind === 'tick' || kind === 'skip'))) {
      const day = String(open.scheduledFor);
      const sameDay = onDay(device.store.data, day).length - 1;
      const press = { kind, word: `w${index}`, at: written, day, sameDay, known: new Set(device.known) };
      allPresses[kind](device.store, open, press.word);
      device.known.add(press);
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
  const bringTo = (task: Task, day: string) =>
    store.updateTask(task.id, { ...occurrenceOn(task, day), movedDay: undefined });
  /** Brings the open task to a later day of its series. */
  const goOn = (day: string | null | undefined) => {
    const open = openIn(store.data);
    if (open && day && day > String(open.scheduledFor)) bringTo(open, day);
  };
  for (const { kind, word, at, day, sameDay } of inOrder(pressed)) {
    vi.setSystemTime(at);
    const open = openIn(store.data);
    if (!open) continue;
    const its = onDay(store.data, day)[sameDay] ?? open;
    if (kind !== 'tick' && kind !== 'skip') allPresses[kind](store, open, word);
    else if (its.status === 'open') {
      const isOther = day !== its.scheduledFor;
      if (isOther) bringTo(its, day);
      allPresses[kind](store, its, word);
      // One for a day that was left out doesn't bring back the days after it.
      if (isOther) goOn(open.scheduledFor);
    } else {
      // What one has skipped and another has done is done.
      if (kind === 'tick' && its.status === 'released') store.toggleTaskDone(its.id);
      // Whoever ticks late has nothing left to do before that.
      const today = todayKey();
      const undone = { ...its, seriesDone: (its.seriesDone ?? 1) - 1 };
      goOn(nextInSeries(store.data, undone, kind === 'skip' && day > today ? day : today)?.scheduledFor);
    }
  }
  return store.data;
}

const wordsOf = ({ steps = [], note }: Task): string[] =>
  [...steps.map(({ text }) => text), ...(note ?? '').split('\n')].filter(Boolean).sort();

const told = ({ tasks }: PlanDocument, end: string): string[] =>
  tasks
    .map((task) => {
      const { status, scheduledFor, scheduledStart, deadline, remindAt } = task;
      const isOpen = status === 'open';
      // A reminder that is over makes no difference any more.
      const isAhead = String(remindAt) > end;
      return [
        status,
        scheduledFor,
        ...(isOpen ? [scheduledStart, `due ${deadline}`, isAhead ? remindAt : '', ...wordsOf(task)] : []),
      ].join(' ');
    })
    .sort();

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
  const daysOf = ({ plan }: ReturnType<typeof lifeOf>) =>
    plan.tasks.map(({ status, scheduledFor }) => `${status} ${scheduledFor}`).sort();
  const done = ['done 2026-03-02', 'done 2026-03-03', 'done 2026-03-05'];
  expect(daysOf(lifeOf(rule, [0, 0], steps))).toEqual(done);
  expect(daysOf(lifeOf(rule, [0, 0], [...steps, [1, 'write a note', 0]]))).toEqual([
    ...done,
    'open 2026-03-06',
  ]);
});

/** The rule, the clocks and the steps of a random life, with some further presses. */
function someLife(...more: readonly Kind[]) {
  const kinds = [...(Object.keys(presses) as Kind[]), 'tick', ...more, 'sync', 'sync'] as const;
  const step = fc.tuple(fc.nat(2), fc.constantFrom(...kinds), fc.constantFrom(0, 0, 1, 24, 72));
  // No two presses have the same time: either order of these would do.
  const clock = fc.constantFrom(0, 0, -3.5 * minute, 10.5 * minute, -30.1 * hour);
  return [
    fc.constantFrom(...rules),
    fc.array(clock, { minLength: 2, maxLength: 3 }),
    fc.array(step, { maxLength: 12, size: 'max' }),
  ] as const;
}

test('a series that several devices have gone on with is as if one had done it all', () => {
  setClock(new Date(start).toISOString());
  fc.assert(
    fc.property(...someLife(), (rule, clocks, steps) => {
      const { first, plan, pressed, end } = lifeOf(rule, clocks, steps);
      expect(told(plan, end)).toEqual(told(onOneDevice(first, pressed), end));
    }),
    { numRuns },
  );
}, 6_000_000);

test('a series that was unticked on some devices goes on once, with all that was written and all other ticks', () => {
  setClock(new Date(start).toISOString());
  fc.assert(
    fc.property(...someLife('untick', 'untick'), (rule, clocks, steps) => {
      const { plan, pressed } = lifeOf(rule, clocks, steps);
      const unticked = pressed.filter(({ kind }) => kind === 'untick');
      const done = plan.tasks
        .filter(({ status }) => status === 'done')
        .map(({ scheduledFor }) => scheduledFor);
      const ticked = pressed.filter(({ kind }) => kind === 'tick');
      // A tick and an untick that did not know of each other are not judged here.
      const isKept = (tick: Pressed) =>
        unticked.every((one) => tick.known.has(one) || (one.known.has(tick) && one.day !== tick.day));
      expect(done).toEqual(expect.arrayContaining(ticked.filter(isKept).map(({ day }) => day)));

      const followed = new Set(plan.tasks.map(({ spawnedFrom }) => spawnedFrom));
      const last = plan.tasks.filter(({ id }) => !followed.has(id));
      expect(last.map(({ status }) => status)).toEqual(['open']);
      const written = pressed.filter(({ kind }) => kind === 'add a step' || kind === 'write a note');
      expect(last.flatMap(wordsOf)).toEqual(written.map(({ word }) => word).sort());
    }),
    { numRuns },
  );
}, 6_000_000);
