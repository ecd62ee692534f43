/*
 * Lists pairs of an older plan and the result expected from its upgrade, as data for tests. For
 * each case, a test has to upgrade the plan, pass the result to read and compare what comes back
 * with gives. The small builders above the list make blocks, layouts and rules, and the lookups
 * find blocks and notes in the upgraded plan. Nothing here runs the upgrade itself.
 */
import type { DayKey } from '#foundation/basic-types.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { makeEvent, makeGoal, makeHabit, makeList, makeNote, makePillar, makeTask } from './plans.ts';

/** A plan as an earlier version stored it. */
export type OlderPlan = Partial<Record<keyof PlanDocument, unknown>> & { settings?: Partial<PlanSettings> };

/** Something that earlier versions stored in another way, and what the upgrade turns it into. */
export interface OlderShape {
  name: string;
  /**
   * Members have the type unknown, so that shapes which the present types refuse can be written
   * down. The settings are the exception: they are checked against the present type.
   */
  plan: OlderPlan;
  /**
   * Takes out of the upgraded plan just what the case is about, in the same order as in gives.
   * Other changes to the plan do not disturb the case.
   */
  read(plan: PlanDocument): unknown;
  gives: unknown;
}

/**
 * The config is copied one level deep. Objects inside it, such as a feed with its rules, are still
 * those of the caller.
 */
const box = (id: string, kind: string, config: object = {}, title = ''): Block => ({
  id,
  kind,
  title,
  config: { ...config },
});

/** A layout with a row for each list of blocks. Each block has a column of its own. */
const layout = (id: string, target: string | undefined, ...rows: Block[][]): Dashboard => ({
  id,
  name: '',
  ...(target && { target }),
  order: 0,
  rows: rows.map((blocks, row) => ({
    id: `${id}-${row}`,
    height: 0,
    columns: blocks.map((block) => ({ id: `${block.id}-column`, blocks: [block] })),
  })),
});

/**
 * Gives the blocks in reading order: by row, then by column, then from top to bottom. Blocks
 * inside the config of another block, as in tabs, are not found. An unknown id gives an empty
 * list.
 */
const blocksOf = (plan: PlanDocument, id: string): Block[] =>
  plan.dashboards
    .filter((each) => each.id === id)
    .flatMap(({ rows }) => rows.flatMap((row) => row.columns.flatMap((column) => column.blocks))) ?? [];

/**
 * Searches the layouts in their order and takes the first block with this id, so a block needs an
 * id that no other layout of the plan uses. Without such a block the result is undefined.
 */
const configOf = (plan: PlanDocument, id: string) =>
  plan.dashboards.flatMap((each) => blocksOf(plan, each.id)).find((block) => block.id === id)?.config;

/**
 * The id may be unknown because it comes from the config of a block. If the block names no note,
 * undefined is looked for and no note is found.
 */
const noteOf = (plan: PlanDocument, id: unknown) => plan.notes.find((note) => note.id === id);

/** A task that repeats every day. */
const daily = (title: string, scheduledFor: DayKey, fields: Partial<Task>) =>
  makeTask(title, { scheduledFor, repeat: { unit: 'day', n: 1, from: 'scheduled' }, ...fields });

const day = (value: string, id = 'c1') => ({ id, field: 'day', op: 'within', value });
/**
 * Groups can be nested: rules(rules(day('today'))) is a group with one group in it, which holds
 * one condition. Both groups get the id "root".
 */
const rules = (...all: object[]) => ({ id: 'root', match: 'all', rules: all });

/** Every older shape that the upgrade can still meet. A pencil marks what a person wrote. */
export const olderShapes: readonly OlderShape[] = [
  {
    name: 'a decision whose list is gone becomes an action in the Inbox',
    plan: {
      tasks: [{ ...makeTask('✎choose'), kind: 'decision', listId: 'l-gone', decision: { why: '✎because' } }],
    },
    // The Inbox is found through the list that the task has after the upgrade. So the case needs
    // no fixed id for it, and it fails if the task still points to the missing list.
    read: ({ tasks: [task], lists }) => [
      task?.kind,
      task?.decision?.why,
      lists.find((list) => list.id === task?.listId)?.isInbox,
    ],
    gives: ['action', '✎because', true],
  },
  {
    name: 'habits get a rule from their number of times a week',
    plan: {
      habits: [
        { ...makeHabit('Never'), recurrence: undefined, timesPerWeek: 0 },
        { ...makeHabit('Always'), recurrence: undefined, timesPerWeek: 9 },
        { ...makeHabit('Often'), recurrence: { kind: 'quota', timesPerWeek: 3 } },
      ],
    },
    // The number of times has to end up between 1 and 7. Never has 0 and gets once a week; Always
    // has 9, more than a week has days, and gets the fixed days 0 to 6. Often already has a rule,
    // whose timesPerWeek of 3 becomes times with per.
    read: ({ habits }) => habits.filter(({ label }) => /^(N|A|Of)/.test(label)).map((h) => h.recurrence),
    gives: [
      { kind: 'quota', times: 1, per: 'week' },
      { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] },
      { kind: 'quota', times: 3, per: 'week' },
    ],
  },
  {
    name: 'the times of reviews lose what undoing has left among them',
    plan: {
      reviewedAt: { 't-run': '2026-01-02T10:00:00Z', 't-run@2026-01-03T10:00:00Z': '2026-01-01T10:00:00Z' },
    },
    // The second key is the id of the first with "@" and a time behind it, and it has to go. Only
    // the keys are compared, not the times.
    read: ({ reviewedAt }) => Object.keys(reviewedAt),
    gives: ['t-run'],
  },
  {
    name: 'marks become entries, once a day, and a habit begins with its first one',
    plan: {
      habits: [makeHabit('Stretch', { createdAt: '2025-06-02' })],
      habitEntries: [{ habitId: 'hb-stretch', date: '2025-06-03', state: 'partial' }],
      habitMarks: ['2025-06-03', '2025-06-01', '2025-06-01'].map((date) => ({ habitId: 'hb-stretch', date })),
    },
    // Three marks give one new entry. The 3rd of June already has an entry, whose "partial" must
    // not turn into "done", and the 1st is marked twice. Because the 1st is earlier than the
    // creation date of the 2nd, the habit now begins on the 1st.
    read: ({ habits, habitMarks, habitEntries }) => [
      habits.find(({ label }) => label === 'Stretch')?.createdAt,
      habitMarks,
      habitEntries,
    ],
    gives: [
      '2025-06-01',
      [],
      [
        { habitId: 'hb-stretch', date: '2025-06-03', state: 'partial' },
        { habitId: 'hb-stretch', date: '2025-06-01', state: 'done' },
      ],
    ],
  },
  {
    name: 'tasks and goals had other words, and some that are gone',
    plan: {
      tasks: [{ ...makeTask('Old words'), priority: 'high', work: true, notify: true }],
      goals: [
        { ...makeGoal('✎sail'), commitment: 'someday', gtaskListId: 'g1', taskDefaults: { work: true } },
      ],
    },
    read: ({ tasks, goals: [goal] }) => {
      const task = tasks.find(({ title }) => title === 'Old words');
      const gone = ['work', 'notify', 'commitment', 'taskDefaults'];
      // Puts the keys of both objects together and keeps those that should be gone. A key with the
      // value undefined would still be listed, so the upgrade has to remove the members and not
      // just empty them.
      const left = Object.keys({ ...task, ...goal }).filter((key) => gone.includes(key));
      return [task?.impact, goal?.status, goal?.gtaskListId, left];
    },
    gives: ['high', 'dormant', null, []],
  },
  {
    name: 'notes are texts, with one pin and a place on their board',
    plan: {
      lists: [makeList('Garden')],
      notes: [
        {
          id: 'n-odd',
          title: null,
          body: 12,
          createdAt: '2026-03-01T09:00:00.000Z',
          starred: true,
          attachedToType: 'list',
          attachedToId: 'l-garden',
        },
      ],
    },
    // The whole note is compared, so a member too many can fail the case as well. The missing
    // title becomes an empty text, the number 12 becomes "12", and the star also sets the pin. The
    // lane is named after the list to which the note is attached.
    read: (plan) => noteOf(plan, 'n-odd'),
    gives: {
      id: 'n-odd',
      title: '',
      body: '12',
      createdAt: '2026-03-01T09:00:00.000Z',
      starred: true,
      pinned: true,
      attachedToType: 'list',
      attachedToId: 'l-garden',
      laneId: 'lane-notes-l-garden',
    },
  },
  {
    name: 'pages of a notebook become notes, but for those that are',
    plan: {
      notes: [makeNote('Kept', { id: 'pg-1', body: '✎new' })],
      notepads: [
        {
          id: 'np-1',
          name: 'Trips',
          sections: [
            {
              id: 'ns-1',
              name: 'Summer',
              pages: [
                { id: 'pg-1', body: 'old' },
                { id: 'pg-2', title: '✎lakes', createdAt: '2025-01-01T00:00:00.000Z' },
              ],
            },
          ],
          order: 0,
          createdAt: '2025-01-01T00:00:00.000Z',
        },
      ],
    },
    // The page pg-1 is already a note, and its newer body must win over the "old" one in the
    // notebook. The page pg-2 becomes a note that knows its section by id. The section itself
    // keeps its id and name but no pages.
    read: (plan) => [noteOf(plan, 'pg-1')?.body, noteOf(plan, 'pg-2')?.sectionId, plan.notepads[0]?.sections],
    gives: ['✎new', 'ns-1', [{ id: 'ns-1', name: 'Summer' }]],
  },
  {
    name: 'texts of boxes become notes; copies share one unless they differ',
    plan: {
      dashboards: [
        layout('db-texts', undefined, [
          box('scratch', 'notepad', { text: '✎scratch' }),
          box('blank', 'notepad', { source: 'here', body: ' ' }),
          box('rich', 'notepad', { html: '<p>✎rich</p>' }),
          { ...box('copy', 'notepad', { html: '<p>✎rich</p>' }), twin: 'rich' },
          { ...box('other', 'notepad', { body: '✎other' }), twin: 'rich' },
          box('old', 'note', { noteId: 'n-1' }),
          box('tabs', 'tabs', {
            tabs: [
              { id: 't1', name: 'One', block: box('in-tab', 'notepad', { text: '✎tab' }) },
              { id: 't2', name: 'Two', block: box('tab-view', 'view') },
            ],
          }),
        ]),
      ],
    },
    read: (plan) => [
      ...blocksOf(plan, 'db-texts').map(({ id, config }) => {
        // A block can point to its text as a note or as a page of a notebook, so both members are
        // tried.
        const note = noteOf(plan, config.noteId ?? config.pageId);
        // Stays undefined where no note is found: the box "blank" held nothing but a space, and
        // "old" names a note that this plan does not have. The last value of the result tells
        // whether the copy and its twin share a note; "other" is a twin too, but its text differs
        // and has to survive.
        return [id, config.source, note && (note.html ?? note.body)];
      }),
      configOf(plan, 'copy')?.noteId === configOf(plan, 'rich')?.noteId,
    ],
    gives: [
      ['scratch', undefined, '✎scratch'],
      ['blank', 'note', undefined],
      ['rich', 'note', '<p>✎rich</p>'],
      ['copy', 'note', '<p>✎rich</p>'],
      ['other', 'note', '✎other'],
      ['old', 'note', undefined],
      ['tabs', undefined, undefined],
      true,
    ],
  },
  {
    name: 'the page Today follows the day it shows, and keeps the texts of its boxes',
    plan: {
      dashboards: [
        layout(
          'db-today',
          'today',
          [box('free', 'notepad'), box('own', 'notepad', { body: '✎own' })],
          [
            box('agenda', 'agenda'),
            box('tasks', 'feed', { feed: { sort: 'manual', rules: rules(rules(day('today'))) } }),
            box('overdue', 'feed', { feed: { shape: 'strip', rules: rules(day('past')) } }),
          ],
        ),
      ],
    },
    // The complete configs are compared, in the order of the page. A new block comes first and the
    // strip of overdue tasks is gone. The day "today" becomes "view" even inside a nested group,
    // and sorting by hand becomes "starred". The box without a text points to a page of the
    // default notebook, while the one with a text gets a note of its own.
    read: (plan) => blocksOf(plan, 'db-today').map(({ id, config }) => [id, config]),
    gives: [
      ['db-today-assigned', { when: 'today', limit: 5 }],
      ['free', { notepadId: 'np-default', pageId: 'pg-today-notes' }],
      ['own', { source: 'note', noteId: 'n-blk-own' }],
      ['agenda', { range: 'view' }],
      ['tasks', { feed: { sort: 'starred', rules: rules(rules(day('view'))) } }],
    ],
  },
  {
    name: 'what is due this week leaves out what is overdue',
    plan: {
      dashboards: [
        layout('db-due', undefined, [
          box('due', 'feed', { feed: { rules: rules(day('thisWeek')) } }, 'Due this week'),
        ]),
      ],
    },
    // The second condition is written out because the helper for days can only make conditions
    // with "within". Together they mean: in this week, but after what is past.
    read: (plan) => configOf(plan, 'due'),
    gives: {
      feed: { rules: rules(day('thisWeek'), { id: 'c2', field: 'day', op: 'after', value: 'past' }) },
    },
  },
  {
    name: 'layouts had columns only, or rows of any height',
    plan: {
      dashboards: [
        {
          id: 'db-flat',
          name: '',
          order: 0,
          columns: [{ id: 'dc-1', blocks: [{ id: 'bl-1', kind: 'image' }] }],
        },
        {
          id: 'db-rows',
          name: '',
          order: 0,
          rows: [{ height: '120.6' }, { height: -5 }, { height: 'tall' }],
        },
        { id: 'db-none', name: '', order: 0 },
      ],
    },
    // Heights become whole numbers that are not negative: "120.6" gives 121, while -5 and "tall"
    // give 0. A row without columns gets one, and a layout without rows gets one row with one
    // column. The block from the flat layout must survive the move into a row.
    read: (plan) => [
      blocksOf(plan, 'db-flat'),
      ...['db-rows', 'db-none'].map((id) =>
        plan.dashboards
          .find((each) => each.id === id)
          ?.rows.map(({ height, columns }) => [height, columns.length]),
      ),
    ],
    gives: [
      [{ id: 'bl-1', kind: 'image', config: { height: -1 } }],
      [
        [121, 1],
        [0, 1],
        [0, 1],
      ],
      [[0, 1]],
    ],
  },
  {
    name: 'blocks that are gone leave no empty column beside others',
    plan: {
      dashboards: [
        layout(
          'db-retired',
          undefined,
          [box('gone', 'view'), box('kept', 'text', { body: '✎kept' })],
          [box('alone', 'quadrant')],
        ),
      ],
    },
    // The ids of the columns come from the helper for layouts, which adds "-column" to the id of
    // the block. In the first row the column of the vanished block goes, since another one
    // remains. The second row keeps its column, because it has no other.
    read: (plan) =>
      plan.dashboards.find(({ id }) => id === 'db-retired')?.rows.map((row) => row.columns.map((c) => c.id)),
    gives: [['kept-column'], ['alone-column']],
  },
  {
    name: 'a shape that a list has kept by itself becomes the one that somebody picked, unless there is one',
    plan: {
      dashboards: [
        layout('db-kept', 'list:l-kept', [box('kept', 'items', { keptShape: 'list' })]),
        layout('db-picked', 'list:l-picked', [
          box('picked', 'items', { shape: 'kanban', keptShape: 'list' }),
        ]),
      ],
    },
    // In both blocks keptShape has to disappear. Its value moves to shape in the first one; in the
    // second, the "kanban" that was picked stays.
    read: (plan) => ['kept', 'picked'].map((id) => configOf(plan, id)),
    gives: [{ shape: 'list' }, { shape: 'kanban' }],
  },
  {
    name: 'the page of a list keeps its items, which take over how the board was sorted',
    plan: {
      settings: { boardViews: { 'l-books': { group: 'day', sort: 'title' }, 'l-other': { sort: 'day' } } },
      lists: [
        { ...makeList('Books'), lanes: [{ id: 'la-1', name: 'Row', order: 0, axis: 'row' }] },
        makeList('Films'),
      ],
      dashboards: [
        layout(
          'db-books',
          'list:l-books',
          [box('books', 'items', { group: 'none' })],
          [box('about', 'text', { body: '✎about' })],
        ),
        layout('db-films', 'list:l-films', [box('films', 'items', { slot: 'band' }, 'Header')]),
      ],
    },
    read: (plan) => {
      // Layouts built here have an empty name, so the one called Books can only come from the
      // upgrade. Its id is not known beforehand, which is why it is looked up by name.
      const view = plan.dashboards.find(({ name }) => name === 'Books');
      // The board was sorted by title and grouped by day. The block takes over the sorting but
      // keeps its own group, "none". The text beside it moves to the new layout, with a copy of
      // the items. The view of l-books is then used up and goes, while that of l-other stays, as
      // this plan has no such list.
      return [
        blocksOf(plan, 'db-books').map(({ config }) => config),
        blocksOf(plan, view?.id ?? '').map(({ config }) => config),
        blocksOf(plan, 'db-films').map(({ title }) => title),
        plan.dashboards.find(({ id }) => id === 'db-films')?.rows.map(({ part }) => part),
        plan.lists.find(({ name }) => name === 'Books')?.lanes,
        plan.settings.boardViews,
      ];
    },
    gives: [
      [{ group: 'none', sort: 'title' }],
      [{ group: 'none', sort: 'title', board: 'list:l-books', slot: 'main' }, { body: '✎about' }],
      ['Header items'],
      ['header'],
      [{ id: 'la-1', name: 'Row', order: 0, slot: 'band' }],
      { 'l-other': { sort: 'day' } },
    ],
  },
  {
    name: 'what the layout for phones did not show stays off the phone',
    plan: {
      settings: { layouts: { goals: 'db-wide' }, layoutsPhone: { goals: 'db-phone' } },
      dashboards: [
        layout('db-wide', 'goals', [box('both', 'feed'), box('wide', 'agenda')]),
        layout('db-phone', 'goals', [{ ...box('phone', 'feed', { changed: true }), twin: 'both' }]),
      ],
    },
    // The block on the phone names "both" as its twin, so that one stays visible everywhere and
    // show is undefined. Nothing on the phone matches "wide", which is therefore limited to the
    // desktop.
    read: (plan) => blocksOf(plan, 'db-wide').map(({ show }) => show),
    gives: [undefined, 'desktop'],
  },
  {
    name: 'links of the sidebar go with what they pointed to',
    plan: {
      notes: [makeNote('Linked')],
      lists: [makeList('Body', { isDefault: true, pillarId: 'p-body' })],
      shortcuts: [
        ['link', 'https://example.com'],
        ['note', 'n-linked'],
        ['goal', 'g-gone'],
        ['list', 'l-body'],
      ].map(([targetType, targetId], order) => ({
        id: `sc-${order}`,
        targetType,
        targetId,
        folderId: 'f-gone',
        order,
      })),
    },
    // Two of the four links go: the goal does not exist, and the list is the default list of a
    // pillar. The two that stay lose their folder, which is not in the plan either.
    read: ({ shortcuts }) => shortcuts.map(({ targetType, folderId }) => [targetType, folderId]),
    gives: [
      ['link', null],
      ['note', null],
    ],
  },
  {
    name: 'the built-in reviews get their hour and their later sections',
    plan: {
      recaps: [
        { id: 'rc-1', name: 'Daily close', cadence: 'daily', steps: [] },
        { id: 'rc-2', name: 'Weekly reset', cadence: 'weekly', steps: [{ scope: 'inbox', order: 5 }] },
      ],
    },
    // The step that was there keeps its order of 5, and the added ones count on from it with 6 and
    // 7. Starting again from 0 would put them before it.
    read: ({ recaps }) => [recaps[0]?.hourOfDay, recaps[1]?.steps.map((step) => [step.scope, step.order])],
    gives: [
      18,
      [
        ['inbox', 5],
        ['goals', 6],
        ['pillars', 7],
      ],
    ],
  },
  {
    name: 'the tabs put planning before doing',
    plan: {
      settings: {
        tabsDesktop: ['do', 'calendar', 'plan', 'review', 'notes'].map((id) => ({ id })),
        planViews: { today: { on: true } },
      },
    },
    // Plan and review move to the front together and keep their order; the other three follow in
    // theirs. The view for today was switched on and has to be off afterwards.
    read: ({ settings }) => [settings.tabsDesktop?.map(({ id }) => id), settings.planViews],
    gives: [['plan', 'review', 'do', 'calendar', 'notes'], { today: { on: false } }],
  },
  {
    name: 'pillars named their lists, and held notes',
    plan: {
      pillars: [{ ...makePillar('Home'), system: 'experiences', linkedBoardIds: ['l-tools', 'l-gone'] }],
      lists: [makeList('Tools', { pillarId: 'p-work' })],
      notes: [makeNote('✎paint', { attachedToType: 'pillar', attachedToId: 'p-home' })],
    },
    // The pillar that the list named itself comes first, and the one that named the list is added
    // behind it. The missing list l-gone must not stop the upgrade.
    read: ({ pillars: [pillar], lists, notes }) => [
      pillar?.system,
      lists.find(({ name }) => name === 'Tools')?.pillarIds,
      notes.find(({ title }) => title === '✎paint')?.pillarId,
    ],
    gives: [null, ['p-work', 'p-home'], 'p-home'],
  },
  {
    name: 'an inner pillar joins its outer one',
    plan: {
      pillars: [makePillar('Outer'), { ...makePillar('Inner', { goingWell: '✎well' }), parentId: 'p-outer' }],
      habits: [makeHabit('Inside', { pillarId: 'p-inner' })],
    },
    // The habit named the inner pillar, which is gone after the upgrade. Its reference has to
    // follow to the outer one, and it is now a list of ids.
    read: ({ habits }) => habits.find(({ label }) => label === 'Inside')?.pillarIds,
    gives: ['p-outer'],
  },
  {
    name: 'a goal had a hidden list with hours of its own',
    plan: {
      goals: [makeGoal('Swim')],
      lists: [makeList('Swim', { isDefault: true, goalId: 'g-swim' })],
      notes: [makeNote('✎pool', { attachedToType: 'list', attachedToId: 'l-swim' })],
      tasks: [makeTask('Crawl', { listId: 'l-swim', laneId: 'la-1' })],
    },
    // The task knew its goal only through the hidden list, so the goal has to be written into the
    // task. The lane of the note is named after the goal too, no longer after the list.
    read: ({ tasks, notes }) => [
      tasks.find(({ title }) => title === 'Crawl')?.goalId,
      notes.find(({ title }) => title === '✎pool')?.laneId,
    ],
    gives: ['g-swim', 'lane-notes-g-swim'],
  },
  {
    name: 'of events with one id the last stays, and reminders of earlier days no longer count as shown',
    plan: {
      events: ['a', 'b', 'a'].map((id, order) => makeEvent(`Event ${order}`, '2026-03-04', { id })),
      notified: {
        'task:a:2026-02-02': '2026-02-02T08:00:00.000Z',
        'task:a:2026-03-04': '2026-03-04T08:00:00.000Z',
      },
    },
    // The titles are numbered by position, which shows which event was kept: Event 0 and Event 2
    // share the id "a", and Event 2 stays. The key of a reminder ends with its day, and the one
    // from February goes.
    read: ({ events, notified }) => [events.map(({ title }) => title), Object.keys(notified)],
    gives: [['Event 1', 'Event 2'], ['task:a:2026-03-04']],
  },
  {
    name: 'repeating tasks reminded only once, at the time with which they were made',
    plan: {
      tasks: [
        daily('Iron', '2026-03-04', { remindAt: '2026-03-04T13:00' }),
        daily('Zinc', '2026-03-01', { status: 'done', remindAt: '2026-03-01T13:00' }),
        daily('Next zinc', '2026-03-04', { seriesId: 't-zinc' }),
        daily('Tea', '2026-03-04', {
          remindAt: '2026-03-04T17:00',
          fieldAt: { remindAt: '2026-03-04T09:00:00.000Z' },
        }),
      ],
    },
    // Zinc is done and therefore not listed, but its time must not be lost: the next task of the
    // series takes over 13:00 on its own day. For Tea, fieldAt says when the reminder was last
    // set, and it gets no rule.
    read: ({ tasks }) =>
      tasks
        .filter(({ repeat, status }) => repeat && status === 'open')
        .map(({ title, remindAt, remindRule }) => [title, remindAt, remindRule?.at]),
    gives: [
      ['Iron', '2026-03-04T13:00', '13:00'],
      ['Next zinc', '2026-03-04T13:00', '13:00'],
      ['Tea', '2026-03-04T17:00', undefined],
    ],
  },
  {
    name: 'lists and notebooks said themselves where they are hidden',
    plan: { lists: [makeList('Secret', { excludeFromViews: true }), makeList('Unassigned')] },
    // The Inbox is filtered out, as it is not one of the lists given here. The mark on Secret
    // becomes an entry in the settings, where mode "out" names the lists that are left out.
    read: ({ lists, settings }) => [
      lists.filter(({ isInbox }) => !isInbox).map(({ name }) => name),
      settings.placeLists?.today,
    ],
    gives: [['Secret', 'Unassigned'], { mode: 'out', ids: ['l-secret'] }],
  },
  {
    name: 'scheduling hours of lists and habits become zones',
    plan: {
      lists: [
        makeList('Deep work', {
          schedPref: { windows: [{ days: [1, 2], from: '09:00', to: '11:00' }] },
        }),
      ],
      settings: { schedule: { dayFrom: '06:00', dayTo: '22:00' } },
    },
    // The hours of the list become a zone with its name. The day from 06:00 to 22:00 is turned
    // round into the time outside it, so that zone starts in the evening and ends after midnight,
    // with an end that is smaller than its start.
    read: ({ timeBlocks }) => timeBlocks?.map(({ name, start, end }) => [name, start, end]),
    gives: [
      ['Deep work', '09:00', '11:00'],
      ['Do not schedule', '22:00', '06:00'],
    ],
  },
];
