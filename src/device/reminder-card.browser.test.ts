import '#foundation/theme.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#foundation/ui/controls.css';
import '#foundation/ui/double-click.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { choicesToast, showPlainToast } from '#foundation/ui/toasts.ts';
import { openWindow } from '#foundation/ui/windows.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { openReminder } from '#plan/reminders/due-reminders.ts';
import { firedReminders } from '#plan/reminders/fired-reminders.ts';
import { taskReminders } from '#plan/reminders/reminded-tasks.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-occurrence.ts';
import { remindersForDay } from '#plan/reminders/reminder-rules.ts';
import { showReminderCard } from './reminder-card.ts';

beforeEach(() => document.body.replaceChildren());

const daily: RepeatRule = { unit: 'day', n: 1, from: 'scheduled' };
const cards = () => [...document.querySelectorAll('.rc-card')].map(({ ariaLabel }) => ariaLabel);

function show(clock = '14:55') {
  setClock(`2026-04-16T${clock}:00Z`);
  const store = makeStore({ tasks: [makeTask('Milk', { scheduledFor: '2026-04-16' }), makeTask('Bread')] });
  const open = vi.fn();
  const remind = (id: string, title: string, fields: Partial<ReminderOccurrence> = {}) => {
    const occurrence = {
      key: `task:${id}:2026-04-16`,
      kind: 'task',
      objectId: id,
      title,
      date: '2026-04-16',
      atMinutes: 15 * 60,
      ...fields,
    } as ReminderOccurrence;
    showReminderCard(store, occurrence, open);
  };
  remind('t-milk', 'Milk');
  return { store, milk: () => store.data.tasks[0], open, remind };
}

test.each([
  ['14:55', '10 min', '2026-04-16T15:05'],
  ['23:55', '10 min', '2026-04-17T00:05'],
  ['14:55', '1 hour', '2026-04-16T15:55'],
  ['14:55', 'Tomorrow 9 AM', '2026-04-17T09:00'],
])('at %s, the answer "%s" leads to another reminder at %s', (clock, answer, at) => {
  const { milk } = show(clock);
  press(answer);
  expect([milk()?.remindAt, cards()]).toEqual([at, []]);
});

test.each(['Mark done', 'Tomorrow 9 AM'])('a message offers to undo the answer “%s”', (answer) => {
  const { milk } = show();
  const state = () => [milk()?.status, milk()?.scheduledFor, milk()?.remindAt];
  press(answer);
  expect(state()).not.toEqual(['open', '2026-04-16', undefined]);
  press('Undo');
  expect(state()).toEqual(['open', '2026-04-16', undefined]);
});

test('a task that was completed elsewhere stays as it is, whatever the answer', () => {
  const { milk } = show();
  press('Mark done');
  expect(milk()?.status).toBe('done');
  for (const answer of ['Mark done', 'Tomorrow 9 AM']) {
    const other = show();
    other.store.toggleTaskDone('t-milk');
    const done = { ...other.milk() };
    press(answer);
    expect(other.milk()).toEqual(done);
  }
});

test('“Mark done” settles all days for which a repeating task has reminded, and counts for the last one', () => {
  setClock('2026-04-16T08:05:00Z');
  const start = { scheduledFor: '2026-04-14', scheduledStart: '08:00', deadline: '2026-04-15' };
  const fields = { ...start, repeat: daily };
  const store = makeStore({ tasks: [makeTask('Iron', fields)] });
  const [reminder] = taskReminders(store.data, '2026-04-16');
  if (reminder) showReminderCard(store, reminder, () => {});
  press('Mark done');
  const days = () => store.data.tasks.map((task) => [task.status, task.scheduledFor, task.deadline]);
  expect(days()).toEqual([
    ['done', '2026-04-16', '2026-04-17'],
    ['open', '2026-04-17', '2026-04-18'],
  ]);
  store.undo();
  expect(days()).toEqual([['open', '2026-04-14', '2026-04-15']]);
});

test('each reminder has one card, with the newest last, until it is answered', () => {
  const { remind, open } = show();
  remind('t-bread', 'Bread');
  remind('t-milk', 'Milk');
  expect(cards()).toEqual(['Reminder: Bread', 'Reminder: Milk']);
  press('Milk');
  expect([open.mock.calls.length, cards()]).toEqual([1, ['Reminder: Bread']]);
  press('Dismiss');
  expect(document.querySelector('.rc-stack')).toBeNull();
});

test('after a card with a long title was dismissed, the × of the next one is in the same place', () => {
  const { remind } = show();
  remind(
    't-bread',
    'Ask the neighbours whether they could bring bread for the second week of the holidays, too',
  );
  const place = () => buttonsNamed('Dismiss').at(-1)?.getBoundingClientRect().y;
  const before = place();
  buttonsNamed('Dismiss').at(-1)?.click();
  expect(cards()).toEqual(['Reminder: Milk']);
  expect(place()).toBe(before);
});

test('a menu that opens over a reminder is in front of it', () => {
  show();
  const menu = makeDiv('');
  const place = () => {
    menu.style.cssText = 'inset: 0; width: 100%';
  };
  onTestFinished(openFloating({ element: menu, anchor: button('Dismiss'), place }));
  const { left, top } = button('10 min').getBoundingClientRect();
  expect(document.elementFromPoint(left + 5, top + 5)).toBe(menu);
});

test('after answering a card the focus returns to the previous field, and with a mouse it never leaves it', async () => {
  const field = document.createElement('input');
  document.body.append(field);
  field.focus();
  const onBlur = vi.fn();
  field.addEventListener('blur', onBlur);
  show();
  await userEvent.click(button('10 min'));
  expect([document.activeElement, onBlur.mock.calls.length]).toEqual([field, 0]);
  show();
  button('Dismiss').focus();
  press('Dismiss');
  expect(document.activeElement).toBe(field);
});

test('for half a second after a card has come, a press on any of them does nothing', async () => {
  const { remind } = show();
  const isFree = (name: string) => {
    const { left, top, width, height } = button(name).getBoundingClientRect();
    const element = document.elementFromPoint(left + width / 2, top + height / 2);
    expect(element?.closest('.rc-card')).not.toBeNull();
    return element?.textContent === name;
  };
  expect(isFree('1 hour')).toBe(false);
  await expect.poll(() => isFree('1 hour')).toBe(true);
  remind('t-bread', 'Bread');
  expect([isFree('Milk'), isFree('Bread')]).toEqual([false, false]);
  await expect.poll(() => isFree('Milk') && isFree('Bread')).toBe(true);
});

test('a double click answers one card, and not also the one that takes its place', async () => {
  const { store, remind } = show();
  remind('t-bread', 'Bread');
  await userEvent.dblClick(buttonsNamed('Mark done')[1] ?? document.body);
  expect(store.data.tasks.map(({ status }) => status)).toEqual(['open', 'done']);
  expect(cards()).toEqual(['Reminder: Milk']);
});

test('cards leave the buttons at the foot of an open window free, whichever came first', async () => {
  await page.viewport(1024, 768);
  show();
  const save = makeButton('', () => {}, 'Save');
  save.style.cssText = 'bottom: 12px; height: 32px; position: absolute; right: 20px';
  const box = makeDiv(
    '',
    makeButton('', () => {}, 'Delete'),
    save,
  );
  box.style.cssText = 'height: 700px; left: 24px; position: fixed; top: 34px; width: 976px';
  const gap = () =>
    save.getBoundingClientRect().top -
    (document.querySelector('.rc-card')?.getBoundingClientRect().bottom ?? 0);
  const opened = openWindow({ box, backdrop: makeDiv('', box) });
  await expect.poll(gap).toBeGreaterThan(0);
  press('Dismiss');
  show();
  await expect.poll(gap).toBeGreaterThan(0);
  opened.close();
  const toFoot = () =>
    innerHeight - (document.querySelector('.rc-card')?.getBoundingClientRect().bottom ?? 0);
  await expect.poll(toFoot).toBe(20);
});

test('the page makes room for cards only until the last one is answered', async () => {
  const { remind } = show();
  remind('t-bread', 'Bread');
  const room = () => Number.parseInt(document.documentElement.style.getPropertyValue('--reminder-cards'), 10);
  await expect.poll(room).toBeGreaterThan(0);
  for (const card of document.querySelectorAll<HTMLElement>('.rc-card .rc-x')) card.click();
  await expect.poll(room).toBeNaN();
});

test('on a phone, cards leave a question free that opens under them', async () => {
  await page.viewport(390, 844);
  onTestFinished(() => page.viewport(1024, 768));
  const { remind } = show();
  for (const title of ['Bread', 'Eggs', 'Salt']) remind(`t-${title}`, title);
  const box = makeDiv(
    '',
    ...['This event', 'All events', 'OK'].map((label) => makeButton('', () => {}, label)),
  );
  box.style.cssText = 'bottom: 0; height: 400px; left: 0; position: fixed; width: 390px';
  const opened = openWindow({ box, backdrop: makeDiv('', box) });
  onTestFinished(opened.close);
  const stack = () => document.querySelector('.rc-stack')?.getBoundingClientRect();
  await expect.poll(() => stack()?.bottom).toBeLessThanOrEqual(444);
  expect(stack()?.top).toBeGreaterThanOrEqual(0);
});

test('many cards stay where somebody has scrolled them when a message comes, such as after an answer', async () => {
  await page.viewport(390, 844);
  onTestFinished(() => page.viewport(1024, 768));
  const { remind } = show();
  for (const title of ['Bread', 'Eggs', 'Salt', 'Tea', 'Oil']) remind(`t-${title}`, title);
  const stack = document.querySelector('.rc-stack') ?? document.body;
  const placed = () => new Promise((done) => setTimeout(done, 100));
  await placed();
  stack.scrollTop = 20;
  showPlainToast('Marked done');
  await placed();
  expect(stack.scrollTop).toBe(20);
});

test('a card shows how long it is until the time, and later when it was', () => {
  let keepUp = () => {};
  vi.spyOn(globalThis, 'setInterval').mockImplementation((callback) => {
    keepUp = callback as () => void;
    return 0 as never;
  });
  onTestFinished(() => void vi.restoreAllMocks());
  show();
  const text = () => document.querySelector('.rc-body')?.textContent;
  expect(text()).toBe('3 PM — in 5 minutes');
  const later = ['2026-04-16T14:59', '2026-04-16T15:00', '2026-04-16T15:04', '2026-04-17T08:00'].map(
    (moment) => {
      setClock(`${moment}:00Z`);
      keepUp();
      return text();
    },
  );
  expect(later).toEqual(['3 PM — in 1 minute', 'Now, 3 PM', '3 PM — 4 minutes ago', 'Yesterday, 3 PM']);
});

test.each([
  ['2026-04-16T15:00', '3 PM — in 60 minutes'],
  ['2026-04-16T18:30', 'Today, 6:30 PM'],
  ['2026-04-17T09:00', 'Tomorrow, 9 AM'],
  ['2026-04-17', 'Tomorrow'],
])('the card of a reminder that comes before its task says when the task is: %s', (subjectAt, says) => {
  const { remind } = show('14:00');
  remind('t-bread', 'Bread', { atMinutes: 14 * 60, subjectAt });
  expect([...document.querySelectorAll('.rc-body')].at(-1)?.textContent).toBe(says);
});

test('a reminder that somebody has closed is over for all devices', () => {
  setClock('2026-04-16T14:50:00Z');
  const own = { sourceId: 'orvane-local', start: '15:00', reminders: [10] };
  const tasks = [makeTask('Milk', { remindAt: '2026-04-16T14:50' })];
  const store = makeStore({ tasks, events: [makeEvent('Doctor', '2026-04-16', own)] });
  const reminders = remindersForDay(store.data, '2026-04-16');
  const openOnes = () => reminders.filter(({ key }) => openReminder(store.data, key, new Date()));
  for (const reminder of reminders) showReminderCard(store, reminder, () => {});
  expect([openOnes().length, firedReminders(store.data).size]).toEqual([2, 2]);
  press('Dismiss');
  press('Milk');
  expect([openOnes().length, firedReminders(store.data).size]).toEqual([0, 0]);
  // Put off to a later time, it comes again.
  store.snoozeReminder('t-milk', '2026-04-16T15:30');
  setClock('2026-04-16T15:30:00Z');
  expect(openOnes()).toHaveLength(1);
});

test.each([390, 900])('a message is never over a card, on a page that is %d pixels wide', async (width) => {
  await page.viewport(width, 800);
  show();
  const text = 'Bread: Thu Apr 16 at 5 PM, every day except the weekend and the first of May';
  choicesToast(text, [{ label: 'Open it', run: () => {} }]);
  const box = (name: string) => document.querySelector(name)?.getBoundingClientRect() ?? new DOMRect();
  await expect
    .poll(() => {
      const [card, toast] = [box('.rc-card'), box('.toast')];
      return toast.width > 0 && toast.top > 0 && (toast.bottom <= card.top || toast.right <= card.left);
    })
    .toBe(true);
});
