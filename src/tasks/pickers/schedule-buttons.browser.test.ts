import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { closeWindows } from '#foundation/ui/windows.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import '#foundation/theme.css';
import { buildElement, makeButton, setChildren } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { taskTimeRows } from '#tasks/window/task-time-rows.ts';
import { reminderPanel } from './reminder-panel.ts';
import { openRepeatPicker } from './repeat-picker.ts';

// A Tuesday.
const today = '2026-01-06';

beforeEach(() => setClock(`${today}T10:30:00Z`));
afterEach(() => {
  closeWindows();
  setChildren(document.body);
});

const button = (name: string) =>
  [...document.querySelectorAll('button')].find((each) => [each.ariaLabel, each.textContent].includes(name));
const control = <Control extends HTMLElement = HTMLInputElement>(name: string) =>
  document.querySelector<Control>(`[aria-label="${name}"]`);

/** Shows the schedule settings of a task, with a redraw after each change. */
function showRows(fields: Partial<Task>) {
  const store = makeStore({ tasks: [makeTask('Water the plants', fields)] });
  const task = () => store.data.tasks[0] ?? makeTask('');
  const rows = () => taskTimeRows(store, task()).map(([, row]) => row);
  document.body.replaceChildren(followedDiv('', rows));
  const bars = () =>
    [...document.querySelectorAll('.tri')].map((bar) =>
      [...bar.children]
        .map((each) => `${each.textContent}${each.classList.contains('on') ? '*' : ''}`)
        .join(' '),
    );
  return { store, task, bars };
}

test('the choices for a time, a reminder and a repeat rule come with the day of a task', () => {
  const { task, bars } = showRows({});
  expect(bars()).toEqual(['Today Tomorrow Pick']);
  button('Tomorrow')?.click();
  expect(bars()).toEqual([
    'Today Tomorrow* Pick',
    '9am 1pm Pick',
    'Morning of Day before Pick',
    'Does not repeat',
  ]);
  button('1pm')?.click();
  button('1 hr before')?.click();
  expect(task()).toMatchObject({ scheduledStart: '13:00', remindAt: '2026-01-07T12:00' });
  button('1pm')?.click();
  expect([task().scheduledStart, bars()[1]]).toEqual([null, '9am 1pm Pick']);
  button('Tomorrow')?.click();
  expect(task().scheduledFor).toBeNull();
  // A reminder without a day has no quick choices, and its button keeps the third place.
  expect(showRows({ remindAt: '2026-01-08T11:45' }).bars()).toEqual([
    'Today Tomorrow Pick',
    '  Thu 11:45am*',
  ]);
});

test('“Tomorrow” is the day after the press, even if the buttons were drawn before midnight', () => {
  const { task } = showRows({ scheduledFor: today });
  setClock('2026-01-07T00:05:00Z');
  button('Tomorrow')?.click();
  expect(task().scheduledFor).toBe('2026-01-08');
});

test('a time that is no quick choice shows on the third button, and a reminder in the past can only be set if the task comes back', () => {
  const { bars } = showRows({ scheduledFor: today, scheduledStart: '09:30', remindAt: `${today}T11:45` });
  expect(bars()).toEqual([
    'Today* Tomorrow Pick',
    '9am 1pm 9:30am*',
    'At time 1 hr before 11:45am*',
    'Does not repeat',
  ]);
  expect(button('At time')).toMatchObject({ disabled: true, title: 'Already past' });
  const repeat: RepeatRule = { unit: 'day', n: 1, from: 'scheduled' };
  const { task } = showRows({ scheduledFor: today, scheduledStart: '09:30', repeat });
  button('At time')?.click();
  expect(task().remindRule).toEqual({ daysBefore: 0, at: 'start' });
});

test('a reminder that was put off keeps its time until another one is chosen', () => {
  const { store, task } = showRows({
    scheduledFor: today,
    scheduledStart: '09:00',
    repeat: { unit: 'day', n: 1, from: 'scheduled' },
    remindAt: `${today}T09:00`,
    remindRule: { daysBefore: 0, at: 'start' },
  });
  store.snoozeReminder(task().id, `${today}T11:30`);
  control<HTMLElement>('Reminder')?.querySelector<HTMLElement>('[title="Remind me"]')?.click();
  const every = control<HTMLSelectElement>('Every repeat gets this reminder');
  if (every) every.value = 'off';
  every?.dispatchEvent(new Event('change'));
  expect(task()).toMatchObject({ remindAt: `${today}T11:30`, remindRule: { at: 'start', every: false } });
  button('1 hr before')?.click();
  expect(task()).toMatchObject({
    remindAt: `${today}T08:00`,
    remindRule: { minutesBefore: 60, every: false },
  });
});

test('an exact time is for one day of a series, whose next ones keep their reminder', () => {
  const { store, task, bars } = showRows({
    scheduledFor: today,
    repeat: { unit: 'day', n: 1, from: 'scheduled' },
  });
  button('Morning of')?.click();
  control<HTMLElement>('Reminder')?.querySelector<HTMLElement>('[title="Remind me"]')?.click();
  button('5 PM')?.click();
  expect([task().remindAt, bars()[2]]).toEqual([`${today}T17:00`, 'Morning of Day before 5pm*']);
  store.scheduleForDay(task().id, today, '14:00');
  expect(task().remindAt).toBe(`${today}T17:00`);
  store.toggleTaskDone(task().id);
  expect(store.data.tasks.at(-1)).toMatchObject({ scheduledFor: '2026-01-07', remindAt: '2026-01-07T09:00' });
});

test('a typed time is also kept by the button that saves the window around, but not by another press or Escape', async () => {
  const { task } = showRows({ scheduledFor: today });
  const field = () => document.querySelector('input[type="time"]');
  const type = async (time: string) => {
    document.querySelector<HTMLElement>('[title="Pick a time"]')?.click();
    await userEvent.fill(field() ?? document.body, time);
  };
  const [save, beside] = [makeButton('is-main', null, 'Save the window'), makeButton('', null, 'Beside')];
  document.body.append(buildElement('div', { role: 'dialog' }, save, beside));
  await type('22:00');
  await userEvent.click(beside);
  expect([field(), task().scheduledStart]).toEqual([null, null]);
  await type('22:00');
  await userEvent.click(save);
  expect(task().scheduledStart).toBe('22:00');
  await type('23:00');
  await userEvent.keyboard('{Escape}');
  expect([field(), task().scheduledStart]).toEqual([null, '22:00']);
});

test('setting a repeat rule is one step, which also schedules a task without a day', async () => {
  const { store, task } = showRows({ scheduledFor: '2026-01-08' });
  button('Does not repeat')?.click();
  await userEvent.fill(control('Type a repeat rule') ?? document.body, 'every 3 weeks');
  await userEvent.keyboard('{Enter}');
  expect(document.querySelector('.repeat-preview')?.textContent).toContain('Next: Thu Jan 29');
  button('Save')?.click();
  expect(task().repeat).toMatchObject({ unit: 'week', n: 3, days: [4], from: 'scheduled' });
  expect(store.undoLabel).toBe('Set how it repeats');
  button('Stop repeating')?.click();
  expect(task().repeat ?? null).toBeNull();
});

test('the repeat editor changes a rule, and keeps typed text that it doesn’t understand', async () => {
  const anchor = makeButton('', null, 'Repeat');
  document.body.append(anchor);
  const set = vi.fn();
  const value: RepeatRule = { unit: 'month', n: 1, from: 'completed' };
  const open = () => openRepeatPicker(anchor, { value, set }, today);
  open();
  // A rule that followed the task's day is now fixed to a day of the month.
  button('Save')?.click();
  expect(set.mock.lastCall?.[0]).toMatchObject({ fixed: true, monthMode: 'date', dayOfMonth: 6 });

  open();
  const typed = control('Type a repeat rule');
  await userEvent.fill(typed ?? document.body, 'now and then');
  await userEvent.keyboard('{Enter}');
  expect([typed?.value, document.querySelector('[role="alert"]')?.textContent]).toEqual([
    'now and then',
    'Didn\'t get that. Try "every 2nd tuesday" or "every 3 weeks on mon".',
  ]);
  // Typed values apply at once, and the field keeps the focus.
  await userEvent.fill(control('Every how many') ?? document.body, '2');
  expect(document.querySelector('.repeat-preview')?.textContent).toContain('Next: Fri Mar 6');
  await userEvent.selectOptions(control('Which') ?? document.body, 'second');
  await userEvent.selectOptions(control('Ends') ?? document.body, 'After');
  button('Save')?.click();
  expect(set.mock.lastCall?.[0]).toMatchObject({
    n: 2,
    monthMode: 'weekday',
    weekOfMonth: 2,
    weekday: 2,
    count: 12,
    from: 'completed',
  });
});

test('the repeat editor knows what was done in a series, and which of its days was moved', async () => {
  const preview = () => document.querySelector('.repeat-preview')?.textContent;
  const warning = () => document.querySelector('.repeat-warning')?.textContent;
  const edit = (rule: RepeatRule, fields: Partial<Task>) => {
    const shown = showRows({ repeat: rule, ...fields });
    control<HTMLElement>('Repeat')?.querySelector('button')?.click();
    return shown;
  };
  const daily: RepeatRule = { unit: 'day', n: 1, from: 'scheduled' };
  edit(daily, { scheduledFor: '2025-12-30', seriesDone: 3 });
  expect(preview()).toBe('Next: today, then tomorrow, Thu Jan 8');
  await userEvent.selectOptions(control('Ends') ?? document.body, 'After');
  await userEvent.fill(control('How many times') ?? document.body, '5');
  expect(preview()).toBe('Next: today');
  await userEvent.fill(control('How many times') ?? document.body, '2');
  expect(preview()).toBe('3 are done. This one is the last.');

  // The Wednesday's was moved to Tuesday.
  const movedDay = { day: today, usual: '2026-01-07', deadline: null };
  const wednesdays: RepeatRule = { unit: 'week', n: 2, days: [3], from: 'scheduled' };
  const { store, task } = edit(wednesdays, { scheduledFor: today, movedDay });
  expect([preview(), warning()]).toEqual(['Next: Wed Jan 21, then Wed Feb 4, Wed Feb 18', undefined]);
  button('Save')?.click();
  store.toggleTaskDone(task().id);
  expect(store.data.tasks.at(-1)?.scheduledFor).toBe('2026-01-21');

  const moved = edit(wednesdays, { scheduledFor: today, movedDay });
  button('Daily')?.click();
  expect(preview(), 'a rule for other days leaves none out').toContain('Next: tomorrow');
  button('Save')?.click();
  moved.store.toggleTaskDone(moved.task().id);
  expect(moved.store.data.tasks.at(-1)?.scheduledFor).toBe('2026-01-07');
});

test('a task that moves to a day of its new rule takes a deadline along that would be over by then', async () => {
  const { store, task } = showRows({
    scheduledFor: '2026-01-12',
    deadline: '2026-01-20',
    repeat: { unit: 'month', n: 1, fixed: true, monthMode: 'date', dayOfMonth: 12, from: 'scheduled' },
  });
  control<HTMLElement>('Repeat')?.querySelector('button')?.click();
  await userEvent.fill(control('Type a repeat rule') ?? document.body, 'every 6 months on the 1st');
  await userEvent.keyboard('{Enter}');
  button('Move to Wed Jul 1')?.click();
  expect(task()).toMatchObject({ scheduledFor: '2026-07-01', deadline: '2026-07-09' });
  store.toggleTaskDone(task().id);
  expect(store.data.tasks.at(-1)).toMatchObject({ scheduledFor: '2027-01-01', deadline: '2027-01-09' });
});

test('a task on a day that its rule excludes can move, or stay and start repeating later', () => {
  const anchor = makeButton('', null, 'Repeat');
  document.body.append(anchor);
  const [set, move] = [vi.fn(), vi.fn()];
  const value: RepeatRule = { unit: 'week', n: 1, days: [1], from: 'scheduled' };
  openRepeatPicker(anchor, { value, set, move }, today);
  expect(document.querySelector('.repeat-warning')?.textContent).toBe(
    'This task is on Tue Jan 6, which is not a Monday.Move to Mon Jan 12Keep Tue Jan 6, repeat from Mon Jan 12',
  );
  button('Move to Mon Jan 12')?.click();
  expect(move.mock.calls).toEqual([['2026-01-12', expect.objectContaining({ days: [1] })]]);
  openRepeatPicker(anchor, { value, set }, today);
  expect(document.querySelector('.repeat-warning button')).toBeNull();
  // An event begins on one of its own days.
  openRepeatPicker(anchor, { value, set, move, isEvent: true }, today);
  expect(document.querySelectorAll('.repeat-warning button')).toHaveLength(1);
  openRepeatPicker(
    anchor,
    { value: { unit: 'week', n: 1, days: [4], from: 'scheduled' }, set },
    '2025-12-30',
  );
  expect(document.querySelector('.repeat-warning')?.textContent).toContain('on Tue Dec 30 2025, which');
});

test('the reminder panel offers what suits the task’s day, and keeps the time of a rule', () => {
  const onPick = vi.fn();
  const heads = () => [...document.querySelectorAll('.remind-heading')].map((head) => head.textContent);
  const current = { remindAt: '2026-01-19T18:00', remindRule: { daysBefore: 1, at: '18:00' } };
  const later = { scheduledFor: '2026-01-20', scheduledStart: null };
  document.body.replaceChildren(reminderPanel(later, current, onPick));
  expect([heads(), button('At its time')]).toEqual([['Relative to the scheduled day'], undefined]);
  button('1 week beforeTue Jan 13')?.click();
  expect(onPick).toHaveBeenLastCalledWith({
    remindAt: '2026-01-13T18:00',
    remindRule: { daysBefore: 7, at: '18:00' },
  });

  const early = { remindAt: '2026-01-20T11:30', remindRule: { at: 'start' as const, minutesBefore: 90 } };
  document.body.replaceChildren(reminderPanel({ ...later, scheduledStart: '13:00' }, early, onPick));
  expect([...document.querySelectorAll('.remind-rule')].map((each) => each.textContent)).toEqual([
    'At its time1 PM',
    '90 min before11:30 AM',
    'On the dayTue Jan 20',
    '1 day beforeMon Jan 19',
    '1 week beforeTue Jan 13',
  ]);
  const none = { remindAt: null, remindRule: null };
  document.body.replaceChildren(reminderPanel({ scheduledFor: null, scheduledStart: null }, none, onPick));
  expect(heads()).toEqual(['Later today']);
  button('In 1 hour')?.click();
  expect(onPick).toHaveBeenLastCalledWith({ remindAt: `${today}T11:30`, remindRule: null });
  const exact = { remindAt: `${today}T11:45`, remindRule: null };
  document.body.replaceChildren(reminderPanel({ scheduledFor: today, scheduledStart: null }, exact, onPick));
  expect([heads(), control('Custom time today')?.value, button('Exact: Today, 11:45 AM · change')]).toEqual([
    ['Later today', 'Or relative to the scheduled day'],
    '11:45',
    expect.any(HTMLElement),
  ]);
});
