import './time-grid.css';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { weekDates } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { surroundings } from '#foundation/signals.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { drag, dragOver } from '#kit/drag.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeEvent, makeHabit, type makePlan, makeTask } from '#kit/plans.ts';
import { holdPointer } from '#kit/pointer.ts';
import { button, buttonsNamed, press, pressKey, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openNew as openCreateSheet } from '#tasks/capture/create-sheet.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';
import { placeGridScrolls, saveGridScrolls } from './grid-scrolls.ts';
import { renderTimeGrid } from './time-grid.ts';
import type { TimeGridOptions } from './time-grid-context.ts';

const main = document.createElement('main');
const [tuesday, wednesday, thursday] = ['2026-03-03', '2026-03-04', '2026-03-05'] as const;

const openNew = vi.fn();
const opened: string[] = [];

beforeEach(async () => {
  await page.viewport(1200, 1000);
  setClock('2026-03-04T10:00:00Z');
  document.body.append(main);
  registerOpeners({
    openNew,
    openTaskWindow: (_store, id) => void opened.push(id),
    openHabitWindow: (_store, id) => void opened.push(id),
    openEventPopover: (_store, { id }) => void opened.push(id),
  });
});
afterEach(() => {
  document.body.replaceChildren();
  openNew.mockClear();
  opened.length = 0;
});

const family: CalendarSource = { id: 'home', name: 'Family', hue: 30, enabled: true, writable: false };

function makeWeek(records: Parameters<typeof makePlan>[0]): PlanStore {
  const store = makeStore({
    calendar: { connectedAs: null, lastSyncedAt: null, lastError: null, sources: [family] },
    ...records,
  });
  googleClient().useLocal(makeLocalCalendarSource(store));
  return store;
}

const own = (title: string, fields: object = {}) =>
  makeEvent(title, wednesday, { sourceId: localCalendarId, ...fields });

/** Shows three days from six o'clock on, with 40 pixels per hour. */
function show(store: PlanStore, options: TimeGridOptions = {}): () => void {
  const days = [tuesday, wednesday, thursday];
  return showInParts(main, () =>
    renderTimeGrid(store, wednesday, { days, row: 40, endHour: 22, ...options }),
  );
}

const column = (day: string): HTMLElement => {
  const found = main.querySelector<HTMLElement>(`.tg-day[data-date="${day}"]`);
  if (!found) throw new Error(`There is no day ${day}`);
  return found;
};
const box = (title: string): HTMLElement => {
  const found = [...main.querySelectorAll<HTMLElement>('.tg-box')].find(
    (each) => each.querySelector('.tg-title')?.textContent === title,
  );
  if (!found) throw new Error(`There is no box ${title}`);
  return found;
};
/** The text of the previews of new items on the shown days. */
const draftText = () =>
  [...main.querySelectorAll('.tg-draft')].map(({ textContent }) => textContent).join('');
const titles = (day: string) =>
  [...column(day).querySelectorAll('.tg-title')].map((each) => each.textContent);
const hourY = (hour: number) => (hour - 6) * 40;

/** Drags a box with the mouse by a distance in pixels. `from` is where it is grabbed. */
function dragBox(title: string, dx: number, dy: number, from = 20): void {
  holdPointer(box(title), 'mouse', [
    [20, from],
    [20 + dx, from + dy],
  ]).lift();
}

describe('the shown days', () => {
  test('show a task that follows an event as the event’s checkbox, unless the task has its own time', () => {
    const store = makeWeek({
      events: [own('Interview'), own('Lunch', { start: '12:00', end: '13:00' })],
      tasks: [
        makeTask('Prepare', { scheduledFor: wednesday, scheduledStart: '09:00', eventId: 'ev-interview' }),
        makeTask('Book', { scheduledFor: wednesday, scheduledStart: '12:00', eventId: 'ev-lunch' }),
        makeTask('Call', {
          scheduledFor: wednesday,
          scheduledStart: '12:00',
          eventId: 'ev-lunch',
          status: 'done',
        }),
        makeTask('Own', {
          scheduledFor: wednesday,
          scheduledStart: '09:30',
          eventId: 'ev-interview',
          eventOwnTime: true,
        }),
      ],
    });
    show(store);
    expect(titles(wednesday)).toEqual(['Interview', 'Own', 'Lunch']);
    press('Mark its task done');
    expect(recordById(store.data.tasks, 't-prepare')?.status).toBe('done');
    expect(box('Interview').matches('.is-done')).toBe(true);
    // With several tasks, pressing the checkbox opens them.
    press('1 of 2 tasks done');
    expect(opened).toEqual(['ev-lunch']);
  });

  test('say “done” also of a task that was just ticked below them, and of a habit that was marked elsewhere', () => {
    const store = makeWeek({
      events: [own('Interview')],
      habits: [makeHabit('Run', { at: '07:00' })],
      tasks: [
        makeTask('Write', { scheduledFor: wednesday, scheduledStart: '12:00' }),
        makeTask('Prepare', { scheduledFor: wednesday, scheduledStart: '09:00', eventId: 'ev-interview' }),
      ],
    });
    showInParts(main, () =>
      makeDiv(
        '',
        part('hours', () => renderTimeGrid(store, wednesday, { endHour: 14 })),
        part('rows', () => makeDiv('', ...store.data.tasks.map((task) => renderTaskRow(store, task)))),
      ),
    );
    const above = ['Mark done: Run', 'Mark done: Write', 'Mark its task done'].map((name) => button(name));
    for (const tick of buttonsNamed('Mark done')) tick.click();
    store.setHabitState('hb-run', 'done', wednesday);
    for (const tick of above) tick.click();
    expect(store.habitState('hb-run', wednesday)).toBe('done');
    expect(buttonsNamed('Mark not done: Write')).toHaveLength(1);
    expect(buttonsNamed('Run — marked for today. Press again to mark it missed.')).toHaveLength(1);
    expect(store.data.tasks.map(({ status }) => status)).toEqual(['done', 'done']);
  });

  test('keep the focus on the day of a marked habit, so that the next press takes it back', async () => {
    const store = makeWeek({ habits: [makeHabit('Run', { at: '07:00' })] });
    show(store);
    column(wednesday).querySelector<HTMLElement>('.tg-habit button')?.focus();
    const marks = () => [tuesday, wednesday].map((day) => store.habitState('hb-run', day));
    const before = marks();
    await userEvent.keyboard('{Enter}');
    drawNow();
    expect(marks()).toEqual([before[0], 'done']);
    expect(document.activeElement?.closest('.tg-day')).toBe(column(wednesday));
    await userEvent.keyboard('{Enter}');
    expect(marks()).toEqual([before[0], 'missed']);
  });

  test('keep the focus on a habit that is moved to another day by key', async () => {
    const store = makeWeek({ habits: [makeHabit('Run', { at: '07:00' })] });
    show(store);
    column(wednesday).querySelector<HTMLElement>('.tg-habit .tg-open')?.focus();
    await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}');
    press('Just this oneWed Mar 4 → Thu Mar 5 7 AM');
    const focusedDay = () => document.activeElement?.closest<HTMLElement>('.tg-day')?.dataset.date;
    await expect.poll(focusedDay).toBe(thursday);
  });

  test('keep the focus on an event whose series is split by a key', async () => {
    const store = makeWeek({ events: [own('Tea', { start: '15:00', end: '16:00' })] });
    const recurrence = ['RRULE:FREQ=DAILY'];
    store.addLocalSeries({ title: 'Yoga', date: tuesday, start: '10:00', end: '11:00', recurrence });
    show(store);
    const focused = () => {
      const opener = document.activeElement;
      return [opener?.closest<HTMLElement>('.tg-day')?.dataset.date, opener?.textContent];
    };
    column(wednesday).querySelector<HTMLElement>('.tg-open')?.focus();
    for (const [keys, day, says] of [
      ['{Alt>}{ArrowDown}{/Alt}', wednesday, 'Yoga10:30 AM–11:30 AM'],
      ['{Alt>}{ArrowRight}{/Alt}', thursday, 'Yoga10:30 AM–11:30 AM'],
    ] as const) {
      await userEvent.keyboard(keys);
      await userEvent.keyboard('{ArrowDown}{Enter}');
      await expect.poll(focused).toEqual([day, says]);
    }
  });

  test('are extended by earlier or later hours if something happens then', () => {
    const store = makeWeek({ tasks: [makeTask('Fly', { scheduledFor: thursday, scheduledStart: '04:30' })] });
    show(store);
    const firstHour = () => main.querySelector('.tg-hour-label')?.textContent;
    expect([firstHour(), box('Fly').style.top]).toEqual(['4 AM', '22px']);
    store.deleteTask('t-fly');
    drawNow();
    expect(firstHour()).toBe('6 AM');
  });

  test('show habits at their own time, or at the one set for that day', () => {
    const habits = [
      makeHabit('Run', { at: '07:00', planTimes: { [wednesday]: '18:00', [thursday]: '' } }),
      makeHabit('Read', { at: '21:00', pinned: true }),
    ];
    show(makeWeek({ habits, habitEntries: [{ habitId: 'hb-read', date: tuesday, state: 'skipped' }] }));
    expect([tuesday, wednesday, thursday].map(titles)).toEqual([['Run'], ['Run', 'Read'], ['Read']]);
    expect(box('Run').querySelector('.tg-time')?.textContent).toBe('7 AM');
    show(makeWeek({ habits }), { habits: 'pinned' });
    expect(titles(wednesday)).toEqual(['Read']);
  });

  test('leave out habits that rest, but not those that were put on a day by hand', () => {
    const planTimes = { [wednesday]: '18:00' };
    const habits = [
      makeHabit('Paused', { at: '07:00', planTimes, pausedFrom: wednesday, pausedUntil: thursday }),
      makeHabit('Graduated', { at: '07:00', planTimes, status: 'graduated' }),
      makeHabit('Swim', { recurrence: { kind: 'fixed', days: [2] }, planTimes }),
    ];
    show(makeWeek({ habits }));
    expect([tuesday, wednesday, thursday].map(titles)).toEqual([['Paused'], ['Swim'], []]);
  });

  test('can collapse the all-day row into a number', () => {
    const allDay = { allDay: true, start: null, end: null };
    const store = makeWeek({
      events: [own('Trip', allDay), own('Fair', allDay)],
      tasks: [
        makeTask('Pack', { scheduledFor: thursday }),
        makeTask('Shop', { scheduledFor: thursday }),
        makeTask('Call', { scheduledFor: thursday, status: 'done' }),
      ],
    });
    show(store, { allDayRow: true });
    press('▾2 all-day events & 2 tasks');
    expect(main.querySelector('.tg-chip')).toBeNull();
    press('▸2 all-day events & 2 tasks');
    press('2 tasks');
    const rows = () => [...document.querySelectorAll('.day-tasks-title')].map((each) => each.textContent);
    press('Mark done: Pack');
    // Otherwise another task would be where one was just ticked.
    expect(rows()).toEqual(['Pack', 'Shop', 'Call']);
    press('Mark done: Shop');
    expect(button('3 done')).toBeTruthy();
    // The popover only keeps tasks that are still untimed on this day.
    for (const id of ['t-pack', 't-shop', 't-call']) store.scheduleTask(id, thursday, '10:00');
    drawNow();
    expect(document.querySelector('.field-pop')).toBeNull();
  });
});

test('on a phone, a checkbox has room for a finger, but the title opens the task', async () => {
  const { classList } = document.documentElement;
  classList.add('is-phone');
  onTestFinished(() => classList.remove('is-phone'));
  show(makeWeek({ tasks: [makeTask('Report', { scheduledFor: wednesday, scheduledStart: '09:00' })] }), {
    days: [wednesday],
  });
  const placeOf = (part: string) =>
    box('Report').querySelector(part)?.getBoundingClientRect() ?? new DOMRect();
  const pressed = (x: number, y: number) => document.elementFromPoint(x, y)?.closest('button')?.className;
  await vi.waitFor(() => {
    const tick = placeOf('.item-tick');
    const [x, y] = [tick.x + tick.width / 2, tick.y + tick.height / 2];
    const around = [pressed(x - 12, y), pressed(x + 11, y), pressed(x, y - 12), pressed(x, y + 11)];
    expect(around).toEqual(Array(4).fill('item-tick'));
  });
  const title = placeOf('.tg-title');
  expect(pressed(title.x + 1, title.y + title.height / 2)).toBe('tg-open');
});

test.each([
  ['on a phone', 1],
  ['of a full day', 5],
])('in a narrow box %s, a press on the checkbox opens the item', async (where, sideBySide) => {
  await page.viewport(600, 1000);
  const { classList } = document.documentElement;
  classList.toggle('is-phone', where === 'on a phone');
  onTestFinished(() => classList.remove('is-phone'));
  const interview = own('Interview');
  const prepare = makeTask('Prepare', {
    eventId: interview.id,
    scheduledFor: wednesday,
    scheduledStart: '09:00',
  });
  const tasks = Array.from({ length: sideBySide }, (_, count) =>
    makeTask(`Report ${count}`, { scheduledFor: wednesday, scheduledStart: '09:00' }),
  );
  show(makeWeek({ events: [interview], tasks: [prepare, ...tasks] }), { days: weekDates() });
  await vi.waitFor(() => {
    const ticks = [...main.querySelectorAll('.tg-check, .item-tick')].map((tick) => {
      const { x, y, width, height } = tick.getBoundingClientRect();
      return document.elementFromPoint(x + width / 2, y + height / 2)?.closest('button')?.className;
    });
    expect(ticks).toEqual(Array(sideBySide + 1).fill('tg-open'));
  });
});

test('a finger can drag a task out of the list of a day to an hour below that list', async () => {
  const tasks = ['Pack', 'Shop'].map((title) => makeTask(title, { scheduledFor: thursday }));
  const store = makeWeek({ tasks });
  show(store, { allDayRow: true });
  press('2 tasks');
  const target = document.querySelector('.day-tasks-open');
  const day = main.querySelector(`.tg-day[data-date="${thursday}"]`)?.getBoundingClientRect();
  const list = document.querySelector('.field-pop')?.getBoundingClientRect();
  if (!target || !day || !list) throw new Error('The list of the day is missing');
  const touch = (type: string, clientX: number, clientY: number) => {
    const at = new Touch({ identifier: 1, target, clientX, clientY });
    const touches = type === 'touchend' ? [] : [at];
    target.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches }));
  };
  const to = [day.left + day.width / 2, list.bottom - 10] as const;
  touch('touchstart', list.left + 40, list.top + 40);
  await new Promise((rested) => setTimeout(rested, 520));
  touch('touchmove', ...to);
  touch('touchend', ...to);
  expect(store.data.tasks.filter(({ scheduledStart }) => scheduledStart)).toHaveLength(1);
});

test('a grid that scrolls by itself starts at the current time, and keeps its scroll position', () => {
  setClock('2026-03-04T15:00:00Z');
  const store = makeWeek({});
  const scroller = () => {
    const grid = renderTimeGrid(store, wednesday, { row: 40 });
    const box = makeDiv('tg-scroll', grid);
    box.style.cssText = 'height: 300px; overflow: auto';
    main.replaceChildren(box);
    return box;
  };
  const first = scroller();
  placeGridScrolls(main, main, true);
  expect(first.scrollTop).toBe(hourY(15) - 40);
  first.scrollTop = 100;
  const places = saveGridScrolls(main);
  const next = scroller();
  placeGridScrolls(main, main, false, places);
  expect(next.scrollTop).toBe(100);
});

test('a change on a day leaves the line at the current time', () => {
  const store = makeWeek({ tasks: [makeTask('Pack')] });
  show(store);
  const line = () => main.querySelector<HTMLElement>('.tg-now')?.style.top;
  expect(line()).toBe(`${hourY(10)}px`);
  setClock('2026-03-04T15:00:00Z');
  store.scheduleTask('t-pack', wednesday, '12:00');
  drawNow();
  expect(line()).toBe(`${hourY(15)}px`);
});

test('a page with hours starts at the current time, except on a phone', () => {
  setClock('2026-03-04T15:00:00Z');
  const screen = makeDiv('', renderTimeGrid(makeWeek({}), wednesday, { row: 100 }));
  main.replaceChildren(screen);
  const { documentElement: phone } = document;
  placeGridScrolls(screen, phone, true);
  expect(phone.scrollTop).toBe(0);
  screen.style.cssText = 'height: 500px; overflow: auto';
  placeGridScrolls(screen, screen, true);
  expect(screen.scrollTop).toBeGreaterThan(500);
});

describe('creating an item at an empty time', () => {
  const asked = () => openNew.mock.calls.map(([, { kind, slot }]) => [kind, slot]);

  test('a press selects the half hour, and drawing selects a longer period', () => {
    show(makeWeek({}));
    const { left, top } = column(thursday).getBoundingClientRect();
    column(thursday).dispatchEvent(
      new MouseEvent('click', { bubbles: true, clientX: left + 30, clientY: top + hourY(10.7) }),
    );
    expect(draftText()).toBe('(No title)10:30 AM – 11:30 AM');
    // A redraw of the surroundings must not lose the preview.
    surroundings.note();
    drawNow();
    expect(draftText()).toBe('(No title)10:30 AM – 11:30 AM');
    holdPointer(column(thursday), 'mouse', [
      [30, hourY(10.7)],
      [30, hourY(9.2)],
    ]).lift();
    expect(asked()).toEqual([
      ['event', { date: thursday, start: '10:30' }],
      ['event', { date: thursday, start: '09:00', lengthMin: 120 }],
    ]);
    openNew.mock.lastCall?.[1].onClose(false);
    drawNow();
    expect(draftText()).toBe('');
  });

  test('a press beside the open event only closes it', async () => {
    registerOpeners({ openNew: openCreateSheet });
    show(makeWeek({}), { allDayRow: true });
    const pressAt = async (day: string, hour: number) => {
      // The sheet opens to the right of the pointer.
      await userEvent.click(column(day), { position: { x: 5, y: hourY(hour) + 5 }, force: true });
      drawNow();
    };
    await pressAt(wednesday, 9);
    await userEvent.keyboard('Swim');
    drawNow();
    expect(draftText()).toBe('Swim9 AM – 10 AM');
    await pressAt(wednesday, 14);
    expect(draftText()).toBe('');
  });

  test('a moving finger scrolls, and a resting one draws', async () => {
    show(makeWeek({}));
    /** Whether the browser sends a click after the touch, which would press what has opened there. */
    const isClickNext = () =>
      column(thursday).dispatchEvent(new TouchEvent('touchend', { bubbles: true, cancelable: true }));
    const scrolls = holdPointer(column(thursday), 'touch', [
      [30, 100],
      [30, 130],
    ]);
    scrolls.lift();
    expect(openNew).not.toHaveBeenCalled();
    expect(isClickNext()).toBe(true);
    const draws = holdPointer(column(thursday), 'touch', [[30, hourY(10)]]);
    await vi.waitFor(() => expect(main.querySelector('.tg-ghost')).not.toBeNull());
    const menu = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
    const mayOpen = column(thursday).dispatchEvent(menu);
    expect(mayOpen, 'the browser may open its menu, which ends the touch').toBe(false);
    draws.move([30, hourY(11.2)]);
    draws.lift();
    expect(asked()).toEqual([['event', { date: thursday, start: '10:00', lengthMin: 90 }]]);
    expect(isClickNext()).toBe(false);
  });

  test('a finger draws right below an event, although the browser gives the touch to the event', async () => {
    const store = makeWeek({ events: [own('Stand-up', { end: '09:30' })] });
    show(store);
    const below = box('Stand-up').offsetHeight + 10;
    const draws = holdPointer(box('Stand-up'), 'touch', [[30, below]]);
    await vi.waitFor(() => expect(column(wednesday).querySelector('.tg-ghost')).not.toBeNull());
    draws.move([30, below + 40]);
    draws.lift();
    expect(asked()).toEqual([['event', { date: wednesday, start: '09:30', lengthMin: 90 }]]);
    expect(store.data.events[0]?.end).toBe('09:30');
  });

  test('a finger resizes an hour also from right below its lower edge', async () => {
    const store = makeWeek({ events: [own('Interview')] });
    show(store);
    const edge = box('Interview').offsetHeight + 2;
    const held = holdPointer(box('Interview'), 'touch', [[30, edge]]);
    await vi.waitFor(() => expect(box('Interview').matches('.is-lifted')).toBe(true));
    held.move([30, edge + 40]);
    held.lift();
    await vi.waitFor(() => expect(store.data.events).toMatchObject([{ start: '09:00', end: '11:00' }]));
  });
});

/** What screen readers read out. */
const heard = () => [...document.querySelectorAll('.spoken')].map((each) => each.textContent).join('');

test('the arrow keys move between days and boxes, and Enter creates an item', async () => {
  const at = (title: string, day: string, scheduledStart: string) =>
    makeTask(title, { scheduledFor: day, scheduledStart });
  show(
    makeWeek({
      tasks: [
        at('Early', tuesday, '07:00'),
        at('Late', tuesday, '15:00'),
        at('Tea', thursday, '14:00'),
        at('Sleep', thursday, '21:00'),
      ],
    }),
    { allDayRow: true },
  );
  const focused = () => document.activeElement?.querySelector('.tg-title')?.textContent;
  // The browser shows the focus only after a key.
  await userEvent.keyboard('{Shift}');
  box('Early').querySelector<HTMLElement>('.tg-open')?.focus();
  const path = ['ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowLeft'].map((key) => {
    pressKey(key);
    return focused();
  });
  expect(path).toEqual(['Late', 'Tea', 'Sleep', 'Late']);

  column(tuesday).focus();
  for (const key of ['ArrowRight', 'ArrowDown']) pressKey(key);
  pressKey('ArrowDown', { shiftKey: true });
  await vi.waitFor(() => expect(heard()).toBe('9:30 AM – 10:30 AM'));
  pressKey('Enter');
  expect(openNew.mock.lastCall?.[1].slot).toEqual({ date: wednesday, start: '09:30', lengthMin: 60 });

  // The preview moves to the time that was typed in the title.
  openNew.mock.lastCall?.[1].onTyped('Shift', { day: thursday, allDay: false, start: '20:00', minutes: 630 });
  drawNow();
  expect(draftText()).toBe('Shift8 PM – 6:30 AM');
  openNew.mock.lastCall?.[1].onTyped('Tea', { day: thursday, allDay: false, start: '16:00', minutes: 30 });
  drawNow();
  expect(column(thursday).querySelector('.tg-draft')?.textContent).toBe('Tea4 PM – 4:30 PM');
  expect(draftText()).toBe('Tea4 PM – 4:30 PM');
  openNew.mock.lastCall?.[1].onTyped('Tea', { day: wednesday, allDay: true, start: '16:00', minutes: 30 });
  drawNow();
  expect([draftText(), main.querySelector('.tg-allday .tg-chip')?.textContent]).toEqual(['Tea', 'Tea']);

  // After creating, the keyboard selection moves on, so that it doesn't cover the new item. The sheet returns the focus
  // before it reports that it is closed. Without keyboard use there is no selection.
  column(thursday).focus();
  openNew.mock.lastCall?.[1].onClose(true);
  await vi.waitFor(() => expect(main.querySelector('.tg-mark')?.textContent).toBe('4:30 PM – 5 PM'));
  pressKey('Enter');
  expect(openNew.mock.lastCall?.[1].slot).toEqual({ date: thursday, start: '16:30' });
  holdPointer(column(thursday), 'mouse', [
    [30, hourY(16)],
    [30, hourY(17)],
  ]).lift();
  openNew.mock.lastCall?.[1].onClose(true);
  column(tuesday).focus();
  expect(main.querySelector('.tg-mark')).toBeNull();
});

describe('dragging', () => {
  test('moves a task to another time and day, and undoing once moves it back', async () => {
    const store = makeWeek({
      tasks: [makeTask('Report', { scheduledFor: wednesday, scheduledStart: '09:00' })],
    });
    show(store);
    const task = () => {
      const { scheduledFor, scheduledStart, estimateMin } = recordById(store.data.tasks, 't-report') ?? {};
      return [scheduledFor, scheduledStart, estimateMin];
    };
    // What covers the day for a moment doesn't matter.
    const toast = makeDiv('toast');
    toast.style.cssText = 'position: fixed; inset: 0; max-width: none; translate: none; width: auto';
    document.body.append(toast);
    dragBox('Report', column(wednesday).offsetWidth, 80, 8);
    toast.remove();
    expect(task()).toEqual([thursday, '11:00', 30]);
    store.undo();
    expect(task()).toEqual([wednesday, '09:00', 30]);

    dragBox('Report', main.offsetWidth, 80, 8);
    expect(task()).toEqual([wednesday, '09:00', 30]);
    // Tiny movements don't count as a drag, and a click on the lower edge opens the task as elsewhere.
    dragBox('Report', 0, 3, 8);
    expect(task()).toEqual([wednesday, '09:00', 30]);
    const { height } = box('Report').getBoundingClientRect();
    await page.elementLocator(box('Report')).click({ position: { x: 40, y: height - 3 } });
    expect(opened).toContain('t-report');
    holdPointer(box('Report'), 'mouse', [
      [10, height - 3],
      [10, height + 57],
    ]).lift();
    expect(task()).toEqual([wednesday, '09:00', 120]);
  });

  test('onto the names of the hours moves a task to the first day beside them', () => {
    const store = makeWeek({
      tasks: [makeTask('Report', { scheduledFor: thursday, scheduledStart: '09:00' })],
    });
    show(store);
    const { left } = main.getBoundingClientRect();
    dragBox('Report', left - box('Report').getBoundingClientRect().left, 0, 8);
    expect(recordById(store.data.tasks, 't-report')?.scheduledFor).toBe(tuesday);
  });

  test('half an hour can be taken below its middle', () => {
    const store = makeWeek({
      tasks: [makeTask('Report', { scheduledFor: wednesday, scheduledStart: '09:00' })],
    });
    show(store);
    const { height } = box('Report').getBoundingClientRect();
    dragBox('Report', 0, 40, height * 0.7);
    const { scheduledStart, estimateMin } = recordById(store.data.tasks, 't-report') ?? {};
    expect([scheduledStart, estimateMin]).toEqual(['10:00', 30]);
  });

  test('the lower edge down doesn’t shorten what ends after midnight', () => {
    const film = own('Film', { start: '21:30', end: '23:59', lateEnd: '24:30' });
    const store = makeWeek({ events: [film] });
    show(store, { endHour: 24 });
    const dragEdge = (dy: number) => {
      const { height } = box('Film').getBoundingClientRect();
      holdPointer(box('Film'), 'mouse', [
        [10, height - 3],
        [10, height - 3 + dy],
      ]).lift();
      const { start, end, lateEnd: after } = recordById(store.data.events, film.id) ?? {};
      return [start, end, after];
    };
    expect(dragEdge(30)).toEqual(['21:30', '23:59', '24:30']);
    expect(dragEdge(-40)).toEqual(['21:30', '23:00', undefined]);
  });

  test('is cancelled by Escape and by a redraw', () => {
    const store = makeWeek({
      tasks: [makeTask('Report', { scheduledFor: wednesday, scheduledStart: '09:00' })],
    });
    const redraw = show(store);
    const hold = () =>
      holdPointer(box('Report'), 'mouse', [
        [20, 8],
        [20, 48],
      ]);
    const dropped = hold();
    pressKey('Escape');
    dropped.lift();
    const held = hold();
    redraw();
    held.move([20, 88]);
    held.lift();
    expect(recordById(store.data.tasks, 't-report')?.scheduledStart).toBe('09:00');
  });

  test('can be done by keyboard, and the focus stays on the box', async () => {
    const store = makeWeek({
      tasks: [makeTask('Report', { scheduledFor: wednesday, scheduledStart: '09:00' })],
    });
    show(store);
    box('Report').querySelector<HTMLElement>('.tg-open')?.focus();
    for (const [key, shiftKey] of [
      ['ArrowDown', false],
      ['ArrowRight', false],
      ['ArrowDown', true],
    ] as const) {
      pressKey(key, { altKey: true, shiftKey });
      await vi.waitFor(() => expect(document.activeElement?.textContent).toMatch(/^Report/));
    }
    await vi.waitFor(() => expect(heard()).toMatch(/Thursday .*, 9:30 AM/));
    expect(recordById(store.data.tasks, 't-report')).toMatchObject({
      scheduledFor: thursday,
      scheduledStart: '09:30',
      estimateMin: 60,
    });
  });

  test('saves the new time of an event in the plan’s own calendar, and undoing once moves it back', async () => {
    const store = makeWeek({ events: [own('Interview')] });
    show(store);
    const event = () => {
      const { date, start, end } = recordById(store.data.events, 'ev-interview') ?? {};
      return [date, start, end];
    };
    dragBox('Interview', -column(wednesday).offsetWidth, 60);
    await vi.waitFor(() => expect(event()).toEqual([tuesday, '10:30', '11:30']));
    expect(titles(tuesday)).toEqual(['Interview']);
    store.undo();
    expect(event()).toEqual([wednesday, '09:00', '10:00']);
  });

  test('of the morning of a night shows the time that the whole night will have', async () => {
    const night = own('Shift', { date: tuesday, start: '20:00', end: '23:59', lateEnd: '30:30' });
    const store = makeWeek({ events: [night] });
    show(store, { startHour: 0 });
    const morning = column(wednesday).querySelector<HTMLElement>('.tg-box') ?? main;
    const { top } = morning.style;
    const held = holdPointer(morning, 'mouse', [
      [20, 20],
      [20, 100],
    ]);
    expect(morning.querySelector('.tg-time')?.textContent).toBe('10 PM–8:30 AM');
    expect(morning.style.top).toBe(top);
    held.lift();
    await vi.waitFor(() =>
      expect(recordById(store.data.events, 'ev-shift')).toMatchObject({
        date: tuesday,
        start: '22:00',
        lateEnd: '32:30',
      }),
    );
  });

  test('shows a message if the calendar refuses, and the event goes back', async () => {
    const calendar = { connectedAs: null, lastSyncedAt: null, lastError: null };
    const store = makeWeek({
      events: [own('Review', { sourceId: 'home' })],
      calendar: { ...calendar, sources: [{ ...family, writable: true }] },
    });
    show(store);
    dragBox('Review', 0, 40);
    await vi.waitFor(() => expect(document.querySelector('.calendar-problem')).not.toBeNull());
    press('Dismiss');
    expect(document.querySelector('.calendar-problem')).toBeNull();
    expect(recordById(store.data.events, 'ev-review')).toMatchObject({ start: '09:00', end: '10:00' });
  });

  test.each([
    ['This event', ['09:00', '10:30', '09:00']],
    ['This and following events', ['09:00', '10:30', '10:30']],
    ['All events', ['10:30', '10:30', '10:30']],
  ])('of a repeating event asks which ones to move: %s', async (answer, starts) => {
    const store = makeWeek({});
    store.addLocalSeries({
      title: 'Standup',
      date: tuesday,
      start: '09:00',
      end: '09:30',
      recurrence: ['RRULE:FREQ=DAILY'],
    });
    show(store);
    const shown = () =>
      [tuesday, wednesday, thursday].map((day) => store.data.events.find(({ date }) => date === day)?.start);
    holdPointer(column(wednesday).querySelector('.tg-box') ?? main, 'mouse', [
      [20, 8],
      [20, 68],
    ]).lift();
    const choice = [...document.querySelectorAll('label')].find(({ textContent }) => textContent === answer);
    choice?.click();
    press('OK');
    await vi.waitFor(() => expect(shown()).toEqual(starts));
    expect([...main.querySelectorAll('.tg-time')].map((time) => time.textContent)).toHaveLength(3);
  });

  test('by touch needs a long press first', async () => {
    const store = makeWeek({
      tasks: [makeTask('Report', { scheduledFor: wednesday, scheduledStart: '09:00' })],
    });
    show(store);
    const start = () => recordById(store.data.tasks, 't-report')?.scheduledStart;
    holdPointer(box('Report'), 'touch', [
      [20, 8],
      [20, 48],
    ]).lift();
    expect(start()).toBe('09:00');
    const zooms = holdPointer(box('Report'), 'touch', [[20, 8]]);
    await vi.waitFor(() => expect(box('Report').matches('.is-lifted')).toBe(true));
    main.dispatchEvent(
      new PointerEvent('pointerdown', { pointerId: 99, pointerType: 'touch', bubbles: true }),
    );
    zooms.move([20, 48]);
    zooms.lift();
    expect(start()).toBe('09:00');
    const held = holdPointer(box('Report'), 'touch', [[20, 8]]);
    await vi.waitFor(() => expect(box('Report').matches('.is-lifted')).toBe(true));
    held.move([20, 48]);
    held.lift();
    expect(start()).toBe('10:00');
  });

  test('a finger moves half an hour from anywhere and an hour by its words, and resizes the hour at its lower edge', async () => {
    const at = { scheduledFor: wednesday, scheduledStart: '09:00' };
    const paint = { ...at, scheduledStart: '12:00', estimateMin: 60 };
    const store = makeWeek({
      tasks: [
        makeTask('Report', at),
        makeTask('Paint', paint),
        makeTask('Cook', { ...paint, scheduledStart: '15:00' }),
      ],
    });
    show(store);
    const edgeOf = (title: string) => box(title).offsetHeight - 3;
    const time = box('Cook').querySelector('.tg-time')?.getBoundingClientRect() ?? new DOMRect();
    const timeOfCook = time.y + time.height / 2 - box('Cook').getBoundingClientRect().y;
    const places = { Report: edgeOf('Report'), Paint: edgeOf('Paint'), Cook: timeOfCook };
    for (const [title, y] of Object.entries(places)) {
      const held = holdPointer(box(title), 'touch', [[60, y]]);
      await vi.waitFor(() => expect(box(title).matches('.is-lifted')).toBe(true));
      held.move([60, y + 40]);
      held.lift();
    }
    expect(store.data.tasks.map(({ scheduledStart, estimateMin }) => [scheduledStart, estimateMin])).toEqual([
      ['10:00', 30],
      ['12:00', 120],
      ['16:00', 60],
    ]);
  });

  test('a task onto the left half of an event links it, and onto the right half gives it that time', () => {
    const store = makeWeek({
      events: [own('Interview', { sourceId: 'home' })],
      tasks: [makeTask('Prepare'), makeTask('Print')],
    });
    const row = (id: string) => makeDraggable(makeDiv(''), id);
    const [prepare, print] = [row('t-prepare'), row('t-print')];
    document.body.append(prepare, print);
    show(store);
    drag(prepare, box('Interview'), { x: 0.2, y: 0.1 });
    expect(toastText()).toBe('Linked “Prepare” to Interview');
    drag(print, box('Interview'), { x: 0.8, y: 0.1 });
    expect(store.data.tasks.map(({ eventId, scheduledStart }) => [eventId, scheduledStart])).toEqual([
      ['ev-interview', '09:00'],
      [undefined, '09:00'],
    ]);
  });

  test.each(['.tg-head', '.tg-allday-cell'])(
    'a task above the hours of a day gives it that day without a time: %s',
    (name) => {
      const store = makeWeek({
        tasks: [makeTask('Report', { scheduledFor: wednesday, scheduledStart: '09:00' })],
        events: [own('Interview', { start: '12:00', end: '13:00' })],
      });
      const row = makeDraggable(makeDiv(''), 't-report');
      document.body.append(row);
      show(store, { allDayRow: true });
      const place = () => main.querySelectorAll(name)[2] ?? main;
      const litAndPlanned = () => {
        const { scheduledFor, scheduledStart } = recordById(store.data.tasks, 't-report') ?? {};
        return [place().matches('.drop-on'), scheduledFor, scheduledStart];
      };
      /** Takes a box from the hours and holds it there. */
      const holdBox = (title: string) => {
        const [from, to] = [box(title), place()].map((each) => each.getBoundingClientRect());
        const [dx = 0, dy = 0] = from && to ? [to.left - from.left, to.top - from.top] : [];
        return holdPointer(box(title), 'mouse', [
          [20, 8],
          [dx + 20, dy + 8],
        ]).lift;
      };
      for (const hold of [() => dragOver(row, place()), () => holdBox('Report')]) {
        const drop = hold();
        expect(litAndPlanned()).toEqual([true, wednesday, '09:00']);
        drop();
        expect(litAndPlanned()).toEqual([false, thursday, null]);
        // Dropped here again, it would stay as it is.
        dragOver(row, place())();
        expect(litAndPlanned()).toEqual([false, thursday, null]);
        store.undo();
        drawNow();
        expect(litAndPlanned()).toEqual([false, wednesday, '09:00']);
      }
      const drop = holdBox('Interview');
      expect(place().matches('.drop-on')).toBe(false);
      drop();
      expect(store.data.events[0]).toMatchObject({ date: wednesday, start: '12:00' });
    },
  );

  test('leaves an event where it was if no hours are in sight where it is dropped', () => {
    const store = makeWeek({ events: [own('Interview', { start: '15:00', end: '16:00' })] });
    const scroller = makeDiv('', main);
    scroller.style.cssText = 'height: 300px; margin: 100px; overflow: auto';
    document.body.append(scroller);
    show(store);
    scroller.scrollTop = hourY(13);
    const { top, bottom } = scroller.getBoundingClientRect();
    const dropAt = (y: number) => {
      dragBox('Interview', 0, y - box('Interview').getBoundingClientRect().top - 20);
      return store.data.events[0]?.start;
    };
    // On the names of the days, above them, and below the grid.
    expect([top + 10, top - 10, bottom + 10].map(dropAt)).toEqual(['15:00', '15:00', '15:00']);
    expect(dropAt(bottom - 10)).not.toBe('15:00');
  });

  test('moves a habit for one day or permanently', () => {
    const skippedBefore = { habitId: 'hb-run', date: thursday, state: 'skipped' as const };
    const store = makeWeek({
      habits: [makeHabit('Run', { at: '07:00' })],
      habitEntries: [skippedBefore],
    });
    const habit = () => recordById(store.data.habits, 'hb-run');
    const marks = () => [wednesday, thursday].map((day) => store.habitState('hb-run', day));
    show(store);
    const move = (dx: number) =>
      holdPointer(column(wednesday).querySelector('.tg-habit') ?? main, 'mouse', [
        [60, 8],
        [60 + dx, 48],
      ]).lift();
    move(column(wednesday).offsetWidth);
    press('Just this oneWed Mar 4 → Thu Mar 5 8 AM');
    expect(habit()).toMatchObject({
      at: '07:00',
      planTimes: { [wednesday]: '', [thursday]: '08:00' },
      planExtra: [thursday],
    });
    expect(marks()).toEqual(['skipped', 'unknown']);
    press('Undo');
    expect(marks()).toEqual(['unknown', 'skipped']);
    move(0);
    press('Every timeFrom now on at 8 AM');
    expect(habit()).toMatchObject({ at: '08:00', planTimes: {} });
  });
});
