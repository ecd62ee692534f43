import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { leadOf, namesOneOf, wordsOf } from '#kit/plan-words.ts';
import { makeEvent, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { callOperation, operationNames, planWithAll } from '#kit/random-operations.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { tieFields } from '#plan/changes/lost-ties.ts';
import type { Comment } from '#plan/document/history-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isPassedOn, nextOccurrenceId } from '#plan/tasks/task-series.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';
import { mergeFromBase } from './merge-from-base.ts';

const numRuns = Number(process.env.ORVANE_RUNS) || 40;
const start = Date.parse('2026-03-04T10:00:00.000Z');
const hour = 3_600_000;

const someEdits = fc.array(
  fc.record({
    name: fc.constantFrom(...operationNames),
    numbers: fc.array(fc.nat(5039), { minLength: 12, maxLength: 12 }),
  }),
  { maxLength: 8, size: 'max' },
);

type Words = ReadonlyMap<string, string>;

/** The paths of what one side has removed or replaced while the other changed it. Either side may win there. */
function contested(old: Words, left: Words, changed: Words): string[] {
  const removed = [...old.keys()].filter((path) => old.get(path)?.startsWith('@') && !left.has(path));
  const replaced = [...new Set([...old.keys(), ...left.keys()])].filter(
    (path) => old.get(path) !== left.get(path) && /^=/.test(old.get(path) ?? left.get(path) ?? ''),
  );
  const news = [...new Set([...old.keys(), ...changed.keys()])].filter(
    (path) => old.get(path) !== changed.get(path),
  );
  return [...removed, ...replaced].filter((whole) => news.some((path) => isWithin(whole, path)));
}

const isWithin = (record: string, path: string): boolean =>
  path.startsWith(record) && /^$|^[./#]/.test(path.slice(record.length));

/** Values that the merge lacks although only one side has changed them since both were the same. */
function lostWords(base: PlanDocument, mine: PlanDocument, theirs: PlanDocument, merged: PlanDocument) {
  const [old, own, other, found] = [wordsOf(base), wordsOf(mine), wordsOf(theirs), wordsOf(merged)];
  // A tomb may also be for something that was never in the base.
  const buried = [mine, theirs].flatMap(({ tombs = {} }) =>
    Object.keys(tombs).filter((id) => !base.tombs?.[id]),
  );
  const open = [...contested(old, own, other), ...contested(old, other, own)];
  const paths = [...new Set([...old.keys(), ...own.keys(), ...other.keys()])];
  const removed = paths.filter((path) => !own.has(path) || !other.has(path) || !found.has(path));
  // A link in the sidebar is removed together with its target.
  const goneAlong = paths
    .filter((path) => /^\.shortcuts\/[^.]+\.targetId$/.test(path))
    .filter((path) => !found.has(path) && namesOneOf(own.get(path) ?? other.get(path), removed))
    .map((path) => path.slice(0, path.lastIndexOf('.')));
  const isContested = (path: string) => new Set([old, own, other].map((words) => words.get(path))).size === 3;
  // Where both sides have changed a time, it is that of one of them, with its start and end.
  const times = (path: string, words: Words) =>
    ['start', 'end', 'allDay'].map((name) => words.get(path.replace(/\w+$/, name))).join();
  const isTimeOfBoth = (path: string) =>
    /\.(start|end|allDay)$/.test(path) &&
    [own, other].every((words) => times(path, words) !== times(path, old));
  // The next occurrence of a task also takes over what the other side has changed in the one before.
  const isOfSeries = (path: string) => {
    const [, record = '', field = ''] = /^(\.tasks\/[^./]+)\.(\w+)/.exec(path) ?? [];
    const isNext = !old.has(record) && found.has(`${record}.spawnedFrom`);
    return isNext && (isPassedOn(field) || ['dayStart', 'eventOwnTime'].includes(field));
  };
  // What a deletion on one side has untied is tied again if the other side has kept what was deleted.
  const outlived = paths.filter(
    (path) => old.has(path) && found.has(path) && (!own.has(path) || !other.has(path)),
  );
  const untied = [mine, theirs].flatMap(({ trash = [] }) =>
    trash
      .flatMap(({ changes }) => changes)
      .flatMap((change) =>
        change.k === 'item' && change.before && change.after
          ? [wordsOf({ [change.key]: [change.before] } as unknown as PlanDocument)]
          : [],
      ),
  );
  const isTiedAgain = (path: string) => {
    const [, record = '', field] = /^(\.\w+\/[^./]+)(?:\.(\w+))?/.exec(path) ?? [];
    const ties = tieFields.map((name) => `${record}.${name}`);
    if (field && !tieFields.includes(field)) return false;
    return (
      untied.some((words) => words.has(path) && words.get(path) === found.get(path)) ||
      ((!field || found.get(path) === old.get(path)) &&
        ties.some((tie) => found.get(tie) === old.get(tie) && namesOneOf(old.get(tie), outlived)))
    );
  };
  // The next occurrence of a task goes with its series, into the same entry of the trash.
  const isOfGoneSeries = (path: string) => {
    const series = path.replace(/^(\.tasks\/[^./]+).*/, '$1.seriesId');
    return !found.has(series) && [own, other].some((words) => namesOneOf(words.get(series), removed));
  };
  const hasMoreInTrash = (path: string) => {
    const kept = found.get(path)?.split(',') ?? [];
    const isIn = (text: string | undefined) => text?.split(',').every((record) => kept.includes(record));
    return /^\.trash\/.*\.changes$/.test(path) && [own, other].some((words) => isIn(words.get(path)));
  };
  // A project without its goal becomes a list, which stands for itself.
  const becameLists = merged.lists.flatMap(({ id, projectId, isDefault }) =>
    isDefault || !projectId ? [] : [projectId, `/${id}.isDefault`],
  );
  const isListNow = (path: string) =>
    [path, own.get(path), other.get(path)].some((text) => becameLists.some((id) => text?.includes(id)));
  // A repeating task that one side has ticked stays on the day for which it did.
  const isOnDayOfTick = (path: string) => {
    const [, record] =
      /^(\.tasks\/[^./]+)\.(?:scheduledFor|scheduledStart|dayStart|movedDay)/.exec(path) ?? [];
    const [before, here, there] = [old, own, other].map((words) => words.get(`${record}.status`));
    return found.has(`${record}.seriesId`) && here !== there && [here, there].includes(before);
  };
  // What reminds of a task, and its start for one day, also follow from its day, which the other side may have changed.
  const isOfDay = (path: string) => /\.(remind(At|Offset)|dayStart(\.\w+)?)$/.test(path);
  // A section that one side has deleted is there again if the other side has changed a page in it.
  const isUsedSection = (path: string) => {
    const [, id] = /\.sections\/([^.]+)/.exec(path) ?? [];
    if (!id || !outlived.includes(path)) return false;
    return [...found].some(([at, says]) => at.endsWith('.sectionId') && says.includes(id));
  };
  // The order of records depends on which of them are there.
  const isOrder = (path: string) => path.endsWith('#');
  const meant = [
    ...[isOrder, isOfDay, isUsedSection, isOfSeries, isOfGoneSeries, isOnDayOfTick],
    ...[isTiedAgain, hasMoreInTrash, isListNow],
  ];
  return paths.flatMap((path) => {
    const [before, here, there] = [old.get(path), own.get(path), other.get(path)];
    if (meant.some((isMeant) => isMeant(path))) return [];
    // Both sides have written there, and the merge contains both texts.
    const isText = /\.(html|body|note|description|why|plan|goingWell|couldImprove)$/.test(path);
    if (isText && here !== before && there !== before) return [];
    const haveBothChanged = here !== before && there !== before;
    const right = haveBothChanged || isTimeOfBoth(path) ? [here, there] : [here === before ? there : here];
    if (
      right.some((value = 'null') => value === (found.get(path) ?? 'null')) ||
      [...open, ...goneAlong].some((record) => isWithin(record, path))
    )
      return [];
    // A place in something that was removed disappears with it.
    const lead = leadOf(path) ?? '';
    if ([...right, own.get(lead), other.get(lead)].some((word) => namesOneOf(word, removed))) return [];
    if (isContested(lead)) return [];
    if (before === undefined && buried.some((id) => path.includes(`/${id}`))) return [];
    return [`${path} is ${found.get(path)}, not ${right.join(' or ')}`];
  });
}

test('what one side changed since both were the same is in the merge', () => {
  setClock(new Date(start).toISOString());
  const plan = planWithAll();
  fc.assert(
    fc.property(someEdits, someEdits, fc.constantFrom(-hour, 0, hour), (mine, theirs, clockError) => {
      const [one, other] = [mine, theirs].map((edits, side) => {
        vi.setSystemTime(start + hour + side * clockError);
        const store = new PlanStore(structuredClone(plan), { save: async () => {} });
        for (const { name, numbers } of edits) {
          callOperation(store, name, numbers);
          // Each is a press of its own, which is over before the next one.
          store.newestUndo();
        }
        return upgradePlan(store.data);
      });
      if (!one || !other) return;
      expect(lostWords(plan, one, other, upgradePlan(mergeFromBase(plan, one, other)))).toEqual([]);
    }),
    { numRuns },
  );
}, 600_000);

test('a comment that one side has deleted stays deleted, although its clock is behind', () => {
  const at = (hours: number) => `2026-03-01T${hours}:00:00.000Z`;
  const comment = { id: 'c-1', at: at(10), by: { name: 'Ann' }, text: 'Hi', editedAt: at(12) };
  const plan = (...comments: Comment[]) => makePlan({ tasks: [makeTask('Milk', { comments })] });
  const other = { ...comment, id: 'c-2', editedAt: at(13) };
  const [base, mine, theirs] = [
    plan(comment),
    plan({ ...comment, text: '', deletedAt: at(11) }),
    plan(comment, other),
  ];
  for (const merged of [mergeFromBase(base, mine, theirs), mergeFromBase(base, theirs, mine)]) {
    expect(merged.tasks[0]?.comments?.map(({ text }) => text)).toEqual(['', 'Hi']);
  }
});

test('a note that was written on in two places has the words of both, in plain text too', () => {
  const note = (...lines: string[]) => ({
    id: 'n-1',
    title: 'Plan',
    html: lines.map((line) => `<p>${line}</p>`).join(''),
    body: lines.join('\n'),
    createdAt: '2026-03-01T10:00:00.000Z',
  });
  const plan = (...lines: string[]) => makePlan({ notes: [note(...lines)] });
  const [base, mine, theirs] = [plan('Milk'), plan('Milk', 'Bread'), plan('Fresh milk', 'Milk')];
  for (const [one, other] of [
    [mine, theirs],
    [theirs, mine],
  ] as const) {
    expect(mergeFromBase(base, one, other).notes).toEqual([note('Fresh milk', 'Milk', 'Bread')]);
  }
});

test('what was added to a description stays when the rest was taken back in the other place', () => {
  const plan = (at: string, note: Partial<Task>) =>
    makePlan({
      tasks: [
        makeTask('Camp', { ...note, updatedAt: `2026-03-0${at}`, fieldAt: { note: `2026-03-0${at}` } }),
      ],
    });
  const base = plan('1', { note: 'Bus 8:00' });
  const mine = plan('2', { note: 'Bus 8:00\nInsulin' });
  const theirs = plan('3', {});
  for (const merged of [mergeFromBase(base, mine, theirs), mergeFromBase(base, theirs, mine)]) {
    expect(merged.tasks).toMatchObject([{ note: 'Insulin' }]);
  }
});

test('a name or step that was changed in two places is one that somebody wrote, with the later change', () => {
  const plan = (at: string, title: string, ...steps: string[]) =>
    makePlan({
      tasks: [
        makeTask(title, {
          id: 't-1',
          steps: steps.map((text, order) => ({ id: `st-${order}`, text, done: false, order })),
          fieldAt: { title: at, steps: at },
        }),
      ],
    });
  const base = plan('', 'Call Mum', 'Pay tax', 'Go');
  const mine = plan('2026-03-01T10:00:00.000Z', 'Call Dad', 'Pay rent', 'Go now');
  const theirs = plan('2026-03-01T11:00:00.000Z', 'Call Mum at six', 'Pay tax 900 euros', 'Go');
  for (const merged of [mergeFromBase(base, mine, theirs), mergeFromBase(base, theirs, mine)]) {
    const [task] = merged.tasks;
    expect([task?.title, ...(task?.steps ?? []).map(({ text }) => text)]).toEqual([
      'Call Mum at six',
      'Pay tax 900 euros',
      'Go now',
    ]);
  }
});

test.each<[string, Partial<Task>, Partial<Task>]>([
  [
    'it got a reminder in the other',
    { remindRule: { at: '08:00', daysBefore: 1 }, remindAt: '2026-03-04T08:00' },
    { remindRule: { at: '08:00', daysBefore: 1 }, remindAt: '2026-03-11T08:00' },
  ],
  ['it got a reminder at a fixed time', { remindAt: '2026-03-04T08:00' }, { remindAt: '2026-03-04T08:00' }],
])('a task that was moved in one place is reminded of in time when %s', (_, reminder, expected) => {
  const task = (changes: Partial<Task>) => makePlan({ tasks: [makeTask('Dentist', changes)] });
  const day = { scheduledFor: '2026-03-05' };
  const moved = { scheduledFor: '2026-03-12', updatedAt: '2026-03-02T10:00:00.000Z' };
  const [base, mine, theirs] = [task(day), task({ ...day, ...reminder }), task(moved)];
  for (const merged of [mergeFromBase(base, mine, theirs), mergeFromBase(base, theirs, mine)]) {
    expect(merged.tasks).toMatchObject([{ scheduledFor: '2026-03-12', ...expected }]);
  }
});

test('a reminder stays put off when every repeat was to get it, or not, in the other place', () => {
  const task = (changes: Partial<Task>) => makePlan({ tasks: [makeTask('Pill', changes)] });
  const rule = { at: 'start', daysBefore: 0 };
  const day = { scheduledFor: '2026-03-05', scheduledStart: '09:00', remindRule: rule };
  const onTime = { ...day, remindAt: '2026-03-05T09:00' };
  const later = { remindAt: '2026-03-05T10:00' };
  const once = { remindRule: { ...rule, every: false as const } };
  const [base, mine, theirs] = [task(onTime), task({ ...onTime, ...later }), task({ ...onTime, ...once })];
  for (const merged of [mergeFromBase(base, mine, theirs), mergeFromBase(base, theirs, mine)]) {
    expect(merged.tasks).toMatchObject([{ ...later, ...once }]);
  }
});

test('a reminder that was put off rings, and a ticked step stays ticked, when the series was changed in the other place', () => {
  const remindRule = { at: 'start', daysBefore: 0 } as const;
  const blue = { id: 'blue', text: 'Blue', done: false, order: 0 };
  const pills = makeTask('Pills', {
    ...{ scheduledFor: '2026-03-04', scheduledStart: '19:00', remindRule, remindAt: '2026-03-04T19:00' },
    ...{ repeat: { unit: 'day', n: 1, from: 'scheduled' }, steps: [blue] },
  });
  const next = { ...pills, id: nextOccurrenceId(pills), scheduledFor: '2026-03-05', spawnedFrom: pills.id };
  const white = { ...blue, id: 'white', text: 'White', order: 1 };
  const changed = {
    ...{ ...pills, scheduledStart: '18:45', remindAt: '2026-03-04T18:45', steps: [blue, white] },
    updatedAt: '2026-03-04T20:00:00.000Z',
  };
  const given = { steps: [{ ...blue, done: true }] };
  const cases: [tasks: Task[], remindAt: string][] = [
    [[{ ...pills, ...given, remindAt: '2026-03-04T20:00' }], '2026-03-04T20:00'],
    [
      [
        { ...pills, status: 'done' },
        { ...next, ...given, remindAt: '2026-03-05T20:00' },
      ],
      '2026-03-05T20:00',
    ],
  ];
  for (const [tasks, remindAt] of cases) {
    const [base, mine, theirs] = [
      makePlan({ tasks: [pills] }),
      makePlan({ tasks }),
      makePlan({ tasks: [changed] }),
    ];
    for (const merged of [mergeFromBase(base, mine, theirs), mergeFromBase(base, theirs, mine)]) {
      expect(merged.tasks.find(({ status }) => status === 'open')).toMatchObject({
        ...{ scheduledStart: '18:45', remindAt },
        steps: [
          { id: 'blue', done: true },
          { id: 'white', done: false },
        ],
      });
    }
  }
  // On another day, it reminds at its time there.
  const moved = { ...changed, scheduledFor: '2026-03-09', remindAt: '2026-03-09T18:45' };
  const putOff = { ...pills, remindAt: '2026-03-04T20:00' };
  const [base, mine, theirs] = [pills, putOff, moved].map((task) => makePlan({ tasks: [task] }));
  const { tasks } = mergeFromBase(base as PlanDocument, mine as PlanDocument, theirs as PlanDocument);
  expect(tasks).toMatchObject([{ remindAt: '2026-03-09T18:45' }]);
});

test('the next occurrence of a task has what was changed elsewhere before its tick was known', () => {
  const repeat = (unit: 'day' | 'week') => ({ unit, n: 1, from: 'scheduled' as const });
  const water = makeTask('Water', { id: 't-1', repeat: repeat('day') });
  const next = {
    ...water,
    id: nextOccurrenceId(water),
    spawnedFrom: 't-1',
    scheduledFor: '2026-03-05',
    remindRule: null,
  };
  const remindRule = { at: '08:00', daysBefore: 0 };
  const changes = { title: 'Water roses', note: 'Key below the mat', repeat: repeat('week'), remindRule };
  const [base, ticked, changed] = [
    [water],
    [{ ...water, status: 'done' as const }, next],
    [{ ...water, ...changes }],
  ].map((tasks) => makePlan({ tasks })) as [PlanDocument, PlanDocument, PlanDocument];
  for (const merged of [mergeFromBase(base, ticked, changed), mergeFromBase(base, changed, ticked)]) {
    expect(merged.tasks).toMatchObject([
      { status: 'done' },
      { id: next.id, remindAt: '2026-03-05T08:00', ...changes },
    ]);
  }

  // Both sides have ticked it off, the one without the changes last.
  const { title, note } = changes;
  const late = { updatedAt: '2026-03-04T10:00:00.000Z' };
  const renamed = { ...water, title, note };
  const [one, other] = [
    [
      { ...renamed, status: 'done' as const },
      { ...next, title, note },
    ],
    [
      { ...water, ...late, status: 'done' as const },
      { ...next, ...late },
    ],
  ].map((tasks) => makePlan({ tasks })) as [PlanDocument, PlanDocument];
  for (const merged of [mergeFromBase(base, one, other), mergeFromBase(base, other, one)]) {
    expect(merged.tasks.map((task) => [task.title, task.note])).toEqual([
      [title, note],
      [title, note],
    ]);
  }
});

test('a repeating task ticked where a change was not known yet has it on all later days, as if made before the tick', () => {
  const step = (text: string, order: number, done = false) => ({ id: `st-${order}`, text, done, order });
  const sheet = makeTask('Problem set', {
    ...{ listId: 'l-algebra', goalId: 'g-algebra', laneId: 'ln-now' },
    ...{ scheduledFor: '2026-03-02', scheduledStart: '18:00', deadline: '2026-03-04' },
    ...{ repeat: { unit: 'week', n: 1, from: 'scheduled' }, remindRule: { at: 'start' } },
    steps: [step('Solve', 0, true), step('Write up', 1)],
  });
  setClock('2026-03-02T10:00:00.000Z');
  const base = makePlan({ tasks: [sheet] });
  const edited = (change: (store: PlanStore) => void): PlanDocument => {
    const store = new PlanStore(structuredClone(base), { save: async () => {} });
    change(store);
    return store.data;
  };
  const changed = edited((store) => {
    store.addStep(sheet.id, 'Print it');
    store.updateTask(sheet.id, {
      ...{ listId: 'l-statistics', goalId: null, laneId: 'ln-later', assignee: 'ca:ann' },
      ...{ scheduledStart: '09:00', deadline: '2026-03-05', dayStart: undefined },
      attachments: [{ id: 'at-1', name: 'Sheet.pdf' } as never],
    });
  });
  // Moving it concerns one week only.
  const moved = edited((store) => store.updateTask(sheet.id, { scheduledFor: '2026-03-03' }));
  // The first one is ticked, then also the next one, which has a start for its day only.
  const ticked = edited((store) => {
    store.toggleTaskDone(sheet.id);
    const next = store.data.tasks[1] as Task;
    store.updateTask(next.id, { scheduledStart: '20:00', dayStart: { start: '20:00', usual: '18:00' } });
    store.addStep(next.id, 'Hand in');
    store.toggleTaskDone(next.id);
  });
  const onSheet = { listId: 'l-statistics', goalId: null, assignee: 'ca:ann', attachments: [{ id: 'at-1' }] };
  for (const merged of [mergeFromBase(base, ticked, changed), mergeFromBase(base, changed, ticked)]) {
    expect(merged.tasks).toMatchObject([
      { ...onSheet, status: 'done', scheduledFor: '2026-03-02' },
      { ...onSheet, status: 'done', scheduledStart: '20:00', dayStart: { start: '20:00', usual: '09:00' } },
      {
        ...{ ...onSheet, status: 'open', laneId: 'ln-later', scheduledFor: '2026-03-16' },
        ...{ scheduledStart: '09:00', remindAt: '2026-03-16T09:00', deadline: '2026-03-19' },
      },
    ]);
    const steps = merged.tasks[2]?.steps?.map(({ text, done }) => [text, done]);
    expect(steps?.toSorted()).toEqual([
      ['Hand in', false],
      ['Print it', false],
      ['Solve', false],
      ['Write up', false],
    ]);
  }
  const { scheduledFor, scheduledStart, deadline } = ticked.tasks[2] as Task;
  expect(mergeFromBase(base, ticked, moved).tasks[2]).toMatchObject({
    scheduledFor,
    scheduledStart,
    deadline,
  });
});

test('a repeating task that both sides have gone on with stands on the latest day that one has brought it to', () => {
  const water = makeTask('Water', {
    ...{ scheduledFor: '2026-03-02', scheduledStart: '08:00', deadline: '2026-03-02' },
    ...{ repeat: { unit: 'day', n: 1, from: 'scheduled' }, remindRule: { at: 'start' } },
  });
  setClock('2026-03-02T10:00:00.000Z');
  const base = makePlan({ tasks: [water] });
  /** The plan after ticks on some days, each of the open one. */
  const ticked = (days: readonly string[], change?: (store: PlanStore, open: Task) => void): PlanDocument => {
    const store = new PlanStore(structuredClone(base), { save: async () => {} });
    const open = () => store.data.tasks.find(({ status }) => status === 'open') as Task;
    for (const day of days) {
      setClock(`${day}T10:00:00.000Z`);
      store.toggleTaskDone(open().id);
    }
    change?.(store, open());
    return store.data;
  };
  const dayOf = ({ status, scheduledFor, deadline }: Task) => [status, scheduledFor, deadline];
  const merge = (one: PlanDocument, other: PlanDocument) => {
    const merged = [mergeFromBase(base, one, other), mergeFromBase(base, other, one)];
    const [days, same] = merged.map(({ tasks }) => tasks.map(dayOf).sort());
    expect(same).toEqual(days);
    return { days, open: merged[0]?.tasks.find(({ status }) => status === 'open') };
  };
  const first = ['done', '2026-03-02', '2026-03-02'];
  const second = ['done', '2026-03-03', '2026-03-03'];
  const away = ticked(['2026-03-02', '2026-03-03']);

  const { days, open } = merge(away, ticked(['2026-03-20']));
  expect(days).toEqual([first, second, ['open', '2026-03-20', '2026-03-20']]);
  expect(open).toMatchObject({ scheduledStart: '08:00', remindAt: '2026-03-20T08:00' });
  // A reminder was answered a day later, which ticks the task for that day.
  const answered = ticked(['2026-03-02'], (store, { id }) => {
    setClock('2026-03-04T10:00:00.000Z');
    store.toggleTaskDone(id, { upTo: '2026-03-04' });
  });
  expect(merge(answered, ticked(['2026-03-20'])).days).toEqual([
    first,
    ['done', '2026-03-04', '2026-03-04'],
    ['open', '2026-03-20', '2026-03-20'],
  ]);
  // The day that it was moved to by hand is for that one only.
  const moved = ticked(['2026-03-02'], (store, { id }) => store.moveToDay([id], '2026-03-09'));
  expect(merge(away, moved).open?.scheduledFor).toBe('2026-03-04');
  // Both have ticked the second one, too, each for another day.
  expect(merge(away, ticked(['2026-03-20', '2026-03-20'])).days).toEqual([
    first,
    second,
    ['done', '2026-03-20', '2026-03-20'],
    ['open', '2026-03-21', '2026-03-21'],
  ]);
});

test('a note that two sides have put in different places is in one of them', () => {
  const plan = (attachedToType: 'list' | 'goal', attachedToId: string, updatedAt: string) =>
    makePlan({ notes: [makeNote('Plan', { attachedToType, attachedToId, updatedAt })] });
  const [base, mine, theirs] = [
    plan('list', 'l-home', '2026-03-01T10:00:00.000Z'),
    plan('list', 'l-work', '2026-03-03T10:00:00.000Z'),
    plan('goal', 'g-run', '2026-03-02T10:00:00.000Z'),
  ];
  expect(mergeFromBase(base, mine, theirs).notes).toEqual(mine.notes);
});

test('an event that was made longer in one place and moved in another has the time of one of them', () => {
  const at = (start: string, end: string, changed: number) =>
    makePlan({
      events: [
        makeEvent('Dentist', '2026-03-05', {
          ...{ start, end, sourceId: localCalendarId },
          syncedAt: `2026-03-0${changed}T10:00:00.000Z`,
        }),
      ],
    });
  const [base, longer, moved] = [at('10:00', '11:00', 1), at('10:00', '12:00', 3), at('14:00', '15:00', 2)];
  for (const merged of [mergeFromBase(base, longer, moved), mergeFromBase(base, moved, longer)]) {
    expect(merged.events).toMatchObject([{ start: '10:00', end: '12:00' }]);
  }
});

test('deleting a task also removes its Google task, even if that was not known yet where the task was deleted', () => {
  const plan = (...fields: Partial<Task>[]) =>
    makePlan({ tasks: fields.map((each) => makeTask('Milk', each)) });
  const linked = plan({ gtaskId: 'g-1', gtaskList: 'G' });
  const gone = [expect.objectContaining({ id: 'g-1', list: 'G', why: 'deleted', task: 't-milk' })];
  expect(mergeFromBase(plan({}), plan(), linked)).toMatchObject({ tasks: [], gtaskGone: gone });
  expect(mergeFromBase(plan({}), linked, plan())).toMatchObject({ tasks: [], gtaskGone: gone });
  // Whoever knew of the Google task has already decided about it.
  expect(mergeFromBase(linked, plan(), linked).gtaskGone ?? []).toEqual([]);
});

test('a Google task that one side has made in place of another is no copy when the other side changes the task', () => {
  const plan = (fields: Partial<Task>) => makePlan({ tasks: [makeTask('Milk', fields)] });
  const before = { gtaskId: 'g-1', gtaskList: 'G' };
  const moved = plan({ gtaskId: 'h-1', gtaskList: 'H' });
  const changed = plan({ ...before, note: 'Fresh', updatedAt: '2026-03-02' });
  const merged = mergeFromBase(plan(before), moved, changed);
  expect(merged.tasks).toMatchObject([{ gtaskId: 'h-1', note: 'Fresh' }]);
  expect(merged.gtaskGone ?? []).toEqual([]);
});

test('a change that others made on a share, and that either side has taken in, does not count as new after the merge', () => {
  const heard = (rev: number, updatedAt: string) =>
    makePlan({ tasks: [{ ...makeTask('Tickets'), sharedSeen: { trip: rev }, updatedAt }] });
  const [earlier, later] = ['2026-03-03T08:00:00.000Z', '2026-03-03T09:00:00.000Z'];
  const merged = mergeFromBase(heard(1, earlier), heard(3, earlier), heard(2, later));
  expect(merged.tasks[0]?.sharedSeen).toEqual({ trip: 3 });
});

test('what others write on a share does not bring back what its owner has deleted on another device', () => {
  const page = (rev: number, body: string, updatedAt: string) =>
    makePlan({ notes: [{ ...makeNote('Songs', { body }), sharedSeen: { choir: rev }, updatedAt }] });
  const base = page(1, 'One', '2026-03-03T08:00:00.000Z');
  const store = new PlanStore(structuredClone(base), { save: async () => {} });
  store.deleteNote('n-songs');
  const heard = page(2, 'One two', new Date(Date.now() + hour).toISOString());
  for (const merged of [mergeFromBase(base, store.data, heard), mergeFromBase(base, heard, store.data)]) {
    expect(merged.notes).toEqual([]);
    expect(merged.trash).toMatchObject([{ changes: [{ before: { body: 'One two' } }] }]);
  }
});

test('a task that was ticked where its last move was not known yet stays in the column that it was moved to', () => {
  const at = (hour: number) => `2026-03-03T0${hour}:00:00.000Z`;
  const plan = (changes: Partial<Task>) => makePlan({ tasks: [makeTask('Tickets', changes)] });
  const [base, ticked, moved] = [
    plan({ laneId: 'ln-1' }),
    plan({ laneId: 'ln-2', status: 'done', fieldAt: { laneId: at(1), status: at(3) } }),
    plan({ laneId: 'ln-3', fieldAt: { laneId: at(2) } }),
  ];
  for (const merged of [mergeFromBase(base, ticked, moved), mergeFromBase(base, moved, ticked)]) {
    expect(merged.tasks).toMatchObject([{ laneId: 'ln-3', status: 'done' }]);
  }
});
