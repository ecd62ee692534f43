import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { todayKey } from '#foundation/dates.ts';
import { afterTwoFrames } from '#foundation/ui/after-paint.ts';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import { setClock } from '#kit/clock.ts';
import { drag } from '#kit/drag.ts';
import { makeBlock, makeLayout, makeRow, type OpenPage, openPage } from '#kit/pages.ts';
import { makeGoal, makeHabit, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, press, pressKey, write } from '#kit/screen.ts';
import { pageTools } from '#pages/page-state.ts';
import type { FeedSpec } from '#plan/feeds/feed-spec.ts';
import { allOf, ruleCondition } from '#plan/feeds/ready-feeds.ts';
import { keepScrollPlaces } from '#shell/layers.ts';
import { builtInLayout } from '#shell/page-views.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { setQuickAddHost } from '#tasks/capture/quick-add.ts';
import type { QuickAddRequest } from '#tasks/capture/quick-add-dialog.ts';
import '#kit/page-tools.ts';
import './feed-box.ts';

beforeEach(async () => {
  await page.viewport(1200, 900);
  setClock('2025-06-04T10:00:00Z');
});

const records = () => ({
  lists: [makeList('Inbox', { isInbox: true, order: -1 }), makeList('Garden'), makeList('Work')],
  pillars: [makePillar('Home', { order: 0 }), makePillar('Job', { order: 1 })],
  tasks: [
    makeTask('Dig', { listId: 'l-garden', scheduledFor: '2025-06-04', pillarId: 'p-home' }),
    makeTask('Write', { listId: 'l-work', pillarId: 'p-job', starred: true }),
  ],
  habits: [makeHabit('Water')],
  goals: [makeGoal('Sail', { pillarId: 'p-home', status: 'dormant' })],
});

/** Opens a page with a Feed Box. Unless `spec` says otherwise, it shows all items of its kinds. */
function openFeed(
  spec: Partial<FeedSpec>,
  given: Partial<ReturnType<typeof records>> = {},
  config = {},
): OpenPage {
  const feed = { kinds: ['task'], all: true, ...spec };
  const block = makeBlock('feed', { config: { ...config, feed } });
  return openPage(makeLayout([makeRow([[block]])]), { ...records(), ...given });
}

const feedOf = ({ data: { dashboards } }: PlanStore) =>
  dashboards[0]?.rows[0]?.columns[0]?.blocks[0]?.config.feed as FeedSpec;

/** The columns with their items, such as "Today: Dig". */
const columnsIn = (root: ParentNode) =>
  [...root.querySelectorAll<HTMLElement>('.bcol')].map((column) => {
    const names = [...column.querySelectorAll('.title-t, .habit-card-label, .vcard-title')];
    return `${column.ariaLabel}: ${names.map(({ textContent }) => textContent).join(', ')}`.trim();
  });
const column = (name: string) =>
  document.querySelector<HTMLElement>(`.bcol[aria-label="${name}"]`) as HTMLElement;
const row = (title: string) => button(title).closest('.task, .habit-card') as HTMLElement;

test.each([
  [{ all: undefined }, 'Say what this should pull in', 'None'],
  [{ rules: allOf(ruleCondition('day', 'within', 'tomorrow')) }, 'None+ Task', 'Dig'],
  [
    { rules: allOf(ruleCondition('board', 'is', ['l-gone'])) },
    'Nothing can match while a rule points at something that has gone.',
    'None',
  ],
  [{ group: 'none', limit: 1 }, '1 more not shown', 'Dig'],
  [{ shape: 'wall', limit: 1 }, '1 more not shown', 'Dig'],
  [{ shape: 'gallery', limit: 1 }, '1 more not shown', 'Dig'],
  [
    { group: 'type', kinds: ['task', 'note'], rules: allOf(ruleCondition('day', 'within', 'past')) },
    'Notes',
    'None',
  ],
  [{ shape: 'wall', group: 'none' }, 'Others', 'None'],
] as [Partial<FeedSpec>, string, string][])('a box that pulls %j says “%s”', (spec, text, not) => {
  const { page: root } = openFeed(spec);
  expect(root.textContent).toContain(text);
  expect(root.textContent).not.toContain(not);
});

test('a wall is in its own order, whatever list its items are on', () => {
  const tasks = ['Sow', 'Call', 'Dig'].map((title, order) =>
    makeTask(title, { listId: title === 'Call' ? 'l-work' : 'l-garden', order }),
  );
  const { page: root } = openFeed({ shape: 'wall', group: 'board', sort: 'manual' }, { tasks });
  const tops = [...root.querySelectorAll('.note-wall-col')].map((each) => each.querySelector('.title-t'));
  expect(tops.map((title) => title?.textContent)).toEqual(['Sow', 'Call']);
});

test('a long list beside another block doesn’t push away what follows on the page, stays where it was scrolled to, and is printed whole', () => {
  const feed = { kinds: ['task'], all: true, group: 'none', limit: 0 };
  const tasks = Array.from({ length: 60 }, (_, order) => makeTask(`Task ${order}`, { order }));
  const row = makeRow([[makeBlock('text')], [makeBlock('feed', { config: { feed } })]]);
  const open = openPage(makeLayout([row]), { ...records(), tasks });
  expect(open.page.querySelector('.dash-grid')?.clientHeight).toBeLessThan(innerHeight);
  const list = () => open.page.querySelector('.feed-flat') ?? document.body;
  list().scrollTop = 300;
  const placeParts = keepScrollPlaces(document.body);
  open.drawAnew();
  placeParts(document.body);
  expect(list().scrollTop).toBe(300);

  expect(open.page.querySelectorAll('.task').length).toBeLessThan(60);
  dispatchEvent(new Event('beforeprint'));
  expect(open.page.querySelectorAll('.task')).toHaveLength(60);
});

test('an item dragged into a column is changed to fit there, which is one step to undo', async () => {
  const { store, drawAnew } = openFeed({ kinds: ['task', 'habit'], group: 'pillar', split: 'timeOfDay' });
  const task = () => store.data.tasks[0];
  await userEvent.dragAndDrop(
    row('Dig'),
    column('Job').querySelector('[aria-label="Morning"]') as HTMLElement,
  );
  expect(task()).toMatchObject({ pillarIds: ['p-job'] });
  expect(task()?.scheduledStart).toBeTruthy();
  store.undo();
  drawAnew();
  expect(task()).toMatchObject({ pillarId: 'p-home', scheduledStart: null });

  // The same by keyboard.
  button('Dig').focus();
  pressKey('ArrowRight', { altKey: true });
  expect(task()?.pillarIds).toEqual(['p-job']);
});

test.each([
  ['Morning', 'timeOfDay', { scheduledStart: '10:30' }],
  ['Job', 'pillar', { pillarIds: ['p-job'] }],
])('a task dropped in the section %s of another list is there afterwards', (section, split, fields) => {
  const dig = makeTask('Dig', { ...records().tasks[0], scheduledStart: '10:30' });
  const tasks = [dig, makeTask('Write', { listId: 'l-work', scheduledStart: '09:00', pillarId: 'p-job' })];
  const { store } = openFeed({ group: 'boardOnly', split }, { tasks });
  drag(row('Dig'), column('Work').querySelector(`[aria-label="${section}"]`) ?? expect.fail(section));
  expect(store.data.tasks[0]).toMatchObject({ listId: 'l-work', ...fields });
});

test('a column refuses an item that no change could make fit', async () => {
  const { page: root } = openFeed({ group: 'day' }, { tasks: [makeTask('Dig')] });
  expect(column('Overdue').classList).toContain('is-closed');
  const adders = (name: string) => column(name).querySelectorAll('.column-adders button').length;
  expect([adders('Today'), adders('Overdue')]).toEqual([1, 0]);
  await userEvent.dragAndDrop(row('Dig'), column('Overdue'));
  expect(columnsIn(root)).toContain('No date: Dig');
});

test('by keyboard, a task passes a custom column that it fits already, but that an earlier one keeps it from', () => {
  const cols = ['today', 'scheduled', 'nodate'].map((rule) => ({ id: rule, name: rule, rule }));
  const tasks = [makeTask('Dig', { scheduledFor: todayKey() })];
  const { page: root } = openFeed({ group: 'columns', cols }, { tasks });
  expect(columnsIn(root)).toContain('today: Dig');
  button('Dig').focus();
  pressKey('ArrowRight', { altKey: true });
  expect(columnsIn(root)).toContain('nodate: Dig');
});

test('reordered columns keep their new order, for groups as well as custom columns', () => {
  const groups = openFeed({ group: 'pillar' });
  const moveRight = (name: string) => {
    column(name).querySelector<HTMLElement>('[data-order-stop]')?.focus();
    pressKey('ArrowRight', { altKey: true });
  };
  moveRight('Home');
  expect(columnsIn(groups.page)).toEqual(['Job: Write', 'Home: Dig']);
  expect(feedOf(groups.store).seqs).toEqual({ pillar: ['p-job', 'p-home'] });
  groups.page.remove();

  const types = openFeed({ kinds: ['task', 'habit'], group: 'type' });
  moveRight('Tasks');
  expect(columnsIn(types.page)).toEqual(['Habits: Water', 'Tasks: Write, Dig']);
  types.page.remove();

  const own = openFeed({ group: 'columns' });
  moveRight('Overdue');
  expect(feedOf(own.store).cols?.map(({ name }) => name)).toEqual([
    'Today',
    'Overdue',
    'Upcoming',
    'Unscheduled',
  ]);
});

test('custom columns can be renamed, given rules and removed, but the last one stays', async () => {
  const cols = [
    { id: 'a', name: 'Now', rule: 'today' },
    { id: 'b', name: 'Pinned', rule: 'pinned' },
  ];
  const open = openFeed({ group: 'columns', cols });
  press('Pinned Column Settings');
  await expect.poll(() => buttonsNamed('No date')).toHaveLength(1);
  press('No date');
  // The settings are still open and include the earlier change.
  const name = write('Name', 'Someday');
  name.dispatchEvent(new Event('change'));
  expect(feedOf(open.store).cols?.[1]).toMatchObject({ name: 'Someday', rule: 'nodate' });
  pressKey('Escape');
  press('Remove Now. Nothing in it is deleted.');
  expect(columnsIn(open.page)).toEqual(['Someday: Write', "Doesn't fit: Dig"]);
  expect(buttonsNamed('Remove Someday. Nothing in it is deleted.')).toEqual([]);
});

test('custom columns stay when the box is grouped otherwise while their settings are open', async () => {
  const cols = [
    { id: 'a', name: 'Now', rule: 'today' },
    { id: 'b', name: 'Pinned', rule: 'pinned' },
  ];
  const { store } = openFeed({ group: 'day', cols });
  press('Group & Sort');
  press('Use these smart columns');
  press('Now Column Settings');
  await expect.poll(() => buttonsNamed('Due later')).toHaveLength(1);
  store.undo();
  press('Due later');
  expect(feedOf(store)).toMatchObject({ group: 'day', cols: [{ id: 'a', rule: 'later' }, cols[1]] });
  pressKey('Escape');
});

test('a task that fits several custom columns says so', () => {
  const { page: root } = openFeed({
    group: 'columns',
    cols: [
      { id: 'a', name: 'Pinned', rule: 'pinned' },
      { id: 'b', name: 'Open end', rule: 'nodate' },
    ],
  });
  expect(root.querySelector('.bcol-fits')?.textContent).toBe('Also fits Open end');
});

test('the rules of a custom column come back with “Advanced”, in its settings as well as in the plan', async () => {
  const { store } = openFeed({ group: 'columns', cols: [{ id: 'a', name: 'Now', rule: 'nodate' }] });
  press('Now Column Settings');
  await expect.poll(() => buttonsNamed('Advanced')).toHaveLength(1);
  press('Advanced');
  press('+ Add a rule');
  const rules = () => feedOf(store).cols?.[0]?.filter?.rules;
  const made = rules();
  expect(made).toHaveLength(1);
  press('Due today');
  write('Name', 'Soon').dispatchEvent(new Event('change'));
  press('Advanced');
  expect(rules()).toEqual(made);
  pressKey('Escape');
});

test('the settings of the block add columns to those that were added there before', () => {
  const { store } = openFeed({ group: 'columns', cols: [{ id: 'a', name: 'Now', rule: 'today' }] });
  const [layout] = store.data.dashboards;
  if (layout) pageTools.openBlockSettings(store, layout, 'feed', undefined);
  for (const rule of ['Overdue', 'No date']) {
    press('Custom · Priority Pin');
    press('+ Add smart column');
    press(rule, document.querySelector('.columns-choices') ?? document);
    pressKey('Escape');
  }
  expect(feedOf(store).cols?.map(({ name }) => name)).toEqual(['Now', 'Overdue', 'Unscheduled']);
  closeSideWindow();
});

test('a column added to a box that is grouped otherwise groups it by its own columns', () => {
  const { store } = openFeed({ group: 'boardOnly' });
  press('+ Column');
  press('Due today');
  expect(feedOf(store)).toMatchObject({ group: 'columns' });
  expect(feedOf(store).cols?.map(({ rule }) => rule)).toEqual(['today']);
  pressKey('Escape');
});

test('an item added in a column belongs there, and a box says where an item went that it doesn’t show', async () => {
  const rules = allOf(ruleCondition('pillar', 'is', ['p-home']), ruleCondition('deadline', 'dated'));
  const open = openFeed(
    { group: 'columns', rules },
    { tasks: [makeTask('Old', { pillarId: 'p-home', deadline: '2025-07-01' })] },
  );
  let asked: QuickAddRequest | undefined;
  setQuickAddHost(open.store, (request) => {
    asked = request;
  });
  open.drawAnew();
  const addIn = (name: string) => column(name).querySelector<HTMLElement>('.bcol-add')?.click();
  addIn('Unscheduled');
  expect(asked?.defaults.day).toBeNull();
  addIn('Today');
  expect(asked?.defaults.day).toBe('2025-06-04');
  asked?.onAdd('Sow');
  expect(open.store.data.tasks[0]).toMatchObject({
    title: 'Sow',
    scheduledFor: '2025-06-04',
    pillarId: 'p-home',
  });
  await expect
    .poll(() => open.page.querySelector('[role=status]')?.textContent)
    .toBe('“Sow” was added to Inbox for Wednesday Jun 4th. It isn’t shown here.');
  // The message has been seen, so it isn't repeated.
  await new Promise<void>(afterTwoFrames);
  open.drawAnew();
  expect(open.page.querySelector('[role=status]')).toBeNull();
  open.store.undo();
  expect(open.store.data.tasks).toHaveLength(1);
});

test.each([
  ['is', 'doesn’t show', { pullFrom: { board: false } }, '“Sow” was added to Inbox. It isn’t shown here.'],
  [
    'is',
    'has no room for',
    { group: 'none', sort: 'title', limit: 1 },
    '“Sow” was added to Inbox. It isn’t shown here.',
  ],
  [
    'isn’t',
    'shows as done',
    { group: 'columns', cols: [{ id: 'a', name: 'Done', rule: 'done' }] },
    undefined,
  ],
] as const)('there %s a message about a new task that a box %s', async (_is, _shows, spec, message) => {
  const open = openFeed(spec as Partial<FeedSpec>);
  setQuickAddHost(open.store, ({ onAdd }) => onAdd('Sow'));
  open.drawAnew();
  (open.page.querySelector<HTMLElement>('.bcol-add, .column-add') ?? expect.fail()).click();
  await new Promise((resolve) => setTimeout(resolve));
  open.drawAnew();
  expect(open.page.querySelector('[role=status]')?.textContent).toBe(message);
  // A message is kept until it has been seen: the next box would show it.
  await new Promise<void>(afterTwoFrames);
});

test.each([
  ['timeOfDay', 'Morning'],
  ['starred', 'Priority Pin'],
  ['pillar', 'Job'],
] as const)('a habit added in a column by %s is in that column', (group, name) => {
  const lists = [makeList('Garden', { pillarId: 'p-home' })];
  const fields = { listId: 'l-garden', pillarId: 'p-job', at: '08:00', pinned: true } as const;
  const rules = allOf(ruleCondition('board', 'is', ['l-garden']));
  const open = openFeed({ kinds: ['habit'], group, rules }, { lists, habits: [makeHabit('Water', fields)] });
  setQuickAddHost(open.store, ({ onAdd }) => onAdd('Stretch'));
  open.drawAnew();
  column(name).querySelector<HTMLElement>('.bcol-add')?.click();
  open.drawAnew();
  expect(columnsIn(open.page)).toContain(`${name}: Water, Stretch`);
});

test('goals can be added to a shelf, and dragged to another one', async () => {
  const { store } = openFeed({ kinds: ['vision'], group: 'visionStage', shape: 'gallery' });
  press('Add achieved goal to Achieved goals');
  write('Title', 'Debt free');
  pressKey('Enter');
  expect(store.data.goals[1]).toMatchObject({
    title: 'Debt free',
    status: 'achieved',
    achievedAt: todayKey(),
  });
  const card = document.querySelector('[data-feed-item="g-sail"]') as HTMLElement;
  await userEvent.dragAndDrop(card, document.querySelector('[aria-label="Active goals"]') as HTMLElement);
  expect(store.data.goals[0]?.status).toBe('active');
});

test('changing the layout of a box on a page that nobody has arranged stores it', () => {
  const open = openPage(builtInLayout('today'), records(), { view: 'today', query: '' });
  expect(columnsIn(open.page)).toEqual(['Tasks: Dig', 'Habits: Water']);
  const choose = (part: string, choice: string) => {
    const parts = [...document.querySelectorAll('.group-sort-part')];
    press(
      choice,
      parts.find((each) => each.querySelector('h2')?.textContent === part),
    );
  };
  press('Group & Sort');
  choose('Show as', 'List');
  choose('Segments', 'Pillar');
  expect(columnsIn(open.page)).toEqual(['Home: Dig', 'No pillar: Water']);
  expect(open.page.querySelector('.strip.is-list')).not.toBeNull();
});

test.each(['none', 'type'])('marking a task done moves no other item in a box grouped by %s', (group) => {
  const { store, drawAnew } = openFeed({ kinds: ['task', 'habit'], group });
  const standing = () => [row('Dig'), row('Water')].flatMap((each) => [each, each.parentElement]);
  const before = standing();
  store.toggleTaskDone('t-write');
  drawAnew();
  expect(row('Write').matches('.done')).toBe(true);
  for (const [at, element] of standing().entries()) expect(element).toBe(before[at]);
});
