import { beforeEach, describe, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import {
  makeGoal,
  makeHabit,
  makeList,
  makeNote,
  makePillar,
  makePlan,
  makeProject,
  makeTask,
} from '#kit/plans.ts';
import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';
import type { ViewPlacement } from '#plan/document/settings-types.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { evaluateFeed, type FeedOptions, feedWouldShow } from './feed.ts';
import { feedBoardOf, feedDayOf, feedNewItemDefaults } from './feed-defaults.ts';
import { feedItemTitle, taskItem } from './feed-item.ts';
import { defaultFeedSpec, type FeedSpec, normalizeFeedSpec, repairFeedSpec } from './feed-spec.ts';

const day = '2026-03-10';
beforeEach(() => setClock(`${day}T12:00:00Z`));

const asks = (field: string, op: string, value: RuleCondition['value'] = null): RuleCondition => ({
  id: 'c',
  field,
  op,
  value,
});
const all = (...rules: (RuleCondition | RuleGroup)[]): RuleGroup => ({ id: 'root', match: 'all', rules });
const spec = (fields: Partial<FeedSpec> = {}): FeedSpec => ({
  ...defaultFeedSpec(),
  group: 'none',
  sort: 'manual',
  ...fields,
});

const withoutQuiet: ViewPlacement = { mode: 'out', ids: ['l-quiet'] };
const plan = makePlan({
  settings: { placeLists: { tasks: withoutQuiet, today: withoutQuiet } },
  pillars: [makePillar('Work', { order: 2 }), makePillar('Health', { order: 1 })],
  goals: [makeGoal('Run', { pillarId: 'p-health' }), makeGoal('Old', { archivedAt: '2026-01-01T00:00:00Z' })],
  projects: [makeProject('Shed')],
  lists: [
    makeList('Inbox', { isInbox: true, isDefault: true }),
    makeList('Errands', { order: 1 }),
    makeList('Away', { archivedAt: '2026-01-01T00:00:00Z' }),
    makeList('Dreams', { someday: true }),
    makeList('Secret', { secluded: true }),
    makeList('Quiet'),
    makeList('Shed', { projectId: 'pr-shed', isDefault: true }),
  ],
  tasks: [
    makeTask('late', { order: 1, scheduledFor: '2026-03-01' }),
    makeTask('errand', { order: 2, listId: 'l-errands', scheduledFor: '2026-03-14', tags: ['town'] }),
    makeTask('run', { order: 3, goalId: 'g-run', tags: ['town', 'sport'] }),
    makeTask('pinned', { order: 9, starred: true }),
    makeTask('ticked', { order: 0, status: 'done', doneAt: `${day}T08:00:00Z`, starred: true }),
    makeTask('gone', { status: 'released' }),
    makeTask('away', { listId: 'l-away' }),
    makeTask('dream', { listId: 'l-dreams' }),
    makeTask('secret', { listId: 'l-secret', scheduledFor: day }),
    makeTask('quiet', { listId: 'l-quiet', scheduledFor: day }),
    makeTask('shed', { listId: 'l-shed' }),
  ],
  notes: [
    makeNote('idea', { pinned: true, starred: true }),
    makeNote('', { notebookId: 'nb' }),
    makeNote('plain', { tags: ['town', 'sport'] }),
  ],
  habits: [makeHabit('walk', { at: '07:00', pinned: true }), makeHabit('past', { status: 'graduated' })],
});

function said(asked: FeedSpec, options?: FeedOptions): string {
  const { columns } = evaluateFeed(plan, asked, options);
  return columns
    .map(({ label, items }) => `${label}: ${items.map(feedItemTitle).join(' ')}`.trim())
    .join(' | ');
}

describe('what a Feed Box pulls', () => {
  test.each<[string, Partial<FeedSpec>, FeedOptions, string]>([
    ['open tasks of open boards', {}, {}, 'pinned late errand run'],
    ['closed boards too, when asked', { putAway: true }, {}, 'pinned away shed late errand run'],
    [
      'done tasks as long as they stay in sight',
      {},
      { done: { show: true, keep: 'day' } },
      'pinned late errand run ticked',
    ],
    ['done tasks when the rules ask for them', { rules: all(asks('status', 'is', ['done'])) }, {}, 'ticked'],
    [
      'Someday and secluded lists when the rules name them',
      { rules: all(asks('board', 'is', ['l-dreams', 'l-secret'])) },
      {},
      'dream secret',
    ],
    [
      'planned tasks of lists that All tasks leaves out when days are asked for, but not of secluded ones',
      { rules: all(asks('day', 'within', 'today')) },
      {},
      'quiet',
    ],
    [
      'no such task on a page that keeps lists out',
      { rules: all(asks('day', 'within', 'today')) },
      { place: 'today' },
      '',
    ],
    [
      'what the lens of the page lets through',
      {},
      { wrap: { lists: ['l-errands', 'l-dreams'] } },
      'dream errand',
    ],
    [
      'all the same under a lens that narrows nothing',
      {},
      { wrap: {}, done: { show: true, keep: 'day' } },
      'pinned late errand run ticked',
    ],
    ['only the sources that are on', { pullFrom: { board: false } }, {}, ''],
    ['notes and tracked habits, pinned ones first', { kinds: ['note', 'habit'] }, {}, 'idea walk plain'],
    [
      'pinned notes first whatever was chosen',
      { kinds: ['task', 'note'], pinnedFirst: false },
      {},
      'idea plain late errand run pinned',
    ],
    [
      'other habits when the rules ask for them',
      { kinds: ['habit'], rules: all(asks('habitStatus', 'is', ['graduated'])) },
      {},
      'past',
    ],
    ['goals of every category', { kinds: ['vision'] }, {}, 'Run'],
    ['goals with a pillar as such', { kinds: ['vision'], pullFrom: { nowhere: false } }, {}, 'Run'],
  ])('%s', (_what, fields, options, expected) => {
    expect(said(spec(fields), options)).toBe(`: ${expected}`.trim());
  });

  test('items on an open list whatever the state of their goal, other tasks if it is active, and habits until it is archived', () => {
    const goals = [
      makeGoal('Run'),
      makeGoal('Row', { status: 'maintaining' }),
      makeGoal('Sail', { status: 'dormant' }),
      makeGoal('Fly', { status: 'achieved' }),
      makeGoal('Ski', { archivedAt: '2026-01-01T00:00:00Z' }),
    ];
    const lists = [
      makeList('Errands'),
      makeList('Dreams', { someday: true }),
      makeList('Sail', { isDefault: true, goalId: 'g-sail' }),
    ];
    const served = ['g-run', 'g-sail', 'g-fly'].flatMap((goalId) =>
      lists.map(({ id: listId }) => makeTask(`${goalId} ${listId}`, { goalId, listId, scheduledFor: day })),
    );
    lists.push(makeList('Row', { isDefault: true, goalId: 'g-row' }));
    served.push(makeTask('scull', { listId: 'l-row', scheduledFor: day }));
    const habits = [
      makeHabit('jog', { goalId: 'g-run' }),
      makeHabit('tack', { goalId: 'g-sail' }),
      makeHabit('flap', { goalId: 'g-fly' }),
      makeHabit('wax', { goalId: 'g-ski' }),
      makeHabit('paint', { projectId: 'pr-shed' }),
    ];
    const { columns } = evaluateFeed(
      makePlan({ goals, lists, tasks: served, habits, projects: [makeProject('Shed')] }),
      spec({ kinds: ['task', 'habit'] }),
    );
    expect(columns[0]?.items.map(feedItemTitle).sort()).toEqual([
      'flap',
      'g-fly l-errands',
      'g-run l-errands',
      'g-sail l-errands',
      'jog',
      'paint',
      'scull',
      'tack',
    ]);
  });

  test('items of the current space, and of lists that the page asks for', () => {
    const spaced = makePlan({
      spaces: [{ id: 'sp-work', name: 'Work', hue: 0, order: 0, createdAt: '' }],
      lists: [makeList('Job', { spaceId: 'sp-work' }), makeList('Inbox')],
      tasks: [makeTask('report', { listId: 'l-job' }), makeTask('mop')],
    });
    expect(evaluateFeed(spaced, spec()).total).toBe(2);
    if (setCurrentSpace(spaced, 'sp-work') !== 'sp-work') throw new Error('spaces are off');
    try {
      expect(evaluateFeed(spaced, spec()).total).toBe(1);
      expect(evaluateFeed(spaced, spec(), { wrap: { lists: ['l-inbox', 'l-job'] } }).total).toBe(2);
    } finally {
      setCurrentSpace(spaced, 'all');
    }
  });

  test('no more than its limit, but all of them are counted', () => {
    expect(evaluateFeed(plan, spec({ limit: 2 }))).toMatchObject({ total: 4, shown: 2, openOnly: true });
    expect(evaluateFeed(plan, spec({ limit: 0 }))).toMatchObject({ total: 4, shown: 4 });
  });
});

test('whether a box would show an item depends on its kind, its state, the rules and the lens', () => {
  const away = taskItem(makeTask('away', { listId: 'l-away', pillarId: 'p-work' }));
  expect(feedWouldShow(plan, spec(), away)).toBe(true);
  expect(feedWouldShow(plan, spec({ kinds: ['note'] }), away)).toBe(false);
  expect(feedWouldShow(plan, spec(), away, { wrap: { pillars: ['p-health'] } })).toBe(false);
  expect(feedWouldShow(plan, spec({ rules: all(asks('pinned', 'yes')) }), away)).toBe(false);
  expect(feedWouldShow(plan, spec(), taskItem(makeTask('a', { status: 'done' })))).toBe(false);
});

test.each<[string, boolean, string]>([
  ['manual', false, 'late errand run pinned'],
  ['manual', true, 'pinned run errand late'],
  ['starred', false, 'pinned late errand run'],
  ['time', false, 'late errand run pinned'],
  ['title', false, 'errand late pinned run'],
  ['nonsense', false, 'late errand run pinned'],
])('tasks in a box by %s, descending %s', (sort, desc, expected) => {
  expect(said(spec({ sort, desc, pinnedFirst: false }))).toBe(`: ${expected}`);
});

test('the newest item comes first; one with only a day counts as added at its end, and one without a date is last', () => {
  const added = makePlan({
    habits: [makeHabit('habit', { createdAt: '2026-03-02' })],
    notes: [
      makeNote('undated', { createdAt: '' }),
      makeNote('evening', { createdAt: '2026-03-02T20:00:00.000Z' }),
      makeNote('next', { createdAt: '2026-03-03T01:00:00.000Z' }),
    ],
  });
  const { columns } = evaluateFeed(added, spec({ kinds: ['note', 'habit'], sort: 'added' }));
  expect(columns[0]?.items.map(feedItemTitle)).toEqual(['next', 'habit', 'evening', 'undated']);
});

test.each<[Partial<FeedSpec>, string]>([
  [{ group: 'board' }, 'Run: run | Inbox: pinned late | Errands: errand'],
  [{ group: 'board', groupOrder: 'az' }, 'Errands: errand | Inbox: pinned late | Run: run'],
  [{ group: 'board', groupOrder: 'count' }, 'Inbox: pinned late | Run: run | Errands: errand'],
  [{ group: 'board', groupOrder: 'time' }, 'Inbox: pinned late | Errands: errand | Run: run'],
  [{ group: 'pillar' }, 'Health: run | No pillar: pinned late errand'],
  [{ group: 'day' }, 'Overdue: late | Today: | This week: errand | Later: | No date: pinned run'],
  [{ group: 'columns' }, 'Overdue: late | Today: | Upcoming: errand | Unscheduled: pinned run'],
  [
    { group: 'columns', cols: [{ id: 'a', name: 'Late', rule: 'overdue' }] },
    "Late: late | Doesn't fit: pinned errand run",
  ],
  [
    {
      group: 'columns',
      cols: [
        { id: 'a', name: 'Late', rule: 'overdue' },
        { id: 'b', name: 'Rest', rule: 'default' },
      ],
    },
    'Late: late | Rest: pinned errand run',
  ],
  [{ group: 'starred' }, 'Priority Pin: pinned | Everything else: late errand run'],
  [{ group: 'tag', kinds: ['note'] }, 'sport: plain | town: plain | Untagged: idea'],
  [{ group: 'type', kinds: ['note', 'habit'] }, 'Habits: walk | Notes: idea plain'],
  [
    { group: 'timeOfDay', kinds: ['note', 'habit'] },
    'Unscheduled: idea plain | Morning: walk | Afternoon: | Evening:',
  ],
])('the columns of a box with %j', (fields, expected) => {
  expect(said(spec(fields))).toBe(expected);
});

test('columns for items without a fitting value come last and take no drops', () => {
  const found = makePlan({
    lists: [makeList('Inbox')],
    tasks: [makeTask('a', { pillarId: 'p-gone' }), makeTask('b'), makeTask('c', { pillarId: 'p-work' })],
    pillars: [makePillar('Work')],
  });
  const columnsBy = (group: string) =>
    evaluateFeed(
      found,
      spec({
        group,
        cols: [
          { id: 'o', name: 'o', rule: 'overdue' },
          { id: 't', name: 't', rule: 'today' },
        ],
      }),
    ).columns.map(({ key, droppable }) => [key, droppable]);
  expect(columnsBy('pillar')).toEqual([
    ['p-work', true],
    ['~', false],
    ['~gone', false],
  ]);
  expect(columnsBy('columns')).toEqual([
    ['o', false],
    ['t', true],
    ['~nofit', false],
  ]);
  expect(columnsBy('day').filter(([, droppable]) => !droppable)).toEqual([['overdue', false]]);
});

describe('a stored spec', () => {
  test.each<[Partial<FeedSpec>, Partial<FeedSpec>, string[]]>([
    [{ kinds: ['note'], group: 'day' }, { group: 'board' }, ['grouping is now by list']],
    [
      { kinds: ['vision'], group: 'day', sort: 'estimate' },
      { group: 'pillar', sort: 'manual' },
      ['grouping is now by pillar', 'sorting is back to the order you set'],
    ],
    [{ kinds: ['task', 'note'], group: 'boardOnly' }, { group: 'boardOnly' }, []],
    [
      { kinds: [], sort: 'day', split: 'impact', group: 'board' },
      { kinds: ['task'], sort: 'time', split: 'impact' },
      [],
    ],
    [{ split: 'pillar', group: 'pillar' }, { group: 'pillar' }, ['the split was taken off']],
    [{ split: 'pillar', group: 'none' }, { group: 'none' }, ['the split was taken off']],
  ])('%j is repaired', (fields, expected, changed) => {
    const repaired = repairFeedSpec(spec(fields));
    expect(repaired.spec).toMatchObject(expected);
    expect('split' in repaired.spec).toBe('split' in expected);
    expect(repaired.changed).toEqual(changed);
  });

  test('is read with its defaults, and without invalid values', () => {
    expect(normalizeFeedSpec({})).toEqual(defaultFeedSpec());
    const filter = all(asks('pinned', 'yes'));
    const stored = {
      kinds: ['task', 'mood'],
      rules: 'none',
      limit: '5',
      desc: 1,
      shape: 'cloud',
      pinnedFirst: false,
      split: 'none',
      splitStyle: 'lanes',
      seqs: { board: ['a', 4], tag: [] },
      cols: [
        { id: 'a', rule: 'later' },
        { id: 'b', name: 'Mine', rule: 'filter', filter },
        { id: 'c', rule: 'mood' },
        { rule: 'today' },
        null,
      ],
    };
    expect(normalizeFeedSpec({ feed: stored })).toEqual({
      ...defaultFeedSpec(),
      desc: true,
      pinnedFirst: false,
      seqs: { board: ['a'] },
      cols: [
        { id: 'a', name: 'Due later', rule: 'later' },
        { id: 'b', name: 'Mine', rule: 'filter', filter },
      ],
    });
  });
});

describe('items made inside a Feed Box', () => {
  test('start with what its rules require of every item', () => {
    const rules = all(
      asks('day', 'within', 'nextWeek'),
      asks('deadline', 'within', 'thisMonth'),
      asks('pinned', 'yes'),
      all(
        asks('pillar', 'is', ['p-work']),
        asks('tag', 'is', ['town']),
        asks('stage', 'is', ['stage-active']),
      ),
      asks('visionStage', 'is', ['dream']),
      asks('type', 'is', ['waiting', 'action']),
      { id: 'g', match: 'any', rules: [asks('context', 'is', ['work'])] },
      { ...all(asks('shortlisted', 'yes')), not: true },
    );
    expect(feedNewItemDefaults({ rules }, day)).toEqual({
      task: {
        scheduledFor: '2026-03-16',
        deadline: day,
        starred: true,
        pillarId: 'p-work',
        pillarIds: ['p-work'],
        tags: ['town'],
      },
      note: { pinned: true, pillarId: 'p-work', pillarIds: ['p-work'], tags: ['town'] },
      habit: { pillarId: 'p-work', tags: ['town'] },
      vision: { pillarId: 'p-work', tags: ['town'], status: 'dormant' },
      stageId: 'stage-active',
    });
  });

  test.each<[RuleCondition, string | null | undefined]>([
    [asks('day', 'within', 'thisWeek'), day],
    [asks('day', 'within', 'past'), undefined],
    [asks('day', 'within', 'nonsense'), undefined],
    [asks('day', 'after', 'tomorrow'), undefined],
    [asks('day', 'undated'), null],
  ])('are planned by %j', (condition, expected) => {
    expect(feedNewItemDefaults({ rules: all(condition) }, day).task.scheduledFor).toBe(expected);
  });

  test('go to its one board and its one day, when there is just one', () => {
    const lists = (...ids: string[]) => asks('board', 'is', ids);
    expect(feedBoardOf({ rules: all(lists('l-a', '*any-board'), all(lists('l-a'))) })).toBe('l-a');
    expect(feedBoardOf({ rules: all(lists('l-a'), lists('l-b')) })).toBeNull();
    expect(feedBoardOf({ rules: { ...all(lists('l-a')), match: 'any' } })).toBeNull();
    expect(
      feedDayOf({ rules: all(asks('day', 'within', 'thisWeek'), asks('day', 'within', 'tomorrow')) }, day),
    ).toBe('2026-03-11');
    expect(feedDayOf({ rules: all(all(asks('day', 'within', 'today'))) }, day)).toBeNull();
  });
});
