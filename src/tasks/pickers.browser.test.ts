import '#foundation/theme.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement, makeButton, setChildren } from '#foundation/ui/element.ts';
import { closeWindows } from '#foundation/ui/windows.ts';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { openDatePicker } from './pickers/date-picker.ts';
import { findTimeFor } from './pickers/find-time.ts';
import { openListPicker } from './pickers/list-picker.ts';
import { openRepeatPicker } from './pickers/repeat-picker.ts';
import { buildWherePickers } from './pickers/where-pickers.ts';
import { buildPillarChips } from './pillar-chips.ts';

// A Tuesday.
const today = '2026-01-06';

beforeEach(() => setClock(`${today}T10:00:00Z`));
afterEach(() => {
  closeWindows();
  setChildren(document.body);
  location.hash = '';
});

const anchorButton = (onPress: (() => void) | null = null) => {
  const anchor = makeButton('', onPress, 'Open');
  document.body.append(anchor);
  return anchor;
};
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((each) => (each.ariaLabel ?? each.textContent) === name);
const press = (name: string) => userEvent.click(button(name) ?? document.documentElement);

test('a date can be chosen by keyboard, and only a confirmed choice is reported', async () => {
  const onSave = vi.fn();
  const anchor = anchorButton(() => openDatePicker(anchor, { date: today, time: '09:30' }, onSave));
  const open = () => press('Open');
  await open();
  await userEvent.keyboard('{ArrowRight}{ArrowDown}{Enter}');
  expect(onSave.mock.lastCall).toEqual(['2026-01-14', '09:30']);
  await open();
  await press('Tuesday Jan 20th, 2026');
  await userEvent.keyboard('{Escape}');
  expect(onSave).toHaveBeenCalledTimes(1);
  // A press outside confirms the choice.
  await open();
  await press('Next month');
  await press('Tuesday Feb 3rd, 2026');
  await press('No time');
  await userEvent.click(document.documentElement);
  await vi.waitFor(() => expect(onSave.mock.lastCall).toEqual(['2026-02-03', null]));
  await open();
  await userEvent.click(document.documentElement);
  expect([onSave.mock.calls.length, document.querySelector('.date-picker')]).toEqual([2, null]);
});

test('a press outside saves a chosen day, but a rule for repeating only with the window around', async () => {
  const chosen = { day: today, unit: 'none' };
  const saved: string[] = [];
  const saveWindow = makeButton(
    'is-main',
    () => saved.push(`${chosen.day} ${chosen.unit}`),
    'Save the window',
  );
  const anchor = anchorButton(() => openRepeatPicker(anchor, { value: null, set: choose }, today));
  const choose = (rule: RepeatRule | null) => {
    chosen.unit = rule?.unit ?? 'none';
  };
  // Above the anchor, where no picker covers it.
  document.body.prepend(buildElement('div', { role: 'dialog' }, saveWindow, makeButton('', null, 'Beside')));
  openDatePicker(anchor, { date: today }, (picked) => {
    chosen.day = picked;
  });
  await press('Tuesday Jan 20th, 2026');
  await press('Save the window');
  for (const next of ['Beside', 'Save the window']) {
    await press('Open');
    await press('Daily');
    await press(next);
    saved.push(chosen.unit);
  }
  expect(saved).toEqual(['2026-01-20 none', 'none', '2026-01-20 day', 'day']);
});

test('a month shows whole weeks, which begin on the person’s first day of the week', () => {
  openDatePicker(anchorButton(), { date: '2026-02-14' }, () => {}, { dateOnly: true });
  const days = [...document.querySelectorAll<HTMLButtonElement>('.date-day')].map(({ value }) => value);
  expect([days[0], days.at(-1), days.length, document.querySelector('[type="time"]')]).toEqual([
    '2026-01-26',
    '2026-03-01',
    35,
    null,
  ]);
});

test('a long menu of lists can be searched, and choosing the current one changes nothing', async () => {
  const names = Array.from({ length: 10 }, (_, index) => `List ${index}`);
  const lists = [
    makeList('Inbox', { isInbox: true, isDefault: true }),
    ...names.map((name) => makeList(name)),
  ];
  const onPick = vi.fn();
  const anchor = anchorButton();
  const open = () => openListPicker(anchor, makeStore({ lists }), 'l-list-7', onPick);
  open();
  await userEvent.keyboard('list 7{Enter}');
  expect([onPick.mock.calls, document.querySelector('.list-picker')]).toEqual([[], null]);
  open();
  await userEvent.keyboard('list 3{Enter}');
  expect(onPick.mock.calls).toEqual([['l-list-3']]);
  open();
  await userEvent.keyboard('zz');
  expect(document.querySelector('.list-option:not([hidden])')?.checkVisibility() ?? false).toBe(false);
});

test('the menus for pillar and list follow each other', () => {
  const store = makeStore({
    pillars: [makePillar('Health')],
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true }),
      makeList('Gym', { pillarId: 'p-health' }),
      makeList('Old', { archivedAt: '2025-01-01' }),
    ],
  });
  const onChange = vi.fn();
  const shown = ({ pillar, board, where, value }: ReturnType<typeof buildWherePickers>) => [
    pillar.value,
    board.selectedOptions[0]?.text,
    where.textContent,
    value(),
  ];
  const pickers = buildWherePickers(store, { onChange });
  expect(shown(pickers)).toEqual(['', 'Inbox — Default', '📥Inbox', 'l-inbox']);
  pickers.pillar.value = 'p-health';
  pickers.pillar.dispatchEvent(new Event('change'));
  expect(shown(pickers)).toEqual(['p-health', 'Gym', 'Gym', 'l-gym']);
  pickers.set('l-old');
  expect([shown(pickers), onChange.mock.calls]).toEqual([['', 'Old', 'Old', 'l-old'], [['l-gym']]]);
  expect(shown(buildWherePickers(store, { forHabit: true }))).toEqual(['', 'No list', 'No list', '']);
});

test('inherited pillars become the task’s own when another one is added', () => {
  const store = makeStore({ pillars: ['Health', 'Home', 'Work'].map((name) => makePillar(name)) });
  const onChange = vi.fn();
  const inherited = { ids: ['p-health', 'p-home', 'p-gone'], from: 'From Garden' };
  const { chips, options, add } = buildPillarChips(store, { ids: [], inherited, onChange });
  expect(chips.map((chip) => [chip.textContent, chip.title])).toEqual([
    ['HealthPillar', 'From Garden'],
    ['HomePillar', 'From Garden'],
  ]);
  expect(options).toHaveLength(3);
  add('p-work');
  expect(onChange).toHaveBeenLastCalledWith(['p-health', 'p-home', 'p-work']);
  const own = buildPillarChips(store, { ids: ['p-home', 'p-work'], inherited, onChange });
  own.chips[0]?.querySelector('button')?.click();
  expect(onChange).toHaveBeenLastCalledWith(['p-work']);
});

test('free time is booked at once; the page for today only searches today', () => {
  const [task, habit] = [
    makeTask('Write', { deadline: '2026-01-05' }),
    makeHabit('Stretch', { recurrence: { kind: 'fixed', days: [3] } }),
  ];
  const store = makeStore({ tasks: [task], habits: [habit] });
  location.hash = 'today';
  expect(findTimeFor(store, { kind: 'habit', habit })).toContain('Today is not one of this habit’s days.');
  expect(findTimeFor(store, { kind: 'task', task })).toBe(
    'Scheduled today (Tue) at 10 AM — an OK time from your open time. That is after its deadline.',
  );
  location.hash = 'tasks';
  expect(findTimeFor(store, { kind: 'habit', habit })).toContain('Scheduled 12 AM on its days');
  expect([store.data.tasks[0]?.scheduledStart, store.data.habits[0]?.at]).toEqual(['10:00', '00:00']);
});
