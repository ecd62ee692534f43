import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeHabit } from '#kit/plans.ts';
import { toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Habit, HabitEntry } from '#plan/document/habit-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderHabitCard } from './habit-card.ts';
import { renderHabitUnit } from './habit-row.ts';

// A Thursday.
const today = '2026-04-16';

beforeEach(() => document.body.replaceChildren());

/** Shows a habit called Run on a day, as a page does. */
function show(
  fields: Partial<Habit> = {},
  marks: [day: string, state: HabitEntry['state']][] = [],
  day = today,
  render = renderHabitCard,
): PlanStore {
  setClock(`${today}T12:00:00Z`);
  const habit = makeHabit('Run', { createdAt: '2026-04-01', ...fields });
  const habitEntries = marks.map(([date, state]) => ({ habitId: habit.id, date, state }));
  const store = makeStore({ habits: [habit], habitEntries });
  const page = document.createElement('main');
  document.body.append(page);
  showInParts(page, () => render(store, habit, day));
  return store;
}

// The habit's name beside it is a button, too.
const tick = () => document.querySelector('main button') as HTMLElement;
const stateOf = (store: PlanStore) => store.habitState('hb-run', today);

/** Presses the tick several times. Returns for each press what the tick shows and the text of the toast. */
function pressTick(times: number): (string | undefined)[][] {
  return Array.from({ length: times }, () => {
    document.querySelector('.toast')?.remove();
    tick().click();
    return [tick().textContent ?? undefined, toastText()];
  });
}

test('a press marks the day done and cheers, the next marks it missed, and the third removes the mark', () => {
  const store = show();
  const states = [1, 2, 3].map(() => [
    ...pressTick(1).flat(),
    stateOf(store),
    tick().ariaChecked,
    tick().ariaLabel,
  ]);
  expect(states).toEqual([
    ['✓', 'Nice — Run done', 'done', 'true', 'Run'],
    ['×', undefined, 'missed', 'false', 'Run, missed'],
    ['', undefined, 'unknown', 'false', 'Run'],
  ]);
});

test('a tick is animated once, even if its card is moved later', async () => {
  show();
  tick().click();
  expect(tick().classList.contains('just-ticked')).toBe(true);
  await expect.poll(() => tick().classList.contains('just-ticked')).toBe(false);
});

test('the cheer counts the days in a row', () => {
  show({}, [
    ['2026-04-13', 'done'],
    ['2026-04-14', 'done'],
    ['2026-04-15', 'done'],
  ]);
  expect(pressTick(1)).toEqual([['✓', 'Nice — 4-day streak']]);
});

test('a habit for several times a day counts them, and cheers when they are complete', () => {
  const store = show({ recurrence: { kind: 'fixed', days: [4], timesPerDay: 3 } });
  expect(pressTick(3)).toEqual([
    ['1', undefined],
    ['2', undefined],
    ['3', 'Nice — Run done'],
  ]);
  expect(document.body.textContent).toContain('3 of 3 today');
  expect([...pressTick(1), stateOf(store)]).toEqual([['', undefined], 'unknown']);
});

test('slips are counted beyond the limit, and removing them causes no cheer', () => {
  show({ recurrence: { kind: 'limit', atMost: 2, per: 'day' } });
  expect(pressTick(4)).toEqual([
    ['1', undefined],
    ['2', undefined],
    ['3', undefined],
    ['', undefined],
  ]);
});

test('a day that passed without a mark can still be marked done', () => {
  const store = show({}, [], '2026-04-15');
  expect(tick().title).toBe('Run — missed. Press to mark it done.');
  tick().click();
  expect(store.habitState('hb-run', '2026-04-15')).toBe('done');
});

test('the short row marks a day by the habit’s letter, and shows how the week went', () => {
  const store = show({ createdAt: '2026-04-14' }, [['2026-04-14', 'done']], today, renderHabitUnit);
  expect(tick().textContent).toBe('R');
  tick().click();
  expect(stateOf(store)).toBe('done');
  const week = [...document.querySelectorAll<HTMLElement>('.habit-dot')].map(({ title }) => title);
  expect(week.slice(0, 5)).toEqual([
    'Run · Mon — off',
    'Run · Tue — done',
    'Run · Wed — missed',
    'Run · Thu — done',
    'Run · Fri — not answered',
  ]);
});
