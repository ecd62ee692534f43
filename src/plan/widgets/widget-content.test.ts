/*
 * Builds whole widgets from small plans and compares what they show, mostly as short strings that
 * say makes of the rows. The clock is fixed at noon on a Tuesday before each test, so words such
 * as Yesterday and Tomorrow stay stable. Two plans carry most cases: chores for task lists and
 * views, and busy for calendars and hour grids. Their tasks and events each stand for one rule, so
 * adding one can change the expected text of many cases.
 */
import { beforeEach, expect, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeHabit, makeList, makeNote, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { GridWidgetContent, WidgetContent, WidgetRow } from './content-types.ts';
import { viewBoxes } from './view-boxes.ts';
import { resolveWidgetAction } from './widget-actions.ts';
import { calendarShade } from './widget-calendars.ts';
import {
  defaultWidgetConfig,
  type WidgetConfig,
  type WidgetConfigOf,
  type WidgetKind,
} from './widget-config.ts';
import { buildWidgetContent } from './widget-content.ts';

// A Tuesday.
const day = '2026-03-10';
const yesterday = '2026-03-09';
const tomorrow = '2026-03-11';

// Labels, week starts and lateness depend on this clock and these preferences, so they are set
// again before each test.
beforeEach(() => {
  setClock(`${day}T12:00:00Z`);
  setClockPrefs('UTC', '24h', 1);
});

/** The content of a widget of a kind. */
type ContentOf<Kind extends WidgetKind> = Kind extends 'schedule' | 'weekgrid'
  ? GridWidgetContent
  : Extract<WidgetContent, { kind: Kind }>;

function contentOf<Kind extends WidgetKind>(
  plan: PlanDocument,
  kind: Kind,
  fields: Partial<WidgetConfigOf<Kind>> = {},
): ContentOf<Kind> {
  // The given fields replace defaults without passing through normalizeWidgetConfig, so a case has
  // to supply valid values. The widget id 7 in the next call is why settings links read widget:7.
  const config: object = { ...defaultWidgetConfig(kind), ...fields };
  return buildWidgetContent(plan, config as WidgetConfig, day, 7) as ContentOf<Kind>;
}

/** A row in words: "Milk (Yesterday!)". */
function say(row: WidgetRow): string {
  // An exclamation mark stands for the tone 'bad', a colon for a heading and a tick for a done
  // task. Brackets appear only when there is a time or a note to put in them.
  if (row.t === 'line') return row.text;
  if (row.t === 'group') return `${row.label}${row.tone === 'bad' ? '!' : ''}:`;
  const about = row.t === 'event' ? row.time : row.meta + (row.metaTone === 'bad' ? '!' : '');
  const done = row.t === 'task' && row.done ? '✓' : '';
  return done + row.title + (about && ` (${about})`);
}

/** The rows of a widget on a day, in words. */
function rowsOf<Kind extends Exclude<WidgetKind, 'actions'>>(
  plan: PlanDocument,
  kind: Kind,
  fields: Partial<WidgetConfigOf<Kind>> = {},
  on = day,
): string[] {
  // A day that the content does not hold reads as an empty list.
  const { days } = contentOf(plan, kind, fields) as Extract<WidgetContent, { days: unknown }>;
  return (days[on]?.rows ?? []).map(say);
}

const lists = [
  makeList('Inbox', { isInbox: true, order: -1 }),
  makeList('House'),
  makeList('Secret', { secluded: true }),
  makeList('Old', { archivedAt: '2026-01-01T00:00:00Z' }),
];
/**
 * The extra fields come last, so they can replace the list as well as add to it.
 */
const on = (scheduledFor: string, fields = {}) => ({ scheduledFor, listId: 'l-house', ...fields });
const done = (doneAt: string) => ({ status: 'done', doneAt: `${doneAt}T09:00:00Z` }) as const;

/**
 * Tax is late by its deadline although it is scheduled for later. Swept was planned for yesterday
 * but done today, and Dusted the other way round, which separates the day of doing from the day of
 * planning. Diary sits in a secluded list and Rusty in an archived one, so neither belongs in the
 * general sources. Trip lies beyond the coming week.
 */
const chores = makePlan({
  lists,
  pillars: [makePillar('Home')],
  habits: [
    makeHabit('Run', { at: '07:00' }),
    makeHabit('Read', { recurrence: { kind: 'fixed', days: [0] } }),
  ],
  tasks: [
    makeTask('Call', on(day, { scheduledStart: '15:00', impact: 'high' })),
    makeTask('Bake', on(day, { starred: true })),
    makeTask('Milk', on(yesterday, { tags: ['shop'] })),
    makeTask('Tax', { deadline: '2026-03-05', scheduledFor: '2026-03-20', pillarId: 'p-home' }),
    makeTask('Paint', on(tomorrow)),
    makeTask('Party', on('2026-03-14', { impact: 'medium' })),
    makeTask('Trip', on('2026-04-14')),
    makeTask('Dream'),
    makeTask('Swept', on(yesterday, { ...done(day), starred: true })),
    makeTask('Dusted', on(day, done(yesterday))),
    makeTask('Diary', { scheduledFor: day, listId: 'l-secret' }),
    makeTask('Rusty', { scheduledFor: day, listId: 'l-old' }),
  ],
});

// A row's note is its time, its day or its list, whichever the grouping has not already told: Bake
// says House under Today but nothing under House. Done tasks count by the day they were done, so
// Swept appears and Dusted does not. Habits are not held back by pinnedOnly, and they bring the
// headings Habits and Tasks even when grouping is off. Read is missing because it does not recur
// on a Tuesday.
test.each([
  ['today', {}, 'Overdue!: Tax (Thu Mar 5!) Milk (Yesterday!) Today: Call (15:00) Bake (House)'],
  [
    'today without what is late, with what is done',
    { overdue: false, done: true },
    'Today: Call (15:00) Bake (House) ✓Swept (House)',
  ],
  [
    'the week',
    { source: 'week', overdue: false },
    'Today: Call (15:00) Bake (House) Tomorrow: Paint (House) Sat Mar 14: Party (House)',
  ],
  [
    'all by list',
    { source: 'all', group: 'list', overdue: false },
    'Inbox: Dream House: Call (15:00) Bake Paint (Tomorrow) Party (Sat) Trip (Apr 14)',
  ],
  ['a secluded list by itself', { source: 'list:l-secret' }, 'Today: Diary (Secret)'],
  [
    'one order',
    { group: 'none', sort: 'title', lists: ['l-house'] },
    'Bake (House) Call (15:00) Milk (Yesterday!)',
  ],
  [
    'impact',
    { source: 'all', group: 'priority', priority: 'medium' },
    'High: Call (15:00) Medium: Party (Sat)',
  ],
  [
    'pins',
    { group: 'pinned' },
    'Priority Pin: Bake (House) Everything else: Tax (Thu Mar 5!) Milk (Yesterday!) Call (15:00)',
  ],
  ['pillars', { group: 'pillar', pillars: ['p-home'] }, 'Home: Tax (Thu Mar 5!)'],
  ['tags', { tags: ['shop'] }, 'Overdue!: Milk (Yesterday!)'],
  ['habits', { habits: true, group: 'none', pinnedOnly: true }, 'Habits: Run (07:00) Tasks: Bake (House)'],
] as const)('a list of tasks shows %s', (_, fields, rows) => {
  // Joining the rows checks their order and the place of each heading in one comparison.
  expect(rowsOf(chores, 'tasks', fields as object).join(' ')).toBe(rows);
});

test('each day of a widget is worded as of that day, and pressing something on it opens that', () => {
  // The clock still says Tuesday, but the rows are worded as of Wednesday: Tuesday's open tasks
  // are now late, and Milk changes from Yesterday to Mon Mar 9.
  expect(rowsOf(chores, 'tasks', { sort: 'title' }, tomorrow)).toEqual([
    'Overdue!:',
    ...['Bake (Yesterday!)', 'Call (Yesterday!)', 'Milk (Mon Mar 9!)', 'Tax (Thu Mar 5!)'],
    ...['Today:', 'Paint (House)'],
  ]);
  // The default titleOpens is 'switch', so the title leads to the widget's settings.
  expect(contentOf(chores, 'tasks')).toMatchObject({
    title: 'Today',
    titleUrl: 'widget:7',
    addUrl: 'new:task',
  });
  const house = contentOf(chores, 'tasks', { source: 'list:l-house', titleOpens: 'open', taskOpens: 'list' });
  expect(house).toMatchObject({ title: 'House', titleUrl: 'list?q=l-house', addUrl: 'new:task:l-house' });
  // Row 0 is the Overdue heading, so the first task is row 1. With taskOpens set to 'list' it
  // links to its list and not to its own window.
  expect(house.days[day]?.rows[1]).toMatchObject({ title: 'Milk', url: 'list?q=l-house' });
  // A deleted list overrides titleOpens: the title leads to the settings, where another source can
  // be picked, and a new task is no longer tied to the lost list.
  const gone = contentOf(chores, 'tasks', { source: 'list:l-gone', titleOpens: 'open' });
  expect(gone.days[day]?.rows).toMatchObject([{ label: 'This list was deleted' }]);
  expect(gone).toMatchObject({ titleUrl: 'widget:7', addUrl: 'new:task' });
});

const box = (id: string, kind: string, config: Block['config'], title = ''): Block => ({
  id,
  kind,
  title,
  config,
});
/**
 * One rule that lets through only pinned tasks. In chores these are the starred ones, Bake and
 * Swept.
 */
const pinnedFeed = {
  kinds: ['task'],
  rules: { id: 'r', match: 'all', rules: [{ id: 'c', field: 'pinned', op: 'yes', value: null }] },
};

/**
 * Puts the boxes into a single column of one view, db-1, on top of chores. It returns a new plan,
 * so chores stays unchanged for the other tests.
 */
function withView(blocks: Block[], fields: Partial<Dashboard> = {}, settings = {}): PlanDocument {
  const rows = [{ id: 'r', height: 0, columns: [{ id: 'c', blocks }] }];
  const view = { id: 'db-1', name: 'Mine', order: 0, rows, ...fields };
  return { ...chores, dashboards: [view], settings: { ...chores.settings, ...settings } };
}

test('a view gives the tasks of one of its boxes, as it shows them', () => {
  const blocks = [
    box('b-text', 'text', {}),
    box('b-list', 'items', { board: 'list:l-house' }),
    box('b-tabs', 'tabs', {
      tabs: [{ id: 't', name: '', block: box('b-feed', 'feed', { feed: pinnedFeed }) }],
    }),
    box('b-unset', 'feed', {}, 'Unset'),
    box('b-secret', 'items', { board: 'list:l-secret' }),
  ];
  const plan = withView(blocks);
  // The text box is left out and takes no number, while the feed inside the tabs is found. That
  // feed has no title and comes second in the result, hence Box 2.
  expect(viewBoxes(plan, 'db-1')).toEqual([
    { id: 'b-list', name: 'House' },
    { id: 'b-feed', name: 'Box 2' },
    { id: 'b-unset', name: 'Unset' },
    { id: 'b-secret', name: 'Secret' },
  ]);
  const shown = (boxId: string, of = plan, withDone = false) => {
    const fields = { source: 'view:db-1', box: boxId, group: 'none', sort: 'title', done: withDone } as const;
    return rowsOf(of, 'tasks', fields).join(' ');
  };
  const house = 'Bake Call (15:00) Milk (Yesterday!) Paint (Tomorrow) Party (Sat) Trip (Apr 14)';
  // An empty box id and one that no longer exists both lead to the first box, here the list House.
  expect([shown(''), shown('b-gone')]).toEqual([house, house]);
  // A feed without settings shows nothing. The box of the secluded list is empty too, although the
  // same list shows Diary when it is the widget's own source.
  expect([shown('b-feed'), shown('b-unset'), shown('b-secret')]).toEqual(['Bake', '', '']);
  // Swept passes both boxes because it was done today, and its note still names Monday, the day it
  // was planned for.
  expect([shown('', plan, true), shown('b-feed', plan, true)]).toEqual([
    `${house} ✓Swept (Mon)`,
    'Bake ✓Swept (Mon)',
  ]);
  // Bake is in House, so shutting House out of this view empties the feed. The lens in the next
  // case does the same by letting in only the inbox.
  const keptOut = { placeLists: { 'view:db-1': { mode: 'out', ids: ['l-house'] } } };
  expect(shown('b-feed', withView(blocks, {}, keptOut))).toBe('');
  expect(shown('b-feed', withView(blocks, { lens: { lists: ['l-inbox'] } }))).toBe('');
  // The colon comes from say, because the message is a heading row.
  expect(rowsOf(plan, 'tasks', { source: 'view:db-gone' })).toEqual(['This view was deleted:']);
  expect(contentOf(plan, 'tasks', { source: 'view:db-gone' }).title).toBe('View');
});

const calendar = (id: string, fields: Partial<CalendarSource> = {}): CalendarSource => ({
  id,
  name: id,
  hue: 190,
  enabled: true,
  ...fields,
});

/**
 * Each entry tests one edge. Night and Late run past midnight, Breakfast has no end, and Call is
 * shorter than a grid block can be. Hidden is hidden by the settings, Elsewhere by its calendar.
 * Tax was planned for yesterday and is due today, so it shows on this day only when deadlines
 * count. Gig, on Friday, is outside the three days of the first agenda.
 */
const busy = makePlan({
  lists,
  calendar: {
    connectedAs: null,
    sources: [calendar('home'), calendar('off', { hidden: true }), calendar('club', { hue: 0 })],
    lastSyncedAt: null,
    lastError: null,
  },
  habits: [makeHabit('Run', { at: '09:30' })],
  events: [
    makeEvent('Lunch', day, { start: '12:00', end: '13:00', colorId: '11' }),
    makeEvent('Holiday', day, { allDay: true, start: null, end: null }),
    makeEvent('Night', day, { start: '22:00', end: '01:00', sourceId: 'club' }),
    makeEvent('Declined', day, { myResponse: 'declined' }),
    makeEvent('Hidden', day),
    makeEvent('Elsewhere', day, { sourceId: 'off' }),
    makeEvent('Breakfast', tomorrow, { start: '06:30', end: null }),
    makeEvent('Gig', '2026-03-13', { start: '19:00', end: '19:30' }),
  ],
  settings: { hiddenEvents: ['ev-hidden'] },
  tasks: [
    makeTask('Call', on(day, { scheduledStart: '11:00', estimateMin: 5 })),
    makeTask('Bake', on(day, { starred: true })),
    makeTask('Late', on(day, { scheduledStart: '23:50', estimateMin: 60 })),
    makeTask('Tax', on(yesterday, { deadline: day, scheduledStart: '08:00' })),
    makeTask('Diary', { scheduledFor: day, listId: 'l-secret' }),
  ],
});

// Ordered by priority, the pinned Bake comes before Call although it has no time; ordered by time,
// it comes after the timed tasks. With 'mix', all-day events come first, then tasks without a
// time, then everything else by its start. Leaving out the calendar club removes Night.
test.each([
  [
    'tasks on top, and the next days under their names',
    { daysAhead: 3 },
    'Bake | Call (11:00) | Late (23:50) | Holiday (All day) | Lunch (12:00–13:00) | Night (22:00–01:00) | Tomorrow: | Breakfast (06:30)',
  ],
  [
    'everything by its time',
    { daysAhead: 1, taskPlace: 'mix', habits: true },
    'Holiday (All day) | Bake | Run (09:30) | Call (11:00) | Lunch (12:00–13:00) | Night (22:00–01:00) | Late (23:50)',
  ],
  [
    'deadlines below, in the order of time, without a calendar',
    { daysAhead: 1, taskPlace: 'bottom', taskOrder: 'time', whichTasks: 'both', hiddenCals: ['club'] },
    'Holiday (All day) | Lunch (12:00–13:00) | Call (11:00) | Late (23:50) | Bake | Tax (Yesterday!)',
  ],
  [
    'what was declined, and no tasks',
    { daysAhead: 1, declined: true, tasks: false, hiddenCals: ['club'] },
    'Holiday (All day) | Declined (09:00–10:00) | Lunch (12:00–13:00)',
  ],
] as const)('an agenda shows %s', (_, fields, rows) => {
  expect(rowsOf(busy, 'calendar', fields as object).join(' | ')).toBe(rows);
});

test('a task that is planned for the day before its deadline is not late there until that day has passed', () => {
  const tasks = [makeTask('Tax', { scheduledFor: day, scheduledStart: '09:00', deadline: tomorrow })];
  const plan = makePlan({ tasks });
  const fields = { whichTasks: 'both' } as const;
  // Tax appears twice, once for its plan and once for its deadline. Under Tomorrow it has no note,
  // since on the shown day its planned time has not yet passed.
  expect(rowsOf(plan, 'calendar', fields)).toEqual(['Tax (09:00)', 'Tomorrow:', 'Tax']);
  // The grid widget also names the first day, which the agenda leaves to its title.
  expect(rowsOf(plan, 'weekgrid', fields)).toEqual(['Today:', 'Tax (09:00)', 'Tomorrow:', 'Tax']);
  // Seen from Wednesday, the planned day is over, so the single row that is left is late.
  expect(rowsOf(plan, 'calendar', fields, tomorrow)).toEqual(['Tax (Yesterday!)']);
});

test('a week and a month mark the days by what they hold', () => {
  const week = contentOf(busy, 'calendar', { view: 'week', weekStart: 'sun', dateOpens: 'plan' });
  const { head, strip = [] } = week.days[day] ?? {};
  // With Sunday first, the week of Tuesday the 10th runs from the 8th to the 14th, and Tuesday is
  // at index 2 of the strip.
  expect([head, week.titleUrl, strip.map(({ dow }) => dow).join('')]).toEqual([
    'Mar 8–14',
    'dailyplan',
    'SMTWTFS',
  ]);
  // The first colour is hue 190 of the calendar home. Lunch brings a colour of its own, which is
  // the same on light and dark widgets. The last is hue 0 of club.
  expect(strip[2]).toEqual({
    dow: 'T',
    num: 10,
    today: true,
    out: false,
    // The task has no room left beside three calendars.
    dots: [
      { color: '#3f95a6', colorDark: '#86d9ea' },
      { color: '#d50000', colorDark: '#d50000' },
      { color: calendarShade(0, false), colorDark: calendarShade(0, true) },
    ],
    url: 'dailyplan',
  });
  // The day planner opens only from today; other dates lead to the calendar even with dateOpens
  // set to 'plan'.
  expect(strip[3]).toMatchObject({ today: false, url: `calendar?q=${tomorrow}` });
  // Monday holds no event, only the task Tax, so its one dot has the colour of tasks.
  expect(strip[1]?.dots).toEqual([{ color: '#8792a3', colorDark: '#8d9aad' }]);

  const month = (on: string, weekStart: 'sun' | 'mon') => {
    const config = { ...defaultWidgetConfig('calendar'), view: 'month', weekStart } as const;
    const content = buildWidgetContent(busy, config, on, 1) as Extract<WidgetContent, { view: unknown }>;
    const cells = content.days[on]?.month ?? [];
    return [content.days[on]?.head, cells.length, cells[0]?.num, cells[0]?.out];
  };
  // March 1, 2026 is a Sunday. With Monday first, the month needs six days of February before it,
  // from the 23rd, and 6 + 31 = 37 days fill six rows, or 42 cells. With Sunday first it starts on
  // the 1st and fits into 35.
  expect(month(day, 'mon')).toEqual(['March 2026', 42, 23, true]);
  expect(month(day, 'sun')).toEqual(['March 2026', 35, 1, false]);
});

test('a grid of hours holds what has a time, and shows at least the working day', () => {
  const schedule = contentOf(busy, 'schedule', { taskPlace: 'mix', habits: true, whichTasks: 'both' });
  const { grid, rows, compact, head } = schedule.days[day] ?? {};
  const blocks = grid?.blocks.map(({ title, start, end }) => [title, start / 60, end / 60]);
  // Call lasts 5 minutes but takes up a quarter of an hour. Night ends at 01:00, earlier on the
  // clock than it starts, and gets half an hour. Late would end at 00:50 and is cut at 24.
  expect(blocks).toEqual([
    ['Run', 9.5, 10],
    ['Call', 11, 11.25],
    ['Lunch', 12, 13],
    ['Night', 22, 22.5],
    ['Late', 23 + 5 / 6, 24],
  ]);
  // Bake has no time. Tax has one, but it belongs to yesterday's plan, so on the day of its
  // deadline it stands here too.
  expect(grid?.allDay.map(({ title }) => title)).toEqual(['Holiday', 'Bake', 'Tax']);
  // The earliest block starts at 9:30, yet the grid opens at 8; Late stretches its end to 24.
  expect([grid?.from, grid?.to, grid?.cols.map(({ dow }) => dow)]).toEqual([8, 24, ['Tue']]);
  // With 'mix' the tasks are in the grid, so there are no separate rows. The compact form still
  // lists all eight entries, Tax among them.
  expect([head, rows, compact?.length]).toEqual(['Tuesday Mar 10th', [], 8]);

  const week = contentOf(busy, 'weekgrid', { hiddenCals: ['club'] }).days[tomorrow];
  // Breakfast at 6:30 pulls the start down to 6, and Gig, ending at 19:30, is covered by 20.
  // Breakfast has no end and gets 30 minutes, so it stops at minute 420. Lunch stays in column 1
  // although its day has passed.
  expect(week?.grid).toMatchObject({
    from: 6,
    to: 20,
    blocks: [{ col: 1 }, { title: 'Breakfast', col: 2, end: 420 }, { col: 4 }],
  });
  // The marked column follows the shown day and not the clock: Wednesday is index 2 counted from
  // Monday.
  expect(week?.grid?.cols.findIndex(({ today }) => today)).toBe(2);
  expect(rowsOf(busy, 'weekgrid')).toEqual(['Today:', 'Bake', 'Call (11:00)', 'Late (23:50)']);
  // Rows start at the shown day, so Tuesday's tasks drop out, and no later day of the week has
  // any.
  expect(rowsOf(busy, 'weekgrid', {}, tomorrow)).toEqual([]);
});

const notebook = { id: 'np-diary', name: 'Diary', sections: [], order: 0, createdAt: '2026-01-01' };
/**
 * The second argument is the day of March as a single digit: '5' gives 2026-03-05.
 */
const written = (title: string, updatedAt: string, fields = {}) =>
  makeNote(title, { updatedAt: `2026-03-0${updatedAt}T08:00:00Z`, ...fields });

test('a note widget shows the chosen note or the latest, but a page of a secluded notebook only if it was chosen', () => {
  const plan = makePlan({
    notepads: [
      { ...notebook, secluded: true },
      { ...notebook, id: 'np-work' },
    ],
    notes: [
      written('Shopping', '2', { body: 'Milk\r\n\nEggs\n\n' }),
      written('Latest', '5'),
      written('Private', '7', { notebookId: 'np-diary', starred: true }),
      // A page that was only opened, and is still empty.
      written('', '8', { notebookId: 'np-work' }),
      // As another program may mark it.
      written('Deleted', '9', { starred: true, deletedAt: '2026-03-09T09:00:00Z' }),
    ],
  });
  const title = (fields = {}, of = plan) => contentOf(of, 'note', fields).title;
  // The three notes newer than Latest are passed over: one is in a secluded notebook, one is empty
  // and one is deleted. A chosen note that is gone gives the plain title Note and not the latest
  // note.
  expect([title(), title({ noteId: 'n-private' }), title({ noteId: 'n-gone' })]).toEqual([
    'Latest',
    'Private',
    'Note',
  ]);
  for (const noteId of ['n-gone', 'n-deleted']) {
    expect(contentOf(plan, 'note', { noteId })).not.toHaveProperty('note');
  }
  // A Windows line break counts as one break, the blank line between the words stays, and those at
  // the end go. The rows are the same on every day.
  expect(rowsOf(plan, 'note', { noteId: 'n-shopping' }, tomorrow)).toEqual(['Milk', '', 'Eggs']);
  const pinned = {
    ...plan,
    notes: plan.notes.map((note) => ({ ...note, starred: note.title === 'Shopping' })),
  };
  // A pinned note goes before a newer one: Shopping is from March 2, Latest from March 5.
  expect(title({}, pinned)).toBe('Shopping');

  const long = makePlan({ notes: [makeNote(' ', { body: 'x'.repeat(7_000) })] });
  const content = contentOf(long, 'note');
  // The heading replaces a blank title with Note, while the note itself keeps what was written.
  expect(content).toMatchObject({ title: 'Note', note: { title: ' ', cut: true } });
  // The two limits are separate: the body is cut at 6,000 characters and each row at 500.
  expect([content.note?.body.length, content.days[day]?.rows]).toEqual([
    6_000,
    [{ t: 'line', text: 'x'.repeat(500) }],
  ]);
});

test('a button opens the thing that it names, and disappears with it', () => {
  const plan = makePlan({
    lists,
    notepads: [
      { ...notebook, view: 'pages' },
      { ...notebook, id: 'np-2', name: 'Cards' },
    ],
    pillars: [makePillar('Home'), makePillar('None', { system: 'unassigned' })],
    tasks: [makeTask('Milk', { tags: ['home/shop'] })],
  });
  const url = (id: string) => resolveWidgetAction(plan, id)?.url;
  // The inbox has no address of its own, so its button resolves to the id of the list marked as
  // inbox.
  expect(['new:goal', 'find', 'open:week', 'open:inbox'].map(url)).toEqual([
    'new:goal',
    'find',
    'week',
    'list?q=l-inbox',
  ]);
  // A notebook with the view 'pages' opens as a notepad, another one as a filter on the notes. Ids
  // and tags are encoded, so the slash in home/shop becomes %2F.
  expect(['notebook:np-diary', 'notebook:np-2', 'tag:home/shop', 'pillar:p-home'].map(url)).toEqual([
    'notepad?q=np-diary',
    'notes?q=nb%3Anp-2',
    'tag?q=home%2Fshop',
    'pillar?q=p-home',
  ]);
  // An archived list counts as gone, and so does the built-in pillar for things without one.
  expect(['list:l-old', 'list:l-gone', 'pillar:p-none', 'view:db-1', 'nothing'].map(url)).toEqual(
    Array(5).fill(undefined),
  );
  const bar = contentOf(plan, 'actions', { actions: ['list:l-gone', 'list:l-house'] });
  // The button of the missing list is dropped without leaving a gap.
  expect(bar.actions).toEqual([{ label: 'House', icon: 'list', url: 'list?q=l-house' }]);
  expect(resolveWidgetAction({ ...plan, lists: [] }, 'open:inbox')).toBeUndefined();
});
