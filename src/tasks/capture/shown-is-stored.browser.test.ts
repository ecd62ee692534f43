import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addDays } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import {
  plainTasks,
  typedAt,
  typedEvents,
  typedHabits,
  typedReminders,
  typedTasks,
} from '#kit/typed-lines.ts';
import { endClock } from '#plan/calendar/event-hours.ts';
import { expandRecurrence } from '#plan/calendar/series-days.ts';
import { describeHabitRule, habitRule } from '#plan/habits/habit-rules.ts';
import { upcomingRepeatDates } from '#plan/tasks/repeat-rules.ts';
import { describeRepeatRule } from '#plan/tasks/repeat-words.ts';
import { type CreateKind, registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { dayPickBar } from '#tasks/pickers/day-pick-bar.ts';
import { dayTriButtons, timeChoiceBar } from '#tasks/pickers/schedule-buttons.ts';
import { closeCreateSheet } from './create-frame.ts';
import { openNew } from './create-sheet.ts';
import { addTypedTask } from './typed-task.ts';

// Whoever looks at the sheet before saving must see there what is stored afterwards, whatever was typed.

const openEventEditor = vi.fn();
registerOpeners({ openEventEditor });

beforeEach(() => {
  localStorage.clear();
  setClock(typedAt);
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
  const shown = rows.map(
    (name) => chosenIn(row(name)) || row(name)?.querySelector('.newitem-hint')?.textContent,
  );
  // A repeating event goes on in its own window.
  press(document.querySelector('.newitem .is-main')?.textContent ?? '');
  await turn();
  return { store, shown: shown.map((text) => text ?? '') };
}

test('A task is stored as the sheet shows it, and “Add a task” stores the same', async () => {
  const planOf = ({ data }: PlanStore) => {
    const [task] = data.tasks;
    const { title, scheduledFor, scheduledStart, estimateMin, repeat } = task ?? expect.unreachable();
    return { title, scheduledFor, scheduledStart, estimateMin, repeat };
  };
  for (const [line, read] of [...typedTasks, ...plainTasks.map((name) => [name, name] as const)]) {
    const { store, shown } = await save('task', line, ['Day', 'Time', 'Repeat']);
    const { title, scheduledFor, scheduledStart, repeat } = planOf(store);
    expect([title, ...shown], line).toEqual([
      read.split(' | ')[0],
      chosenIn(dayTriButtons(scheduledFor, scheduledStart, () => {})),
      chosenIn(timeChoiceBar(store.data.settings, scheduledStart, () => {})),
      repeat ? describeRepeatRule(repeat, scheduledFor) : '',
    ]);
    const other = makeStore();
    addTypedTask(other, line);
    expect(planOf(other), line).toEqual(planOf(store));
  }
});

test('A task rings when its line says, however it is added, and an event as long before', async () => {
  for (const [line, name, at] of typedReminders) {
    const { store } = await save('task', line, []);
    const other = makeStore();
    addTypedTask(other, line);
    for (const { data } of [store, other]) {
      expect([data.tasks[0]?.title, data.tasks[0]?.remindAt ?? undefined], line).toEqual([
        name,
        at && `2026-${at}`,
      ]);
    }
  }
  const { store, shown } = await save('event', 'Dentist friday 3pm, remind me 2 hours before', [
    'Notification',
  ]);
  expect([store.data.events[0]?.title, shown, store.data.events[0]?.reminders]).toEqual([
    'Dentist',
    ['2h before'],
    [120],
  ]);
});

test('An event is stored as the sheet shows it, or opened like that if it repeats', async () => {
  for (const [line, read] of typedEvents) {
    openEventEditor.mockClear();
    const { store, shown } = await save('event', line, ['Day', 'Last day', 'Time', 'Repeat']);
    const [first] = store.data.events;
    const { seed = first } = openEventEditor.mock.lastCall?.[1] ?? {};
    const { title, date, start } = seed;
    const last = store.data.events.at(-1)?.date;
    expect([title, ...shown.slice(0, 3)], line).toEqual([
      read.split(' | ')[0],
      chosenIn(dayPickBar(date, () => {})),
      last && last > date ? last : '',
      start ? `${start} ${endClock(seed)}` : '',
    ]);
    expect(shown[3] !== '', line).toBe(seed.recurrence !== undefined);
    if (!seed.recurrence) continue;
    // The calendar repeats it on the days on which a task would come back.
    const other = makeStore();
    addTypedTask(other, line);
    const { repeat } = other.data.tasks[0] ?? {};
    const days = expandRecurrence(seed.recurrence, date, addDays(date, 60));
    expect(days.slice(0, 4), line).toEqual([date, ...(repeat ? upcomingRepeatDates(repeat, date, 3) : [])]);
  }
});

test('A habit is stored as the sheet shows it', async () => {
  for (const [line, read] of typedHabits) {
    const { store, shown } = await save('habit', line, ['Days']);
    const [habit = expect.unreachable()] = store.data.habits;
    expect([habit.label, shown[0]], line).toEqual([
      read.split(' | ')[0],
      describeHabitRule(habitRule(habit)),
    ]);
  }
});
