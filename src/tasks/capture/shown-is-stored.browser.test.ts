import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addDays } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { endClock } from '#plan/calendar/event-hours.ts';
import { expandRecurrence } from '#plan/calendar/series-days.ts';
import { describeRepeatRule } from '#plan/tasks/repeat-words.ts';
import { comingDays } from '#plan/tasks/task-series.ts';
import { type CreateKind, registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { dayPickBar } from '#tasks/pickers/day-pick-bar.ts';
import { dayTriButtons, timeChoiceBar } from '#tasks/pickers/schedule-buttons.ts';
import { closeCreateSheet } from './create-frame.ts';
import { openNew } from './create-sheet.ts';
import { addTypedTask } from './typed-task.ts';

// Whoever looks at the sheet before saving must see there what is stored afterwards, whatever was typed.

const lines = [
  'Buy milk',
  'Call Ann tomorrow at 3pm',
  'Dinner friday night',
  'Pay rent on the 1st',
  'Gym every mon and wed at 6 for 1h',
  'Review every 2nd tue',
  'Send invoices on the last day of every month',
];

const openEventEditor = vi.fn();
registerOpeners({ openEventEditor });

beforeEach(() => {
  localStorage.clear();
  // A Wednesday
  setClock('2026-10-14T10:00:00Z');
});
afterEach(() => {
  closeCreateSheet();
  document.body.replaceChildren();
});

/** What is chosen in some controls. */
function chosenIn(element: Element | null | undefined): string {
  const buttons = [...(element?.querySelectorAll('[aria-pressed="true"]') ?? [])];
  const options = [...(element?.querySelectorAll('option:checked') ?? [])];
  const fields = [...(element?.querySelectorAll('input') ?? [])];
  return [
    ...[...buttons, ...options].map(({ textContent }) => textContent),
    ...fields.map(({ value }) => value),
  ].join(' ');
}

const row = (name: string) => document.querySelector(`[data-record="field:${name}"]`);
const turn = () => new Promise((resolve) => setTimeout(resolve));

/** Types a line in the sheet, notes what it shows, and saves. */
async function save(kind: CreateKind, line: string, rows: readonly string[]) {
  const store = makeStore();
  openNew(store, { kind, toast: () => {} });
  write('Title', line);
  await turn();
  const shown = rows.map((name) => chosenIn(row(name)));
  // A repeating event goes on in its own window.
  press(document.querySelector('.newitem .is-main')?.textContent ?? '');
  await turn();
  return { store, shown };
}

test('A task is stored as the sheet shows it, and “Add a task” stores the same', async () => {
  const planOf = ({ data }: PlanStore) => {
    const [task] = data.tasks;
    const { title, scheduledFor, scheduledStart, estimateMin, repeat } = task ?? expect.unreachable();
    return { title, scheduledFor, scheduledStart, estimateMin, repeat };
  };
  for (const line of lines) {
    const { store, shown } = await save('task', line, ['Day', 'Time', 'Repeat']);
    const { scheduledFor, scheduledStart, repeat } = planOf(store);
    expect(shown, line).toEqual([
      chosenIn(dayTriButtons(scheduledFor, scheduledStart, () => {})),
      chosenIn(timeChoiceBar(store.data.settings, scheduledStart, () => {})),
      repeat ? describeRepeatRule(repeat, scheduledFor) : '',
    ]);
    const other = makeStore();
    addTypedTask(other, line);
    expect(planOf(other), line).toEqual(planOf(store));
  }
});

test('A task reminds at the time in its line, however it is added, and each time if it repeats', async () => {
  for (const [line, at] of [
    ['Remind me to call Ann tomorrow at 3pm', '2026-10-15T15:00'],
    ['Remind me to take pills every day at 9am', '2026-10-14T09:00'],
  ] as const) {
    const { store } = await save('task', line, []);
    const other = makeStore();
    addTypedTask(other, line);
    expect(
      [store, other].map(({ data }) => data.tasks[0]?.remindAt),
      line,
    ).toEqual([at, at]);
  }
});

test('An event is stored as the sheet shows it, or opened like that if it repeats', async () => {
  for (const line of lines) {
    openEventEditor.mockClear();
    const { store, shown } = await save('event', line, ['Day', 'Time', 'Repeat']);
    const [first] = store.data.events;
    const { seed = first } = openEventEditor.mock.lastCall?.[1] ?? {};
    const { date, start } = seed;
    expect(shown.slice(0, 2), line).toEqual([
      chosenIn(dayPickBar(date, () => {})),
      `${start} ${endClock(seed)}`,
    ]);
    expect(shown[2] !== '', line).toBe(seed.recurrence !== undefined);
    if (!seed.recurrence) continue;
    // The calendar repeats it on the days on which a task would come back.
    const other = makeStore();
    addTypedTask(other, line);
    const { repeat } = other.data.tasks[0] ?? {};
    const days = expandRecurrence(seed.recurrence, date, addDays(date, 120));
    expect(days.slice(0, 4), line).toEqual([date, ...comingDays({ repeat, scheduledFor: date })]);
  }
});
