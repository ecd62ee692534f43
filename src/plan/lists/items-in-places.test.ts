import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { planForAi } from '#plan/assistant/plan-for-ai.ts';
import { dayAgendaItems } from '#plan/calendar/day-agenda.ts';
import { normalizeScheduleConfig, scheduleDayItems } from '#plan/calendar/schedule.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { evaluateFeed } from '#plan/feeds/feed.ts';
import { type FeedKind, feedItemTitle } from '#plan/feeds/feed-item.ts';
import { defaultFeedSpec, type FeedSpec } from '#plan/feeds/feed-spec.ts';
import { allOf, ruleCondition } from '#plan/feeds/ready-feeds.ts';
import { balanceActivity, pillarAudit } from '#plan/goals/balance.ts';
import { boardGoals } from '#plan/goals/vision-board.ts';
import { habitsUnder } from '#plan/habits/habit-owners.ts';
import { reviewedHabits } from '#plan/habits/habit-review.ts';
import { dayHabitPlan } from '#plan/habits/suggested-habits.ts';
import { collectLinkedItems, withoutSecluded } from '#plan/links/linked-items.ts';
import { gridColumns, gridConfig } from '#plan/pages/grid-query.ts';
import { progressOfBlock } from '#plan/pages/progress.ts';
import { coachCards } from '#plan/planning/coach-cards.ts';
import { monthDayItems } from '#plan/planning/month-items.ts';
import { stillToReview } from '#plan/planning/recap-run.ts';
import { siteContents } from '#plan/play/site-contents.ts';
import { remindersForDay } from '#plan/reminders/reminder-rules.ts';
import { findAnything } from '#plan/search/search.ts';
import { tasksOfDay, tasksOfWeek } from '#plan/tasks/task-queries.ts';
import { dayTaskRows } from '#plan/widgets/day-rows.ts';
import { tasksWidgetRows } from '#plan/widgets/task-rows.ts';
import { defaultWidgetConfig } from '#plan/widgets/widget-config.ts';
import { widgetNote } from '#plan/widgets/widget-notes.ts';
import { tasksOnBoard } from './board-tasks.ts';
import { setCurrentSpace } from './current-space.ts';

const day = '2026-03-10';
beforeEach(() => setClock(`${day}T06:00:00Z`));

const archivedAt = '2026-03-01T00:00:00Z';

/** Where items lie. Each home has a task, a habit and a note with its name, after a letter for their kind. */
const homes = {
  open: { listId: 'l-errands' },
  archived: { listId: 'l-attic' },
  'of archived goal': { goalId: 'g-sail' },
  'open, of archived goal': { listId: 'l-errands', goalId: 'g-sail' },
  'of reached goal': { goalId: 'g-run' },
  someday: { listId: 'l-dreams' },
  secluded: { listId: 'l-secret' },
} satisfies Record<string, { listId?: string; goalId?: string }>;

function planWithAll(): PlanDocument {
  const all = Object.entries<{ listId?: string; goalId?: string }>(homes);
  const planned = { scheduledFor: day, scheduledStart: '09:00', remindAt: `${day}T09:00` };
  return makePlan({
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true }),
      makeList('Errands'),
      makeList('Attic', { archivedAt }),
      makeList('Dreams', { someday: true }),
      makeList('Secret', { secluded: true }),
    ],
    goals: [makeGoal('Sail', { archivedAt }), makeGoal('Run', { status: 'achieved' })],
    tasks: all.map(([name, home]) => makeTask(`t ${name}`, { ...planned, ...home })),
    habits: all.map(([name, home]) => makeHabit(`h ${name}`, { at: '07:00', remind: true, ...home })),
    notes: all.map(([name, { listId, goalId }], at) =>
      makeNote(`n ${name}`, {
        updatedAt: `2026-03-0${at + 1}T09:00:00Z`,
        attachedToType: listId ? 'list' : 'goal',
        attachedToId: listId ?? goalId ?? null,
      }),
    ),
    activity: all.map(([name, { listId }]) => ({
      ...{ id: name, day, kind: 'done', what: 'task', title: `t ${name}`, createdAt: day },
      ...(listId && { listId }),
    })),
  });
}

const pulled =
  (kinds: FeedKind[], fields: Partial<FeedSpec> = {}, place?: string) =>
  (plan: PlanDocument) =>
    evaluateFeed(
      plan,
      { ...defaultFeedSpec(), kinds, group: 'none', rules: allOf(), ...fields },
      { place },
    ).columns.flatMap(({ items }) => items.map(feedItemTitle));

const onToday = { rules: allOf(ruleCondition('day', 'within', 'today')) };
const named = { rules: allOf(ruleCondition('board', 'is', ['l-secret'])) };
const titles = (records: readonly ({ title: string } | { label: string })[]) =>
  records.map((record) => ('title' in record ? record.title : record.label));

const run = { id: 'rr', recapId: 'rc', startedAt: day, finishedAt: null, decisions: [], note: '' };
const asked = (plan: PlanDocument, scope: string) =>
  stillToReview(plan, run, { id: 'rs', scope, enabled: true, staleDays: null, limit: 99, order: 0 });
const nameOf = (plan: PlanDocument, id: string) =>
  titles([...plan.tasks, ...plan.habits].filter((record) => record.id === id));
const monthly = { events: 'none', tasks: 'all', goals: 'none', habits: 'all', deadlines: false } as const;
const rowTitles = (rows: readonly object[]) =>
  rows.flatMap((row) => ('title' in row ? String(row.title) : []));

/** The titles that each place shows. */
const places = {
  Today: pulled(['task', 'habit'], onToday, 'today'),
  'a box for a day': pulled(['task', 'habit'], onToday),
  'All of a kind': pulled(['task', 'habit', 'note']),
  'a view that names Secret': pulled(['task', 'habit', 'note'], named, 'view:v'),
  'a box with what is put away': pulled(['task', 'habit', 'note'], { putAway: true }),
  Schedule: (plan) =>
    titles(scheduleDayItems(plan, normalizeScheduleConfig({}), day, { view: undefined, place: 'today' })),
  Calendar: (plan) => titles(dayAgendaItems(plan, day)),
  'The week': (plan) => titles(tasksOfWeek(plan, '2026-03-09')),
  'the planner': (plan) => [...titles(tasksOfDay(plan, day)), ...titles(dayHabitPlan(plan, day).day.slice())],
  'the planner of a month': (plan) =>
    monthDayItems(plan, day, [], monthly).map(({ text }) => text.replace(/^(↻|9 AM) /, '')),
  'a recap': (plan) => [...asked(plan, 'today'), ...asked(plan, 'habits')].flatMap((id) => nameOf(plan, id)),
  'the habit review': (plan) => reviewedHabits(plan, day).map(({ habit }) => habit.label),
  Find: (plan) => ['t ', 'h ', 'n '].flatMap((kind) => titles(findAnything(plan, kind, 99).results)),
  'widgets for a day': (plan) => [
    ...rowTitles(
      dayTaskRows(plan, { ...defaultWidgetConfig('schedule'), tasks: true, habits: true }, day, day),
    ),
    ...titles([widgetNote(plan, { noteId: '' }) ?? { title: '' }]),
  ],
  'a widget for Secret': (plan) =>
    rowTitles(
      tasksWidgetRows(plan, { ...defaultWidgetConfig('tasks'), source: 'list:l-secret', habits: true }, day),
    ),
  'the names in Balance': (plan) => [
    ...titles(pillarAudit(plan).tasks),
    ...titles(balanceActivity(plan, 'all')),
  ],
  'the Assistant': (plan) => {
    const { tasks, habits, notes } = planForAi(plan, () => true);
    return titles([...tasks, ...habits, ...notes]);
  },
  'the page of a pillar or tag': (plan) => {
    const all = () => true;
    const tests = { lists: all, tasks: all, habits: all, notes: all, events: all, goals: all };
    const { tasks, habits, notes } = collectLinkedItems(plan, withoutSecluded(plan, tests));
    return titles([...tasks, ...habits, ...notes]);
  },
  'a grid of notes': (plan) =>
    gridColumns(plan, { ...gridConfig({}), objects: 'note' }).flatMap(({ sections }) =>
      sections.flatMap(({ items }) => titles(items)),
    ),
  reminders: (plan) => titles(remindersForDay(plan, day)),
  'their own pages': (plan) => [
    ...plan.lists.flatMap(({ id }) =>
      titles([...tasksOnBoard(plan, 'list', id), ...habitsUnder(plan, 'list', id)]),
    ),
    ...plan.goals.flatMap(({ id }) =>
      titles([...tasksOnBoard(plan, 'goal', id), ...habitsUnder(plan, 'goal', id)]),
    ),
  ],
} satisfies Record<string, (plan: PlanDocument) => readonly string[]>;

// The columns are the homes, in their order.
test.each<[keyof typeof places, ...string[]]>([
  ['Today', 'th', '', '', 'th', 'th', '', ''],
  ['a box for a day', 'th', '', '', 'th', 'th', '', ''],
  ['All of a kind', 'thn', '', '', 'thn', 'th', '', ''],
  ['a view that names Secret', '', '', '', '', '', '', 'thn'],
  ['a box with what is put away', 'thn', 'thn', 'thn', 'thn', 'thn', '', ''],
  ['Schedule', 'th', '', '', 'th', 'th', 'h', ''],
  ['Calendar', 'th', '', '', 'th', 'th', 'h', ''],
  ['The week', 't', '', '', 't', 't', '', ''],
  ['the planner', 'th', '', '', 'th', 'th', 'h', ''],
  ['the planner of a month', 'th', '', '', 'th', 'th', 'h', ''],
  ['a recap', 'th', '', '', 'th', 'th', 'h', ''],
  ['the habit review', 'h', '', '', 'h', 'h', 'h', ''],
  ['Find', 'thn', 'thn', 'thn', 'thn', 'thn', 'thn', ''],
  ['widgets for a day', 'th', '', '', 'th', 'th', 'hn', ''],
  ['a widget for Secret', 'h', '', '', 'h', 'h', 'h', 'th'],
  ['the names in Balance', 't', 't', 't', 't', 't', 't', ''],
  ['the Assistant', 'thn', 'thn', 'thn', 'thn', 'thn', 'thn', ''],
  ['the page of a pillar or tag', 'thn', 'thn', 'thn', 'thn', 'thn', 'thn', ''],
  ['a grid of notes', 'n', 'n', 'n', 'n', 'n', 'n', ''],
  ['reminders', 'th', '', '', 'th', 'th', 'th', 'th'],
  ['their own pages', 'th', 'th', 'th', 'th', 'th', 'th', 'th'],
])('%s has only the items that belong there', (place, ...expected) => {
  const shown = new Set(places[place](planWithAll()));
  const kindsOf = (home: string) => [...'thn'].filter((kind) => shown.has(`${kind} ${home}`)).join('');
  expect(Object.keys(homes).map((home) => [home, kindsOf(home)])).toEqual(
    Object.keys(homes).map((home, at) => [home, expected[at]]),
  );
});

test('what was done stays in the calendar after its list or goal was archived', () => {
  const plan = planWithAll();
  for (const task of plan.tasks) task.status = 'done';
  const done = dayAgendaItems(plan, day).filter(({ kind }) => kind === 'task');
  expect(titles(done)).toEqual(expect.arrayContaining(['t archived', 't of archived goal']));
});

test('a space shows only its own habits and goals where they are reviewed', () => {
  const spaces = ['Work', 'Club'].map((name, order) => ({ id: name, name, hue: 0, order, createdAt: '' }));
  const plan = makePlan({
    spaces,
    habits: spaces.map(({ id }) => makeHabit(id, { spaceId: id, createdAt: '2026-01-01' })),
    goals: spaces.map(({ id }) => makeGoal(id, { spaceId: id })),
  });
  const cards = () =>
    coachCards(plan, { day, minutes: 600, google: false }).flatMap(({ action }) =>
      action.kind === 'habit' ? nameOf(plan, action.habitId) : [],
    );
  const seen = () => [
    cards(),
    titles(reviewedHabits(plan, day).map(({ habit }) => habit)),
    asked(plan, 'habits').flatMap((id) => nameOf(plan, id)),
    titles(boardGoals(plan)),
  ];
  expect(seen().map(({ length }) => length)).toEqual([2, 2, 2, 2]);
  setCurrentSpace(plan, 'Work');
  expect(seen()).toEqual([['Work'], ['Work'], ['Work'], ['Work']]);
  setCurrentSpace(plan, 'all');
});

test('a space shows only its own tasks and habits in the blocks of a page', () => {
  const spaces = ['Work', 'Club'].map((name, order) => ({ id: name, name, hue: 0, order, createdAt: '' }));
  const done = { status: 'done', doneAt: `${day}T05:00:00Z` } as const;
  const plan = makePlan({
    spaces,
    lists: spaces.map(({ id }) => makeList(id, { id, spaceId: id })),
    habits: spaces.map(({ id }) => makeHabit(id, { spaceId: id, createdAt: '2026-01-01' })),
    tasks: spaces.flatMap(({ id }) => [
      makeTask(id, { listId: id, ...done }),
      makeTask(`${id} late`, { listId: id, scheduledFor: '2026-03-03' }),
    ]),
  });
  const schedule = normalizeScheduleConfig({});
  const seen = () => {
    const { finished, past } = siteContents(plan, { config: {} });
    return [
      titles(scheduleDayItems(plan, schedule, day, { view: undefined, place: 'today' })),
      titles(dayAgendaItems(plan, day).filter(({ kind }) => kind === 'habit')),
      titles(finished),
      titles(past.flatMap(({ left }) => left)),
      progressOfBlock(plan, {}, undefined).caption,
      progressOfBlock(plan, { lens: { lists: ['Club'] } }, undefined).caption,
    ];
  };
  const named = '1 of 2 tasks done';
  expect(seen()).toEqual([
    ['Work', 'Club'],
    ['Club', 'Work'],
    ['Work', 'Club'],
    ['Work late', 'Club late'],
    '2 of 4 tasks done',
    named,
  ]);
  setCurrentSpace(plan, 'Work');
  expect(seen()).toEqual([['Work'], ['Work'], ['Work'], ['Work late'], '1 of 2 tasks done', named]);
  setCurrentSpace(plan, 'all');
});
