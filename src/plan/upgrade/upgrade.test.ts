import fc from 'fast-check';
import { beforeEach, describe, expect, test } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { setClock, setDeviceZone } from '#kit/clock.ts';
import { type OlderPlan, olderShapes } from '#kit/older-plans.ts';
import { makeGoal, makeList, makeNote, makePillar, makePlan, makeProject, makeTask } from '#kit/plans.ts';
import { emptyPlan, planIsEmpty } from '#plan/document/empty-plan.ts';
import { defaultNotepadIds, onboardingTasks, sampleHabit } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { newPlan, upgradePlan } from './upgrade.ts';

const today = '2026-03-04';
beforeEach(() => setClock(`${today}T10:00:00.000Z`));

const upgraded = (plan?: OlderPlan) =>
  plan ? upgradePlan(structuredClone(plan) as PlanDocument) : newPlan();

test('a new plan starts with an Inbox, samples to try, a notebook, reviews and quiet nights', () => {
  buildConfig.serverParts = ['none'];
  const elsewhere = upgraded().tasks.map(({ title }) => title);
  expect(elsewhere).toEqual(['Add your first task', 'Learn about and create pillars']);
  Object.assign(buildConfig, { googleClientId: 'here', serverParts: [] });
  const plan = upgraded();
  buildConfig.googleClientId = '';
  const [inbox] = plan.lists ?? [];
  expect(inbox).toMatchObject({ name: 'Inbox', isInbox: true, isDefault: true });
  expect(plan.tasks.map(({ id, order }) => [id, order])).toEqual(onboardingTasks.map(({ id }, i) => [id, i]));
  expect(plan.tasks.map((task) => task.starred)).toEqual([true, true, undefined, undefined]);
  for (const task of plan.tasks) expect(task).toMatchObject({ listId: inbox?.id, scheduledFor: today });
  expect(plan.habits).toMatchObject([{ id: sampleHabit.id, recurrence: { days: [0, 1, 2, 3, 4, 5, 6] } }]);
  expect(plan.notepads).toMatchObject([{ name: 'Default Notebook', sections: [{ name: 'Notes' }] }]);
  expect(plan.notes.map((note) => [note.title, note.notebookId])).toEqual([
    ['Today', defaultNotepadIds.notebook],
    ['Week’s Notes', defaultNotepadIds.notebook],
  ]);
  expect(plan.settings.hiddenViews).toEqual([
    'tags',
    'released',
    'blocks',
    'dailyplan',
    'looseends',
    'someday',
  ]);
  expect(plan.settings.autoHidden).toEqual(['tags', 'released']);
  expect(plan.recaps).toHaveLength(3);
  expect(plan.timeBlocks).toMatchObject([{ dns: true }]);
  expect(plan.version).toBe(26);
  expect(planIsEmpty(plan)).toBe(true);
});

test('a plan that holds anything gets no samples, and keeps its pages in sight', () => {
  const plan = upgraded({ ...emptyPlan(), notes: [makeNote('Mine')] });
  expect(plan.tasks).toEqual([]);
  expect(plan.settings.autoHidden).toEqual([]);
  expect(plan.notepads).toHaveLength(1);
});

test('a plan in which most is missing becomes a complete one', () => {
  expect(Object.keys(upgraded({ pillars: [] })).toSorted()).toEqual(Object.keys(upgraded()).toSorted());
  expect(upgraded({ pillars: [], settings: { shortlistSize: 5 } }).settings).toMatchObject({
    shortlistSize: 5,
    workDays: [1, 2, 3, 4, 5],
  });
});

test.each(olderShapes)('$name', ({ plan, read, gives }) => {
  expect(read(upgraded({ ...emptyPlan(), ...plan }))).toEqual(gives);
});

/** Several older plans in one: their records side by side, their settings combined key by key. */
function joined(plans: readonly OlderPlan[]): OlderPlan {
  const all: Record<string, unknown> = { ...emptyPlan() };
  for (const [key, value] of structuredClone(plans).flatMap((plan) => Object.entries(plan))) {
    all[key] = Array.isArray(value)
      ? [...((all[key] as unknown[]) ?? []), ...value]
      : { ...(all[key] as object), ...(value as object) };
  }
  return all as OlderPlan;
}

describe('any mixture of older shapes', () => {
  const marks = Object.entries(upgraded().settings).filter(([, value]) => value === true);
  // A plan may already have had any of the steps that run only once.
  const hadBefore = fc.subarray(marks).map((had) => ({ settings: Object.fromEntries(had) }));
  const mixtures = fc
    .tuple(fc.subarray(olderShapes.map(({ plan }) => plan)), hadBefore)
    .map(([plans, had]) => joined([...plans, had]));
  // A pencil marks what a person wrote in these older plans.
  const written = (plan: object) => new Set(JSON.stringify(plan).match(/✎\w+/g));

  test('stays the same when it is upgraded again, and loses nothing that was written', () => {
    fc.assert(
      fc.property(mixtures, (older) => {
        const plan = upgraded(older);
        expect([...written(older)].filter((text) => !written(plan).has(text))).toEqual([]);
        const lists = new Set(plan.lists?.map(({ id }) => id));
        expect(plan.tasks.filter((task) => !lists.has(task.listId))).toEqual([]);

        const text = JSON.stringify(plan);
        setClock(`${today}T22:00:00.000Z`);
        expect(JSON.stringify(upgradePlan(JSON.parse(text)))).toBe(text);
      }),
      { numRuns: 300 },
    );
  });
});

test('what the person changed after the upgrade stays changed', () => {
  const plan = upgraded();
  const weekly = plan.recaps?.find(({ name }) => name === 'Weekly reset');
  if (weekly) weekly.steps = weekly.steps.filter(({ scope }) => scope !== 'pillars');
  Object.assign(plan.settings, { timeZone: 'Asia/Tokyo', hiddenViews: [] });
  plan.tasks = [];
  plan.habits = [];
  plan.notepads = [];
  plan.notes = [];
  const before = structuredClone(plan);
  expect(upgradePlan(plan)).toEqual(before);
});

test('devices in different places agree on a time zone for a plan without one', () => {
  const plan = upgraded();
  const openIn = (zone: string, stored: PlanDocument) => {
    setDeviceZone(zone);
    return upgraded(stored as OlderPlan);
  };
  const without = { ...plan, settings: { ...plan.settings, timeZone: null } };
  const home = openIn('Europe/Lisbon', without);
  const away = openIn('Asia/Singapore', without);
  const merged = mergeFromBase(openIn('Asia/Singapore', without), away, home);
  expect(openIn('Asia/Singapore', merged).settings.timeZone).toBe('Europe/Lisbon');
  expect(openIn('Europe/Lisbon', merged).settings.timeZone).toBe('Europe/Lisbon');
});

describe('pillars inside others', () => {
  const child = { ...makePillar('Running', { order: 2 }), parentId: 'p-sport' };
  const plan = () =>
    upgraded({
      ...makePlan({
        pillars: [
          makePillar('Health', { order: 3, goingWell: 'Sleep', tags: ['body'] }),
          { ...makePillar('Sport', { order: 1 }), parentId: 'p-health' },
          { ...child, goingWell: 'Twice a week', tags: ['outside', 'body'] },
          { ...makePillar('Lost', { order: 0 }), parentId: 'p-gone' },
        ] as PlanDocument['pillars'],
        tasks: [
          makeTask('Run', { pillarId: 'p-running', pillarIds: ['p-running', 'p-health'] }),
          makeTask('See p-running and p-running-2'),
        ],
        tombs: { 'p-running': '2026-03-01T00:00:00.000Z' },
      }),
      reviewedAt: { 'p-sport': '2026-01-01', 'p-running': '2026-01-02' },
    });

  test('are merged into the topmost one above them, with everything in them', () => {
    const { pillars, tasks, reviewedAt } = plan();
    expect(pillars).toMatchObject([
      { id: 'p-health', order: 1, goingWell: 'Sleep\nRunning: Twice a week', tags: ['body', 'outside'] },
      { id: 'p-lost', order: 0 },
    ]);
    expect(tasks[0]).toMatchObject({ pillarId: 'p-health', pillarIds: ['p-health'] });
    expect(tasks[1]?.title).toBe('See p-health and p-running-2');
    expect(reviewedAt).toEqual({ 'p-health': '2026-01-01' });
  });

  test('do not bury the one that replaces them', () => {
    expect(Object.keys(plan().tombs ?? {})).toEqual(['p-running']);
  });
});

test('hidden lists are removed, except that of a project without a goal, which becomes an ordinary one', () => {
  const hidden = (name: string, fields: Parameters<typeof makeList>[1]) =>
    makeList(name, { isDefault: true, ...fields });
  const plan = upgraded(
    makePlan({
      goals: [makeGoal('Marathon')],
      projects: [
        makeProject('Training', { goalId: 'g-marathon' }),
        makeProject('Loft'),
        makeProject('Cellar', { archivedAt: '2026-01-05T10:00:00.000Z' }),
        makeProject('Boat'),
      ],
      lists: [
        hidden('Health', { pillarId: 'p-health' }),
        hidden('Marathon', { goalId: 'g-marathon' }),
        hidden('Training', { projectId: 'pr-training' }),
        hidden('Attic', { projectId: 'pr-loft' }),
        hidden('Cellar', { projectId: 'pr-cellar' }),
        hidden('Boat', { projectId: 'pr-boat' }),
        makeList('Inbox', { isInbox: true, isDefault: true, pillarId: 'p-health' }),
      ],
      tasks: [
        makeTask('Stretch', { listId: 'l-health' }),
        makeTask('Run', { listId: 'l-marathon' }),
        makeTask('Plan', { listId: 'l-training' }),
        makeTask('Sweep', { listId: 'l-attic' }),
      ],
      notes: [
        makeNote('Shoes', { attachedToType: 'list', attachedToId: 'l-marathon' }),
        makeNote('Wine', { attachedToType: 'project', attachedToId: 'pr-cellar' }),
      ],
    }),
  );
  expect(plan.tasks).toMatchObject([
    { listId: 'l-inbox', goalId: null, pillarIds: ['p-health'] },
    { listId: 'l-inbox', goalId: 'g-marathon' },
    { listId: 'l-inbox', goalId: 'g-marathon' },
    { listId: 'l-attic', goalId: null },
  ]);
  expect(plan.notes.slice(0, 2)).toMatchObject([
    { attachedToType: 'goal', attachedToId: 'g-marathon' },
    { attachedToType: 'list', attachedToId: 'l-cellar' },
  ]);
  const shown = (archived: boolean) => listBoards(plan, { archived }).map(({ name }) => name);
  expect([shown(false), shown(true)]).toEqual([['Marathon', 'Inbox', 'Loft'], ['Cellar']]);
  expect(plan.lists.map(({ id }) => id)).toEqual(['l-attic', 'l-cellar', 'l-boat', 'l-inbox']);
  expect(plan.projects).toHaveLength(4);
});
