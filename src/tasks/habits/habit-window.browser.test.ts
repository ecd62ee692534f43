import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { setClockPrefs } from '#foundation/dates.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makePillar } from '#kit/plans.ts';
import { button, buttonsNamed, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Habit, HabitRecurrence } from '#plan/document/habit-types.ts';
import { isBeforeStart } from '#plan/habits/habit-rules.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { habitWeekTally } from './habit-calendar.ts';
import { quotaPer } from './habit-rule-rows.ts';
import { closeHabitWindow, openHabitWindow } from './habit-window.ts';

// A Thursday; its week begins on Monday the 13th.
const today = '2026-04-16';

beforeEach(() => document.body.replaceChildren());
afterEach(closeHabitWindow);

type Records = Parameters<typeof makeStore>[0];

function open(fields: Partial<Habit> = {}, records: Records = {}, isNew = false): PlanStore {
  setClock(`${today}T12:00:00Z`);
  const habit = makeHabit('Run', { createdAt: '2026-04-14', ...fields });
  const store = makeStore({ habits: [habit], ...records });
  openHabitWindow(store, 'hb-run', { isNew });
  return store;
}

const run = (store: PlanStore) => store.data.habits.find(({ id }) => id === 'hb-run');
const dialog = () => document.querySelector<HTMLElement>('.tw');
const rowNames = () => [...document.querySelectorAll('.tw-name')].map((name) => name.textContent);

/** The cell for a day of this month. */
function cell(date: number): HTMLElement {
  const found = [...document.querySelectorAll<HTMLElement>('.hab-day')].filter(
    (day) => (day.dataset.number ?? day.textContent) === String(date),
  );
  const last = found.at(-1);
  if (!last) throw new Error(`The calendar does not show the ${date}th.`);
  return last;
}

const limit: HabitRecurrence = { kind: 'limit', atMost: 2, per: 'week' };

describe('a habit that was created for the window', () => {
  test.each([
    [1280, 560],
    [390, 700],
  ])('can be saved in a window of %d × %d, however much its rule shows', async (width, height) => {
    await page.viewport(width, height);
    open({ recurrence: { kind: 'quota', times: 3, per: 'week' } }, {}, true);
    const edge = dialog()?.getBoundingClientRect().bottom ?? 0;
    expect(button('Save').getBoundingClientRect().bottom).toBeLessThanOrEqual(edge);
  });

  test('keeps its weekdays in their place on a phone when the day of today is taken out', async () => {
    await page.viewport(390, 844);
    open({ createdAt: today }, {}, true);
    const top = () => button('Friday').getBoundingClientRect().top;
    const before = top();
    press('Thursday');
    drawNow();
    expect(top()).toBe(before);
  });

  test('is discarded with its marks when the window is closed without Save, and can be restored by Undo', () => {
    const store = open({}, {}, true);
    cell(16).click();
    write('Description', 'Slowly');
    pressKey('Escape');
    pressKey('Escape');
    expect([dialog(), run(store), store.data.habitEntries, store.trash]).toEqual([null, undefined, [], []]);
    expect(toastText()).toBe('Discarded');
    press('Undo');
    expect([run(store)?.description, store.habitState('hb-run')]).toEqual(['Slowly', 'done']);
  });

  test('is kept by Save, with the name that is being typed', () => {
    const store = open({}, {}, true);
    press('Run');
    write('Name', 'Walk');
    press('Save');
    expect([dialog(), run(store)?.label]).toEqual([null, 'Walk']);
  });
});

test('deleting a habit can be undone', () => {
  const store = open();
  press('Delete');
  expect([dialog(), run(store), toastText()]).toEqual([null, undefined, 'Deleted']);
  press('Undo');
  expect(run(store)?.label).toBe('Run');
});

test.each([
  ['graduated', 'Graduated · track again'],
  ['released', 'Let go · track again'],
] as const)('a habit that was %s can be tracked again', async (status, name) => {
  const store = open({ status });
  button(name).focus();
  press(name);
  expect(run(store)?.status).toBe('tracking');
  await expect.poll(() => document.activeElement?.textContent).toBe('Graduate');
  store.undo();
  expect(run(store)?.status).toBe(status);
});

test('the window closes when its habit is deleted elsewhere', () => {
  const store = open();
  store.deleteHabit('hb-run');
  // The habit is already gone when this button is pressed.
  press('Add a Priority Pin');
  expect(dialog()).toBeNull();
});

test.each([
  ['R', 'rest', 'R'],
  ['R', 'walk', 'W'],
  ['', 'walk', 'W'],
])('the letter "%s" of a habit renamed to "%s" is then "%s"', (letter, name, then) => {
  const store = open({ letter });
  press('Run');
  write('Name', name).blur();
  expect([run(store)?.label, run(store)?.letter]).toEqual([name, then]);
});

test('the days stay where they are when marking one of them would bring or end a suggestion', async () => {
  await page.viewport(1280, 800);
  for (const [createdAt, date, isStruggling] of [
    [today, 13, false],
    ['2026-04-14', 15, true],
  ] as const) {
    open({ createdAt });
    const seen = () => [buttonsNamed('1 week').length > 0, Math.round(cell(14).getBoundingClientRect().top)];
    const [, top] = seen();
    for (let press = 0; press < 4; press++) {
      expect(seen()).toEqual([isStruggling, top]);
      cell(date).click();
      drawNow();
    }
    closeHabitWindow();
  }
});

test('on a phone, a choice stays where it is when it brings or ends a suggestion above it', async () => {
  await page.viewport(390, 600);
  open({ createdAt: '2026-03-01', recurrence: { kind: 'quota', times: 5, per: 'week' } });
  const topOf = (name: string) => Math.round(button(name).getBoundingClientRect().top);
  button('Certain days').scrollIntoView({ block: 'center' });
  const top = topOf('Certain days');
  for (const [name, isStruggling] of [
    ['Certain days', false],
    ['A number per week or month', true],
  ] as const) {
    press(name);
    expect([buttonsNamed('1 week').length > 0, topOf(name)]).toEqual([isStruggling, top]);
  }
});

test('text that is being typed survives marking a day', () => {
  const store = open();
  const text = write('Description', 'Slowly');
  text.setSelectionRange(2, 2);
  cell(15).click();
  expect(run(store)?.description).toBe('Slowly');
  expect(field<HTMLTextAreaElement>('Description').value).toBe('Slowly');
});

describe('the calendar', () => {
  test.each<[string, HabitRecurrence | undefined, string[]]>([
    ['done, missed, skipped and open', undefined, ['done', 'missed', 'skipped', 'unknown']],
    ['slipped, skipped and open for a limit', limit, ['slipped', 'skipped', 'unknown']],
  ])('leads a day through %s', (_name, recurrence, states) => {
    const store = open({ ...(recurrence && { recurrence }) });
    const seen = states.map(() => {
      cell(15).click();
      return store.habitState('hb-run', '2026-04-15');
    });
    expect(seen).toEqual(states);
  });

  test('accepts marks for days before the habit started, which moves its start, but none for future days', () => {
    const store = open();
    cell(17).click();
    expect(store.data.habitEntries).toEqual([]);
    expect(cell(7).title).toContain('before you started tracking this');
    cell(7).click();
    const habit = run(store);
    expect(store.habitState('hb-run', '2026-04-07')).toBe('done');
    expect(habit && isBeforeStart(habit, '2026-04-07')).toBe(false);
  });

  test('shows a week as kept if the habit was done often enough, or a limit was respected', () => {
    const store = open({ createdAt: '2026-03-01' });
    for (const day of ['2026-04-06', '2026-04-07', '2026-04-08']) store.setHabitState('hb-run', 'done', day);
    const tally = (recurrence: HabitRecurrence) =>
      habitWeekTally(store.data, makeHabit('Run', { recurrence }), '2026-04-06');
    expect([3, 4].map((times) => tally({ kind: 'quota', times, per: 'week' }))).toEqual(['3/3 ✓', '3/4']);
    expect([3, 2].map((atMost) => tally({ kind: 'limit', atMost, per: 'week' }))).toEqual(['3/3 ✓', '3/2']);
    expect(tally({ kind: 'after', everyDays: 2 })).toBe('3×');
  });
});

describe('the rule', () => {
  test.each([
    [3, 'week', 12],
    [10, 'month', 3],
    [1, 'month', 1],
    [7, 'week', 20],
  ] as const)('of %d times a %s is counted by the other period as %d times', (times, per, then) => {
    const other = per === 'week' ? 'month' : 'week';
    expect(quotaPer({ kind: 'quota', times, per }, other)).toEqual({
      kind: 'quota',
      times: then,
      per: other,
    });
  });

  test('changes the days of a habit, its kind, and how often it is due per day', () => {
    const store = open({ recurrence: { kind: 'fixed', days: [1, 2] } });
    press('Monday');
    press('Sunday');
    const times = field<HTMLSelectElement>('Times a day');
    times.value = '3';
    times.dispatchEvent(new Event('change'));
    expect(run(store)?.recurrence).toEqual({ kind: 'fixed', days: [0, 2], timesPerDay: 3 });
    press('A number per week or month');
    press('5');
    expect(run(store)?.recurrence).toEqual({ kind: 'quota', times: 5, per: 'week' });
  });

  test.each([
    [0, 'SMTWTFS'],
    [1, 'MTWTFSS'],
  ])('shows the weekdays in the order of weeks that start on day %d', (first, letters) => {
    const store = open({ recurrence: { kind: 'fixed', days: [1, 2] } });
    setClockPrefs('UTC', undefined, first);
    openHabitWindow(store, 'hb-run');
    expect(document.querySelector('[aria-label="Days"]')?.textContent).toBe(letters);
  });

  test('is the only setting of a limit', () => {
    const store = open({ recurrence: limit });
    expect(rowNames()).toEqual(['List', 'Impact', 'Allowed', 'Linked to']);
    press('Never');
    expect(run(store)?.recurrence).toEqual({ kind: 'limit', atMost: 0, per: 'day' });
  });
});

test('a reminder gives a habit without a time the morning, and removing the time removes the reminder', () => {
  const store = open({}, { settings: { dayTimes: { morning: '08:00' } } });
  press('1 hr before');
  expect(run(store)).toMatchObject({ at: '08:00', remind: true, remindOffset: 60 });
  press('8am');
  expect(run(store)).toMatchObject({ at: null, remind: false, remindOffset: null });
});

test('the result of a search for free time shows until the habit is changed, even if nothing was found', () => {
  location.hash = 'today';
  const store = open({ recurrence: { kind: 'fixed', days: [1] } });
  const said = () => document.querySelector('.find-time-says')?.textContent;
  press('Find a time');
  expect([said(), run(store)?.at]).toEqual([
    expect.stringContaining('not one of this habit’s days'),
    undefined,
  ]);
  press('9am');
  expect(said()).toBeUndefined();
  location.hash = '';
});

test('a habit keeps its pillars when it is removed from its list', () => {
  const records = { lists: [makeList('Home')], pillars: [makePillar('Body')], goals: [makeGoal('Marathon')] };
  const store = open({ listId: 'l-home', pillarId: 'p-body', pillarIds: ['p-body'] }, records);
  press('List: Home');
  document.querySelector<HTMLElement>('.list-option')?.click();
  expect(run(store)).toMatchObject({ listId: null, pillarIds: ['p-body'] });
  expect(button('List: No list')).toBeDefined();
});

test('a habit that loses its goal with another list says so, and Undo restores the goal', () => {
  const store = open({ goalId: 'g-marathon' }, { lists: [makeList('Home')], goals: [makeGoal('Marathon')] });
  press('List: No list');
  [...document.querySelectorAll<HTMLElement>('.list-option')].at(-1)?.click();
  expect([run(store)?.listId, toastText()]).toEqual(['l-home', 'Moved. It no longer serves “Marathon”.']);
  press('Undo');
  expect(run(store)?.goalId).toBe('g-marathon');
});

describe('a habit that is hard to keep', () => {
  const hard = { createdAt: '2026-03-01' };

  test('can be made easier', () => {
    const store = open(hard);
    press('Change to 3× a week, any days');
    expect(run(store)?.recurrence).toEqual({ kind: 'quota', times: 3, per: 'week' });
  });

  test('can be paused until it is resumed, unlike one that goes well', () => {
    open({ createdAt: today });
    expect(buttonsNamed('1 week')).toEqual([]);
    const store = open(hard);
    press('Until I resume');
    expect(document.querySelector('.hab-help')?.textContent).toBe('PausedResume now');
    press('Resume now');
    expect(run(store)).toMatchObject({ pausedFrom: null, pausedUntil: null });
    press('1 week');
    expect(document.querySelector('.hab-help-title')?.textContent).toBe('Paused until Wed Apr 22');
  });

  test.each([
    ['07:00', '07:30'],
    ['23:45', '23:59'],
  ])('gets a dedicated zone from %s to %s', (at, end) => {
    registerOpeners({ openZoneEditor: () => {} });
    const store = open({ ...hard, at });
    press('Add dedicated time');
    expect(store.data.timeBlocks?.at(-1)).toMatchObject({ start: at, end, habitIds: ['hb-run'] });
    expect(buttonsNamed('Add dedicated time')).toEqual([]);
    press('Unlink Run');
    expect(store.data.timeBlocks?.at(-1)?.habitIds).toEqual([]);
  });
});
