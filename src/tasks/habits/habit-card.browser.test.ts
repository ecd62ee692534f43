import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeHabit } from '#kit/plans.ts';
import { toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Habit, HabitMark, HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderHabitCard } from './habit-card.ts';
import { renderHabitUnit } from './habit-row.ts';

// A Thursday.
const today = '2026-04-16';

beforeEach(() => document.body.replaceChildren());

/** Shows a habit called Run on a day, as a page does. */
function show(
  fields: Partial<Habit> = {},
  marks: [day: string, state: HabitMark, count?: number][] = [],
  day = today,
  render = renderHabitCard,
): PlanStore {
  setClock(`${today}T12:00:00Z`);
  const habit = makeHabit('Run', { createdAt: '2026-04-01', ...fields });
  const habitEntries = marks.map(([date, state, count]) => ({
    habitId: habit.id,
    date,
    state,
    ...(count !== undefined && { count }),
  }));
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

const fixed: HabitRecurrence = { kind: 'fixed', days: [4] };
const thrice: HabitRecurrence = { ...fixed, timesPerDay: 3 };
const once: HabitRecurrence = { kind: 'quota', times: 1, per: 'week' };
const limit = (atMost: number): HabitRecurrence => ({ kind: 'limit', atMost, per: 'week' });
const paused = { pausedFrom: today, pausedUntil: '9999-12-31' };
const markOf = (store: PlanStore) => {
  const entry = store.data.habitEntries.find(({ date }) => date === today);
  return [entry?.state ?? 'unknown', entry?.count ?? []].flat().join(' ');
};

test.each<
  [HabitRecurrence, mark: [HabitMark, number?] | undefined, says: string, next: string, Partial<Habit>?]
>([
  [fixed, undefined, 'mark it for today.', 'done'],
  [fixed, undefined, 'mark it for today.', 'done', paused],
  [fixed, ['skipped'], 'mark it for today.', 'done'],
  [fixed, ['done'], 'marked for today. Press again to mark it missed.', 'missed'],
  [fixed, ['missed'], 'missed. Press to clear it.', 'unknown'],
  [thrice, undefined, '0 of 3 today. Press for one more.', 'partial 1'],
  [thrice, ['partial', 2], '2 of 3 today. Press for one more.', 'done 3'],
  [thrice, ['done', 3], '3 of 3 today. Press again to take them all back.', 'unknown'],
  // Marked in the habit's window, or before it was due several times a day.
  [thrice, ['done'], '3 of 3 today. Press again to take them all back.', 'unknown'],
  [thrice, ['missed'], '0 of 3 today. Press for one more.', 'partial 1'],
  [limit(0), undefined, 'held so far today. Press only if it happened.', 'slipped 1'],
  [limit(0), ['slipped'], '1 today. Press again to take it back.', 'unknown'],
  [limit(2), ['slipped'], '1 today. Press if it happened again.', 'slipped 2'],
  [limit(2), ['slipped', 2], '2 today. Press if it happened again.', 'slipped 3', paused],
  [limit(2), ['slipped', 3], '3 today. Press again to take them all back.', 'unknown'],
  [once, undefined, 'covered this week. Press to mark it done.', 'done'],
  [once, ['done'], 'marked for today. Press again to mark it missed.', 'missed'],
  [once, ['missed'], 'missed. Press to clear it.', 'unknown'],
  [{ kind: 'after', everyDays: 3 }, undefined, 'mark it for today.', 'done'],
])(
  'a tick says what a press does, which cheers only what is done: %o %o',
  (recurrence, mark, says, next, fields) => {
    const others: Parameters<typeof show>[1] = recurrence.kind === 'limit' ? [] : [['2026-04-13', 'done']];
    const store = show({ recurrence, ...fields }, mark ? [...others, [today, ...mark]] : others);
    document.querySelector('.toast')?.remove();
    expect(tick().title).toBe(`Run — ${says}`);
    tick().click();
    expect([markOf(store), toastText() !== undefined]).toEqual([next, next.startsWith('done')]);
  },
);

test('a press does nothing if another device has changed the mark or its number since the tick was drawn', () => {
  const afterPress = (recurrence: HabitRecurrence, change: (store: PlanStore) => void) => {
    const store = show({ recurrence });
    const drawn = tick();
    change(store);
    drawn.click();
    return markOf(store);
  };
  expect(afterPress(fixed, (store) => store.setHabitState('hb-run', 'missed'))).toBe('missed');
  expect(afterPress(thrice, (store) => store.setHabitCount('hb-run', 2))).toBe('partial 2');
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
