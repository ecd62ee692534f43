/*
 * Tests schedule blocks in a real browser by drawing them on a page, pressing and dragging, and
 * reading the resulting texts, sizes and stored records. Before each test the window gets a
 * desktop size and the clock is set to Wednesday 4 March 2026, which fixes what today, this week
 * and this month mean. Checks that depend on layout are polled, because the grid adapts the height
 * of its hours after the browser has measured it.
 */
import '#foundation/theme.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { surroundings } from '#foundation/signals.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import { setClock } from '#kit/clock.ts';
import { drag } from '#kit/drag.ts';
import { makeBlock, makeLayout, makeRow, type OpenPage, openPage } from '#kit/pages.ts';
import { makeEvent, makeHabit, makeTask } from '#kit/plans.ts';
import { holdPointer } from '#kit/pointer.ts';
import { buttonsNamed, choose, field, press } from '#kit/screen.ts';
import { pageTools } from '#pages/page-state.ts';
import '#kit/page-tools.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { Block, BlockConfig, Dashboard } from '#plan/document/layout-types.ts';
import { registerOpeners } from '#shell/openers.ts';
import { leavePage } from '#shell/shell-state.ts';
import { scheduleBlock } from './schedule-block.ts';

registerBlockKinds({ agenda: scheduleBlock });

/**
 * The first three lie in the week of the fixed clock, which begins on Monday 2026-03-02. The last
 * one begins the week after.
 */
const [tuesday, wednesday, thursday, nextMonday] = ['2026-03-03', '2026-03-04', '2026-03-05', '2026-03-09'];
/**
 * The title defaults to the day, so the text of an item tells for which day it was planned.
 */
const taskOn = (scheduledFor = '', title = scheduledFor, scheduledStart: string | null = null) =>
  makeTask(title, { scheduledFor, scheduledStart });

// Some tests narrow the window or move the clock without putting them back, so both are set anew
// for each test.
beforeEach(async () => {
  await page.viewport(1100, 900);
  setClock('2026-03-04T10:00:00Z');
});

/**
 * The given config comes last and can turn habits or the name on again. A config inside `fields`
 * would be overwritten.
 */
const schedule = (config: BlockConfig, fields: Partial<Block> = {}) =>
  makeBlock('agenda', { ...fields, config: { withHabits: false, showName: false, ...config } });

function openSchedule(
  config: BlockConfig,
  records: Parameters<typeof openPage>[1] = {},
  view: Partial<Dashboard> = {},
): OpenPage {
  return openPage(makeLayout([makeRow([[schedule(config)]])], view), records);
}

const textsOf = (selector: string, root: ParentNode) =>
  [...root.querySelectorAll(selector)].map(({ textContent }) => textContent);

test('a schedule can be moved through time, and starts again at today when its page is left', () => {
  const tasks = [wednesday, thursday].map((day) => taskOn(day));
  const open = openSchedule({ range: 'day' }, { tasks });
  // The last child of the block is the drawn calendar. The head with the buttons and the name of
  // the days comes before it and is left out.
  const shown = () => open.page.querySelector('.agenda')?.lastElementChild?.textContent;
  // The button for today is only drawn when today is not among the shown days.
  expect(buttonsNamed('Today', open.page)).toHaveLength(0);
  press('Next day');
  expect(shown()).toContain(thursday);
  press('Next day');
  // Two steps from Wednesday lead to Friday, which has no task.
  expect(shown()).toBe('Nothing on the calendar.');
  press('Today');
  expect(shown()).toContain(wednesday);
  press('Next day');
  // The schedule stands at Thursday here. Leaving the page clears the stored days, and the redraw
  // then has to fall back to today.
  leavePage({ page: 'views', query: '' }, { page: 'tasks', query: '' });
  drawNow();
  expect(shown()).toContain(wednesday);
});

test('on a page about next week, the button for today still leads to today', () => {
  const open = openSchedule(
    { range: 'view' },
    { tasks: [taskOn(wednesday), taskOn(nextMonday)] },
    { dates: 'nextWeek' },
  );
  expect(textsOf('.agenda-title', open.page)).toEqual([nextMonday]);
  // Today is not the day at which this schedule starts, so the press has to store it as the chosen
  // day. Forgetting the chosen day would lead back to next week.
  press('Today');
  expect(textsOf('.agenda-title', open.page)).toEqual([wednesday]);
});

test('a list ends at its limit across all days until the rest is asked for, and a task that is dropped on a day keeps its time', () => {
  // The last task has a time but no day, so it is missing from the list until it is dropped on
  // one.
  const tasks = [
    taskOn(tuesday, 'One'),
    taskOn(wednesday, 'Two', '09:00'),
    taskOn(wednesday, 'Three', '10:00'),
    taskOn(thursday, 'Four'),
    makeTask('Call', { scheduledStart: '08:15' }),
  ];
  const open = openSchedule({ range: 'week', limit: 3 }, { tasks });
  // The limit counts across days: one item of Tuesday and two of Wednesday make three, and
  // Thursday gets none.
  expect(textsOf('.agenda-title', open.page)).toEqual(['One', 'Two', 'Three']);
  const dragged = makeDraggable(makeDiv(''), 't-call', 'task');
  // Skips the first listed day and takes the second, which has to be Wednesday for the check of
  // the stored task.
  const [, day] = open.page.querySelectorAll('.agenda-day');
  document.body.append(dragged);
  if (day) drag(dragged, day);
  dragged.remove();
  expect(open.store.data.tasks.at(-1)).toMatchObject({ scheduledFor: wednesday, scheduledStart: '08:15' });
  // At 08:15 the dropped task comes before the one at 09:00 and pushes the last one over the
  // limit. Five items less three leaves the two that the button offers.
  expect(textsOf('.agenda-title', open.page)).toEqual(['One', 'Call', 'Two']);
  press('See 2 more');
  expect(textsOf('.agenda-title', open.page)).toEqual(['One', 'Call', 'Two', 'Three', 'Four']);
  expect(buttonsNamed('See 2 more', open.page)).toEqual([]);
});

test('a habit is marked for the day under which it is shown', () => {
  const open = openSchedule({ range: 'week', withHabits: true }, { habits: [makeHabit('Run')] });
  // The first of these buttons belongs to Monday, 2 March. The entry must carry that date,
  // although today is the 4th.
  buttonsNamed('Run — missed. Press to mark it done.', open.page)[0]?.click();
  expect(open.store.data.habitEntries).toMatchObject([{ date: '2026-03-02', state: 'done' }]);
  expect(buttonsNamed('Run — marked for that day. Press again to mark it missed.', open.page)).toHaveLength(
    1,
  );
});

test('the tick of a habit says what a press does, also if that isn’t marking the day done', () => {
  // Day 1 is Monday, so each of the two habits has a single tick in the week.
  const thrice = makeHabit('Drink', { recurrence: { kind: 'fixed', days: [1], timesPerDay: 3 } });
  // The id is the one that the kit gives to a habit with the title Run. The entry marks its Monday
  // as missed from the start.
  const marked = { habitId: 'hb-run', date: '2026-03-02', state: 'missed' as const };
  const habits = [makeHabit('Run', { recurrence: { kind: 'fixed', days: [1] } }), thrice];
  const open = openSchedule({ range: 'week', withHabits: true }, { habits, habitEntries: [marked] });
  const names = () => [...open.page.querySelectorAll('.item-tick')].map(({ ariaLabel }) => ariaLabel);
  expect(names()).toEqual([
    'Run — missed. Press to clear it.',
    'Drink — 0 of 3 that day. Press for one more.',
  ]);
  // The names are read once, before the first press. The loop therefore goes by the old names,
  // even though each press changes the name of its tick.
  for (const name of names()) press(name ?? '');
  // Clearing the entry leaves the day missed, as it is over, but the next press would now mark it
  // done.
  expect(names()).toEqual([
    'Run — missed. Press to mark it done.',
    'Drink — 1 of 3 that day. Press for one more.',
  ]);
});

test.each(['week', 'month'])('items of a %s open when they are pressed', (range) => {
  const opened: string[] = [];
  // These openers only note the id, so the test sees what would be opened without any window in
  // the way.
  registerOpeners({
    openTaskWindow: (_, id) => opened.push(id),
    openHabitWindow: (_, id) => opened.push(id),
    openEventPopover: (_, { id }) => opened.push(id),
  });
  const open = openSchedule(
    { range, withHabits: true },
    {
      tasks: [taskOn(wednesday, 'Call')],
      habits: [makeHabit('Run', { recurrence: { kind: 'fixed', days: [3] } })],
      events: [makeEvent('Lunch', wednesday, { sourceId: localCalendarId })],
    },
  );
  for (const title of ['Call', 'Run', 'Lunch']) {
    // Comparing the start of the text leaves room for a button that says more than the title, such
    // as a time.
    const row = [...open.page.querySelectorAll('button')].find(({ textContent }) =>
      textContent.startsWith(title),
    );
    row?.click();
  }
  expect(opened).toEqual(['t-call', 'hb-run', 'ev-lunch']);
});

test.each([{ range: 'day' }, { range: 'day', shape: 'grid' }, { range: 'month' }])(
  'the filter of the page narrows the tasks of a schedule with %o, also done ones, but not its events',
  (config) => {
    const at = { scheduledFor: wednesday, scheduledStart: '09:00' };
    // Without its own handling of done tasks the filter could drop this one, so it checks that the
    // schedule widens the filter of the page to include them.
    const done = { status: 'done', doneAt: new Date().toISOString() } as const;
    const records = {
      tasks: [makeTask('Mop', at), makeTask('Call Ann', at), makeTask('Call Bob', { ...at, ...done })],
      events: [makeEvent('Lunch', wednesday, { sourceId: localCalendarId })],
    };
    // Matches the two calls but neither Mop nor Lunch, so Lunch can only appear because events
    // aren't filtered.
    const lens = { text: 'call' };
    const { page: followed } = openSchedule(config, records, { lens });
    // The same records are drawn a second time with a block that ignores the filter, which shows
    // that Mop is missing above because of the filter alone.
    const { page: ignored } = openSchedule({ ...config, followsPreset: false }, records, { lens });
    for (const title of ['Call Ann', 'Call Bob', 'Lunch']) expect(followed.textContent).toContain(title);
    expect(followed.textContent).not.toContain('Mop');
    expect(ignored.textContent).toContain('Mop');
  },
);

test('a month has a cell for each day, which shows three items and counts the others', () => {
  const tasks = ['A', 'B', 'C', 'D', 'E'].map((title) => taskOn(wednesday, title));
  const open = openSchedule({ range: 'month', weekends: false }, { tasks });
  expect(textsOf('.agenda-month-head', open.page)).toEqual(['Mon', 'Tue', 'Wed', 'Thu', 'Fri']);
  // The text of the cell runs together: the day 4, the chips A, B and C, and +2 for the rest of
  // the five tasks.
  expect(textsOf('.is-today', open.page)).toEqual(['4ABC+2']);
});

test('the hours of a grid fill the height of their block, and scroll if the block is too low', async () => {
  const config = { range: 'day', shape: 'grid', startHour: 8, endHour: 18 };
  const open = (height: number) => {
    const { page } = openPage(makeLayout([makeRow([[schedule(config, { height })]])]));
    const box = () => page.querySelector('.tg-scroll');
    return {
      row: () => page.querySelector('.tg-hour')?.getBoundingClientRect().height ?? 0,
      // The height that doesn't fit into the box and has to be reached by scrolling. Zero means
      // that the hours fill it without overflowing.
      hidden: () => (box()?.scrollHeight ?? 0) - (box()?.clientHeight ?? 0),
    };
  };
  const roomy = open(800);
  // The new height arrives through a resize observer and an animation frame, so it can't be read
  // right after drawing.
  await expect.poll(roomy.row).toBeGreaterThan(60);
  expect(roomy.hidden()).toBe(0);
  const low = open(300);
  // An hour is never made lower than 38 pixels on a desktop. In a block of 300 pixels, the rest
  // therefore has to scroll.
  await expect.poll(low.row).toBe(38);
  expect(low.hidden()).toBeGreaterThan(100);
});

test('another week starts with its first day where not all fit side by side, and this one with today', async () => {
  // At the width of a phone the seven days don't fit side by side, so the grid has to choose where
  // to begin.
  await page.viewport(390, 800);
  const open = openSchedule({ range: 'week', shape: 'grid' });
  const firstInSight = () => {
    const hours = open.page.querySelector('.tg-hour-label')?.getBoundingClientRect().right ?? 0;
    const days = [...open.page.querySelectorAll<HTMLElement>('.tg-day')];
    // The first day whose left edge isn't covered by the names of the hours. The two pixels allow
    // for rounding.
    return days.find((day) => day.getBoundingClientRect().left > hours - 2)?.dataset.date;
  };
  await expect.poll(firstInSight).toBe(wednesday);
  // By then, the browser has told of the scrolling.
  await new Promise(requestAnimationFrame);
  // The next week doesn't contain today, so its Monday comes first, although the step started from
  // a Wednesday.
  press('Next week');
  await expect.poll(firstInSight).toBe(nextMonday);
  press('Today');
  await expect.poll(firstInSight).toBe(wednesday);
});

test('a box that is dropped on the names of the hours comes to a day that is at least half in sight', async () => {
  await page.viewport(390, 800);
  const tasks = [taskOn(thursday, 'Report', '09:00')];
  const open = openSchedule({ range: 'week', shape: 'grid' }, { tasks });
  const scroller = open.page.querySelector('.tg-scroll') ?? open.page;
  // Waits until the grid has scrolled to today. Otherwise that scrolling could undo the shift that
  // follows.
  await expect.poll(() => scroller.scrollLeft).toBeGreaterThan(0);
  // Brings the last 20 pixels of Tuesday into sight. That is less than half a day, so Tuesday must
  // not receive the box.
  scroller.scrollLeft -= 20;
  const box = open.page.querySelector('.tg-task') ?? open.page;
  // The way from the box to the left edge of the scroller. With 20 more, the pointer ends just
  // inside that edge, over the names of the hours.
  const left = scroller.getBoundingClientRect().left - box.getBoundingClientRect().left;
  holdPointer(box, 'mouse', [
    [20, 8],
    [left + 20, 8],
  ]).lift();
  expect(open.store.data.tasks[0]?.scheduledFor).toBe(wednesday);
});

test('a grid shows a night on both of its days', () => {
  // The late end counts on past midnight: 32:30 less 24 hours is 08:30 on Wednesday.
  const hours = { start: '22:00', end: '23:59', lateEnd: '32:30' };
  const night = makeEvent('Shift', tuesday, { sourceId: localCalendarId, ...hours });
  const open = openSchedule({ range: 'week', shape: 'grid', startHour: 6, endHour: 23 }, { events: [night] });
  const daysWith = [...open.page.querySelectorAll<HTMLElement>('.tg-day:has(.tg-event)')];
  expect(daysWith.map(({ dataset }) => dataset.date)).toEqual([tuesday, wednesday]);
});

test('the hours of a grid are chosen from the hours of a day, and there are at least two of them', () => {
  const config = { range: 'day', shape: 'grid', startHour: 6, endHour: 22 };
  const layout = makeLayout([makeRow([[schedule(config)]])]);
  const { store } = openPage(layout);
  pageTools.openBlockSettings(store, layout, 'agenda', undefined);
  // Registered right after opening, so the window is also closed when a check below fails.
  onTestFinished(closeSideWindow);
  const last = () => field<HTMLSelectElement>('Last hour');
  // Hours 0 to 23. Hour 24 is absent as long as it isn't chosen.
  expect([...last().options].map(({ value }) => value)).toEqual(
    Array.from({ length: 24 }, (_, at) => `${at}`),
  );
  // An end at 5 lies before the start at 6 and is moved to 6 + 2 = 8.
  choose('Last hour', '5 AM');
  expect(last().selectedOptions[0]?.text).toBe('8 AM');
  // A start at 23 pushes the end to 24, the midnight after the day. The menu calls it 12 AM and
  // offers it now that it is chosen.
  choose('First hour', '11 PM');
  expect(last().selectedOptions[0]?.text).toBe('12 AM');
});

test.each(['agenda', 'grid'])(
  'a calendar that is connected after others were chosen is shown, too (%s)',
  (shape) => {
    const calendar = (id: string) => ({ id, name: id, hue: 0, enabled: true });
    const events = ['home', 'club', 'work'].map((sourceId) =>
      makeEvent(`At ${sourceId}`, wednesday, { sourceId }),
    );
    const layout = makeLayout([makeRow([[schedule({ range: 'day', shape })]])]);
    const state = { connectedAs: null, lastSyncedAt: null, lastError: null };
    const open = openPage(layout, {
      calendar: { ...state, sources: ['home', 'club'].map(calendar) },
      events,
    });
    const { store } = open;
    pageTools.openBlockSettings(store, layout, 'agenda', undefined);
    onTestFinished(closeSideWindow);
    // The titles of the events that are found on the page, in the order in which they were made.
    const shown = () => events.flatMap(({ title }) => (open.page.textContent?.includes(title) ? title : []));
    // Pressed off and on again, home ends as it began, but the choice has now been written to the
    // config. Leaving out club then must not turn into a fixed list of what is shown.
    press('home');
    press('home');
    press('club');
    expect(shown()).toEqual(['At home']);
    // Connects work after the choice was made. Its event was there from the start, so the new
    // calendar is what brings it into sight.
    store.operate(() => {
      store.data.calendar = { ...state, sources: ['home', 'club', 'work'].map(calendar) };
    });
    drawNow();
    expect(shown()).toEqual(['At home', 'At work']);
  },
);

test('hours that were left open in the evening scroll to the new morning the next day', async () => {
  setClock('2026-03-04T17:30:00Z');
  const config = { range: 'day', shape: 'grid', startHour: 8, endHour: 18 };
  const open = openPage(makeLayout([makeRow([[schedule(config, { height: 300 })]])]));
  const place = () => open.page.querySelector('.tg-scroll')?.scrollTop;
  // A block of 300 pixels is too low for these hours, and at 17:30 the grid has to scroll down to
  // the present time.
  await expect.poll(place).toBeGreaterThan(100);
  const evening = place();
  const drawAgain = async () => {
    surroundings.note();
    drawNow();
    await Promise.resolve();
  };
  // A redraw on the same day has to leave the scroll position alone, or the hours would jump under
  // a reader.
  await drawAgain();
  expect(place()).toBe(evening);
  // The next day at 08:05 falls into the first shown hour, so the grid has to return to its top.
  vi.setSystemTime('2026-03-05T08:05:00Z');
  await drawAgain();
  expect(place()).toBe(0);
});
