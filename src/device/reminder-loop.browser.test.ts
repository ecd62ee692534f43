import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { setClockPrefs } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { openOnPhone } from '#kit/phone-bridge.ts';
import { makeEvent, makeHabit, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Task } from '#plan/document/task-types.ts';
import { newFocusSession } from '#plan/planning/focus-session.ts';
import { toldMark } from '#plan/reminders/due-reminders.ts';
import { remindersForDay } from '#plan/reminders/reminder-rules.ts';
import { keepForBell } from './missed-reminders.ts';
import { localNotices } from './notices.ts';
import { syncNativeAlarms } from './phone/alarms.ts';
import { showReminderCard } from './reminder-card.ts';
import { startReminderLoop } from './reminder-loop.ts';
import { isAnyTabInSight, tellWhileInSight } from './tab-in-sight.ts';

const nineKey = 'task:t-milk:2026-04-16';
const nineMark = 'task:t-milk~540:2026-04-16';
const handlers = { remind: vi.fn(), toast: vi.fn(), open: vi.fn() };
beforeEach(() => {
  vi.clearAllMocks();
  localStorage.clear();
  localNotices.forget();
});

/** Opens the page at a certain time with something due at nine, and returns what was shown. */
function openAt(clock: string, records: Parameters<typeof makeStore>[0] = {}) {
  setClock(`2026-04-16T${clock}:00Z`);
  const atNine = { scheduledFor: '2026-04-16', scheduledStart: '09:00', remindAt: '2026-04-16T09:00' };
  const store = makeStore({ tasks: [makeTask('Milk', atNine)], ...records });
  store.setReminders({ enabled: true });
  onTestFinished(startReminderLoop(store, handlers));
  return store;
}

const shown = () => handlers.remind.mock.calls.map(([{ title }]) => title);

function hidePage(permission: NotificationPermission) {
  const worker = { showNotification: vi.fn(async () => {}) };
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  vi.spyOn(Notification, 'permission', 'get').mockReturnValue(permission);
  vi.spyOn(navigator.serviceWorker, 'register').mockResolvedValue(worker as never);
  onTestFinished(() => {
    vi.restoreAllMocks();
  });
  return worker.showNotification;
}

test.each([
  ['08:59', []],
  ['09:00', ['Milk']],
  ['09:10', ['Milk']],
  ['09:11', []],
])('a task with a reminder at nine is shown at %s as %j', (clock, titles) => {
  openAt(clock);
  expect(shown()).toEqual(titles);
});

test('a reminder is shown once, when it becomes due or when the person returns', () => {
  const store = openAt('08:58');
  setClock('2026-04-16T09:01:00Z');
  window.dispatchEvent(new Event('focus'));
  window.dispatchEvent(new Event('focus'));
  document.dispatchEvent(new Event('visibilitychange'));
  expect(shown()).toEqual(['Milk']);
  expect(store.data.notified[nineMark]).toBeDefined();
});

test('with a wrong clock, a reminder is shown once here, and still comes on other devices', async () => {
  const account = {
    run: async () => {},
    accessToken: async () => null,
    facts: { clockOff: '10 minutes ahead' },
  };
  Object.assign(handlers, { account });
  onTestFinished(() => void Object.assign(handlers, { account: undefined }));
  const store = openAt('09:00', { tasks: [makeTask('Cocoa', { remindAt: '2026-04-16T09:00' })] });
  await vi.waitFor(() => expect(shown()).toEqual(['Cocoa']));
  for (const _ of ['again', 'and again']) {
    window.dispatchEvent(new Event('focus'));
    await new Promise((done) => setTimeout(done, 50));
  }
  expect(shown()).toEqual(['Cocoa']);
  expect(store.data.notified).toEqual({});
});

test('a reminder that another tab has shown in the meantime isn’t shown again', async () => {
  const store = openAt('08:58');
  store.catchUp = async () => {
    store.markNotified(nineMark);
    localStorage.setItem('orvane.reminders.looked.v1', String(Date.now()));
  };
  setClock('2026-04-16T09:01:00Z');
  window.dispatchEvent(new Event('focus'));
  await expect.poll(() => store.data.notified[nineMark]).toBeDefined();
  await new Promise((done) => setTimeout(done, 100));
  expect([shown(), localNotices.items]).toEqual([[], []]);
});

test('a reminder is shown although another tab hangs while it saves', async () => {
  const store = openAt('08:58');
  store.catchUp = () => new Promise(() => {});
  setClock('2026-04-16T09:01:00Z');
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(shown()).toEqual(['Milk']));
});

test('a hidden tab leaves a reminder to one that can be seen', async () => {
  Object.assign(handlers, { account: { run: async () => {}, accessToken: async () => null } });
  onTestFinished(() => void Object.assign(handlers, { account: undefined }));
  const otherTab = tellWhileInSight();
  hidePage('default');
  const store = openAt('09:01');
  await vi.waitFor(async () => expect(await isAnyTabInSight()).toBe(true));
  await new Promise((done) => setTimeout(done, 100));
  expect([shown(), store.data.notified]).toEqual([[], {}]);
  otherTab();
  await vi.waitFor(async () => expect(await isAnyTabInSight()).toBe(false));
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(localNotices.items).toHaveLength(1));
});

test('a loop that was stopped or replaced shows nothing', () => {
  openAt('08:58');
  const other = vi.fn();
  startReminderLoop(makeStore(), { ...handlers, remind: other })();
  setClock('2026-04-16T09:01:00Z');
  window.dispatchEvent(new Event('focus'));
  expect([shown(), other.mock.calls]).toEqual([[], []]);
});

describe('reminders that are marked as shown for all devices without being shown', () => {
  test('because their task was completed in the meantime', () => {
    const habit = makeHabit('Run', { at: '09:00', remind: true });
    const entry = { habitId: habit.id, date: '2026-04-16', state: 'done' as const };
    const store = openAt('09:01', { tasks: [], habits: [habit], habitEntries: [entry] });
    expect(shown()).toEqual([]);
    expect(Object.keys(store.data.notified)).toEqual(['habit:hb-run~540:2026-04-16']);
  });

  test('because the person has already begun with the task, in focus mode', () => {
    const focused = (title: string, fields: Partial<Task>) => {
      const task = makeTask(title, fields);
      setClock('2026-04-16T08:50:00Z');
      const focusSession = newFocusSession(task, Date.now(), 530);
      const store = openAt('09:01', { tasks: [task], settings: { focusSession } });
      return [shown(), Object.keys(store.data.notified).length];
    };
    const begins = { scheduledFor: '2026-04-16', scheduledStart: '09:10' };
    expect(focused('Write', begins)).toEqual([[], 1]);
    const atStart = { remindAt: '2026-04-16T09:00', remindRule: { at: 'start', minutesBefore: 10 } } as const;
    expect(focused('Read', { ...begins, ...atStart })).toEqual([[], 1]);
    expect(focused('Send', { ...begins, remindAt: '2026-04-16T09:00' })).toEqual([['Send'], 1]);
  });

  test('because the person only wants them on other devices', () => {
    const reminders = { where: { tasks: { computer: false } } };
    const store = openAt('09:01', { settings: { reminders: reminders as never } });
    expect(shown()).toEqual([]);
    expect(store.data.notified[nineMark]).toBeDefined();
  });
});

/** Lets the page draw real cards for the rest of a test. Returns a function that says whose cards are there. */
function drawCards() {
  document.body.replaceChildren();
  const store = makeStore({ tasks: [makeTask('Milk')] });
  handlers.remind.mockImplementation((occurrence) => showReminderCard(store, occurrence, () => {}));
  onTestFinished(() => void handlers.remind.mockReset());
  return () => [...document.querySelectorAll('.rc-title')].map(({ textContent }) => textContent);
}

const turnPage = () => document.dispatchEvent(new Event('visibilitychange'));

test('unanswered reminders wait under the bell while the page is hidden, because it may be closed', async () => {
  const cards = drawCards();
  const habits = [makeHabit('Run', { at: '09:00', remind: true })];
  openAt('09:00', { tasks: [makeTask('Milk', { remindAt: '2026-04-16T09:00' })], habits });
  const waiting = () => localNotices.items.map(({ text }) => text).sort();
  const all = ['Reminder: Milk (9 AM)', 'Reminder: Run (9 AM)'];
  // The message about the habit goes by itself.
  expect([cards(), waiting()]).toEqual([['Milk'], all.slice(1)]);
  expect(handlers.toast).toHaveBeenCalledWith('Run — Your habit for today.', 'Open', expect.any(Function));
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  turnPage();
  expect([cards(), waiting()]).toEqual([['Milk'], all]);
  hidden.mockRestore();
  turnPage();
  expect([cards(), waiting()]).toEqual([['Milk'], all.slice(1)]);
  handlers.toast.mock.lastCall?.[2]();
  expect([handlers.open.mock.calls.length, waiting()]).toEqual([1, []]);
  keepForBell(handlers.open.mock.lastCall?.[0]);
  window.dispatchEvent(new Event('pagehide'));
  expect(waiting()).toEqual(all);
});

test('a task that was put off to the next day of its series has one card there, not two', () => {
  const cards = drawCards();
  const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;
  const day = { scheduledFor: '2026-04-15', scheduledStart: '09:00' };
  openAt('09:05', { tasks: [makeTask('Iron', { ...day, repeat, remindAt: '2026-04-16T09:00' })] });
  expect([handlers.remind.mock.calls.length, cards()]).toEqual([2, ['Iron']]);
});

test('what lasts all day is still told on that day, however late', async () => {
  const ownEvent = (title: string, day: string) =>
    makeEvent(title, day, { sourceId: 'orvane-local', start: null, end: null, reminders: [1440] });
  const events = [ownEvent('Fair', '2026-04-17'), ownEvent('Birthday', '2026-04-19')];
  openAt('09:00', { tasks: [], events });
  setClock('2026-04-19T14:00:00Z');
  window.dispatchEvent(new Event('focus'));
  const told = () => handlers.toast.mock.calls.map(([text]) => text.split(' ')[0]);
  await vi.waitFor(() => expect(told()).toEqual(['Fair', 'Birthday']));
});

test('of many that have reminded on a hidden page, the newest are shown, and the others stay under the bell', async () => {
  const tasks = [1, 2, 3, 4, 5].map((n) => makeTask(`Task ${n}`, { remindAt: `2026-04-16T09:0${n}` }));
  const cards = drawCards();
  hidePage('default');
  openAt('09:05', { tasks });
  await vi.waitFor(() => expect(localNotices.items).toHaveLength(5));
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  turnPage();
  await vi.waitFor(() => expect(cards()).toEqual(['Task 3', 'Task 4', 'Task 5']));
  expect(localNotices.items).toHaveLength(2);
});

test.each(['granted', 'default'] as const)(
  'what rang on a hidden page can be answered there when the person returns, with the permission "%s"',
  async (permission) => {
    const cards = drawCards();
    const notify = hidePage(permission);
    const close = vi.fn();
    const getNotifications = async () => [{ tag: nineKey, close }, { tag: 'coach' }];
    vi.spyOn(navigator.serviceWorker, 'getRegistration').mockResolvedValue({ getNotifications } as never);
    openAt('09:01');
    await vi.waitFor(() => expect(localNotices.items).toMatchObject([{ text: 'Reminder: Milk (9 AM)' }]));
    const asked = expect.objectContaining({ tag: nineKey, data: { url: '#today' } });
    if (permission === 'granted') await vi.waitFor(() => expect(notify).toHaveBeenCalledWith('Milk', asked));
    expect(cards()).toEqual([]);
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
    setClock('2026-04-16T09:40:00Z');
    turnPage();
    await vi.waitFor(() => expect(cards()).toEqual(['Milk']));
    expect(localNotices.items).toEqual([]);
    await vi.waitFor(() => expect(close).toHaveBeenCalledOnce());
  },
);

test('reminders that became due while the device was asleep are shown or move to the bell, unless they were closed on another device', async () => {
  const bread = makeTask('Bread', { remindAt: '2026-04-16T09:30' });
  const milk = makeTask('Milk', { remindAt: '2026-04-16T09:00' });
  const late = ['Eggs', 'Salt'].map((title) => makeTask(title, { remindAt: '2026-04-16T10:55' }));
  const store = openAt('08:58', { tasks: [milk, bread, ...late] });
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(localStorage.length).toBeGreaterThan(0));
  setClock('2026-04-16T11:00:00Z');
  const run = async () => {
    for (const mark of [nineMark, 'task:t-eggs~655:2026-04-16']) {
      for (const each of [mark, `closed:${mark}`]) store.markNotified(each);
    }
  };
  Object.assign(handlers, { account: { run } });
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(localNotices.items).toHaveLength(1));
  expect(localNotices.items).toMatchObject([
    {
      text: 'Missed reminder: Bread (9:30 AM)',
      link: 'reminder:task:t-bread:2026-04-16',
      createdAt: '2026-04-16T09:30:00.000Z',
    },
  ]);
  expect(shown()).toEqual(['Salt']);
});

test.each([
  ['when it is picked up soon', '08:50', '09:06'],
  ['when it is picked up later', '08:50', '11:00'],
  ['when it was open all the time, but slower', '08:59', '09:00'],
])('what nobody has answered on another device comes once on this one %s', async (_, before, now) => {
  const store = openAt(before, {
    tasks: ['Milk', 'Eggs', 'Tea'].map((title) => makeTask(title, { remindAt: '2026-04-16T09:00' })),
    habits: [makeHabit('Drops', { at: '09:00', remind: true })],
  });
  await vi.waitFor(() => expect(localStorage.length).toBeGreaterThan(0));
  setClock(`2026-04-16T${now}:00Z`);
  const reminders = remindersForDay(store.data, '2026-04-16');
  for (const reminder of reminders) store.markNotified(toldMark(reminder));
  for (const reminder of reminders) if (reminder.title === 'Eggs') store.closeReminder(reminder);
  store.toggleTaskDone('t-tea');
  for (let look = 0; look < 3; look++) {
    window.dispatchEvent(new Event('focus'));
    await vi.waitFor(() => expect(shown()).toEqual(['Milk']));
    await new Promise((done) => setTimeout(done, 50));
  }
  expect(shown()).toEqual(['Milk']);
  expect(localNotices.items.map(({ text }) => text)).toEqual(['Reminder: Drops (9 AM)']);
  expect(handlers.toast).not.toHaveBeenCalled();
});

test('what another device has set while this one was open but offline is missed after the next sync, once', async () => {
  const day = '2026-04-16';
  const at = (clock: string) => `${day}T${clock}:00.000Z`;
  const facts = { lastSyncedAt: at('12:58') };
  Object.assign(handlers, { account: { run: async () => {}, accessToken: async () => null, facts } });
  onTestFinished(() => void Object.assign(handlers, { account: undefined }));
  const look = async (clock: string) => {
    setClock(at(clock));
    window.dispatchEvent(new Event('focus'));
    const hasLooked = () =>
      Number(localStorage.getItem('orvane.reminders.looked.v1')) >= Date.parse(at(clock));
    await vi.waitFor(() => expect(hasLooked()).toBe(true));
    await new Promise((done) => setTimeout(done, 50));
  };
  const store = openAt('12:59');
  for (const clock of ['13:01', '13:03', '13:05', '13:07', '13:09', '13:11', '13:13', '13:15'])
    await look(clock);

  setClock(at('13:02'));
  const elsewhere = makeStore(structuredClone(store.data));
  elsewhere.addTask('Ring Ann', { remindAt: `${day}T13:03` });
  store.takeOver(structuredClone(elsewhere.data));
  await look('13:16');
  facts.lastSyncedAt = at('13:16');
  await look('13:17');
  const missed = ['Missed reminder: Ring Ann (1:03 PM)'];
  await vi.waitFor(() => expect(localNotices.items.map(({ text }) => text)).toEqual(missed));
  localNotices.forget();
  facts.lastSyncedAt = at('13:19');
  await look('13:19');
  expect(localNotices.items).toEqual([]);
});

test('reminders of the hours that the clock jumps over are under the bell after the plan changes to another time zone', async () => {
  onTestFinished(() => setClockPrefs());
  const day = '2026-04-16';
  const pills = ['08:00', '14:00', '18:00'].map((clock) => makeTask(clock, { remindAt: `${day}T${clock}` }));
  // A call at Google keeps its moment, so its task had reminded before the change.
  const call = makeEvent('Call', day, { start: '11:00', end: '11:30' });
  const timing = { scheduledFor: day, scheduledStart: '11:00', estimateMin: 30, notify: true };
  const preparation = makeTask('Preparation', { eventId: call.id, ...timing });
  const store = openAt('12:30', { tasks: [...pills, preparation], events: [call] });
  store.updateTask('t-14:00', { remindAt: `${day}T14:00` });
  await vi.waitFor(() => expect(localStorage.length).toBeGreaterThan(0));
  setClock(`${day}T12:31:00Z`);
  store.updateSettings({ timeZone: 'Asia/Singapore' });
  expect(store.data.tasks.at(-1)?.scheduledStart).toBe('19:00');
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(localNotices.items.length).toBeGreaterThan(0));
  expect(localNotices.items.map(({ text }) => text).sort()).toEqual([
    'Missed reminder: 14:00 (2 PM)',
    'Missed reminder: 18:00 (6 PM)',
  ]);
});

test('reminders that became due while no page was open are under the bell at the next start', async () => {
  localStorage.setItem('orvane.reminders.looked.v1', String(Date.parse('2026-04-16T08:00:00Z')));
  openAt('11:00');
  await vi.waitFor(() =>
    expect(localNotices.items).toMatchObject([{ text: 'Missed reminder: Milk (9 AM)' }]),
  );
});

test('an event that reminded several times is under the bell once, with its own time', async () => {
  localStorage.setItem('orvane.reminders.looked.v1', String(Date.parse('2026-04-15T06:00:00Z')));
  const fields = { sourceId: 'orvane-local', start: '12:00', reminders: [1440, 120] };
  openAt('13:00', { tasks: [], events: [makeEvent('Hearing', '2026-04-16', fields)] });
  await vi.waitFor(() => expect(localNotices.items).toHaveLength(1));
  expect(localNotices.items).toMatchObject([
    {
      text: 'Missed reminder: Hearing (12 PM)',
      createdAt: '2026-04-16T10:00:00.000Z',
      link: 'calendar?q=2026-04-16',
    },
  ]);
});

test('a page in the phone app doesn’t repeat reminders that the phone has rung for, but shows those that it didn’t have', async () => {
  openOnPhone();
  setClock('2026-04-16T07:00:00Z');
  localStorage.setItem('orvane.reminders.looked.v1', String(Date.now()));
  const tasks = ['08:00', '09:00'].map((clock) => makeTask(clock, { remindAt: `2026-04-16T${clock}` }));
  const settings = { reminders: { enabled: true } as never };
  await syncNativeAlarms(makeStore({ settings, tasks }));
  const madeElsewhere = tasks.map((task) => ({ ...task, id: `${task.id}-new`, title: `New ${task.title}` }));
  openAt('09:05', { tasks: [...tasks, ...madeElsewhere] });
  await vi.waitFor(() => expect(localNotices.items).toHaveLength(1));
  expect(shown()).toEqual(['New 09:00']);
  expect(localNotices.items).toMatchObject([{ text: 'Missed reminder: New 08:00 (8 AM)' }]);
});

test('a reminder whose card can’t be seen also moves to the bell', async () => {
  hidePage('default');
  openAt('09:01', { tasks: [], habits: [makeHabit('Run', { at: '09:00', remind: true })] });
  await vi.waitFor(() =>
    expect(localNotices.items).toMatchObject([{ text: 'Reminder: Run (9 AM)', link: '#today' }]),
  );
});

test('a reminder disappears everywhere when its task is completed, on whichever device', async () => {
  const bread = makeTask('Bread', { remindAt: '2026-04-16T09:00' });
  const close = vi.fn();
  const notification = (tag: string) => ({ tag, close: () => close(tag) });
  const getNotifications = async () => [nineKey, 'task:t-bread:2026-04-16', 'coach'].map(notification);
  vi.spyOn(navigator.serviceWorker, 'getRegistration').mockResolvedValue({ getNotifications } as never);
  const asked = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response());
  Object.assign(handlers, { account: { run: async () => {}, accessToken: async () => 'token' } });
  const store = openAt('09:00', {
    tasks: [makeTask('Milk', { remindAt: '2026-04-16T09:00' }), bread],
  });
  for (const occurrence of handlers.remind.mock.calls.map(([each]) => each)) {
    showReminderCard(store, occurrence, () => {});
    keepForBell(occurrence, 'Missed reminder');
  }
  store.toggleTaskDone('t-milk');
  // Its card is gone at once. Whoever turns to the cards next would otherwise press on the one that takes its place.
  expect([...document.querySelectorAll('.rc-title')].map(({ textContent }) => textContent)).toEqual([
    'Bread',
  ]);
  await vi.waitFor(() => expect(close.mock.calls).toEqual([[nineKey]]));
  expect(localNotices.items.map(({ link }) => link)).toEqual(['reminder:task:t-bread:2026-04-16']);
  // The phones are told to remove it as well.
  await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce());
  expect(asked).toHaveBeenCalledWith(
    '/api/push/clear',
    expect.objectContaining({ body: JSON.stringify({ kind: 'task', ids: ['t-milk'] }) }),
  );
  store.snoozeReminder('t-bread', '2026-04-16T11:00');
  expect(document.querySelector('.rc-card')).toBeNull();
  await vi.waitFor(() => expect(localNotices.items).toEqual([]));
});

test('a reminder comes back when its answer is undone, or its task is ticked in a list and then opened again', async () => {
  const answers = {
    Milk: 'Mark done',
    Bread: '10 min',
    Eggs: 'Tomorrow 9 AM',
    Salt: 'Dismiss',
    Tea: 'Mark done',
  };
  const titles = [...Object.keys(answers), 'Oil'];
  const store = openAt('08:59', {
    tasks: titles.map((title) => makeTask(title, { remindAt: '2026-04-16T09:00' })),
  });
  handlers.remind.mockImplementation((reminder) => showReminderCard(store, reminder, () => {}));
  onTestFinished(() => void handlers.remind.mockReset());
  setClock('2026-04-16T09:00:00Z');
  window.dispatchEvent(new Event('focus'));
  const cards = () => [...document.querySelectorAll('.rc-title')].map(({ textContent }) => textContent);
  expect(cards().sort()).toEqual(titles.toSorted());
  const steps: (typeof store.lastUndo)[] = [];
  for (const [title, answer] of Object.entries(answers)) {
    await page.getByRole('alertdialog', { name: title }).getByRole('button', { name: answer }).click();
    steps.push(store.lastUndo);
  }
  store.toggleTaskDone('t-oil');
  await expect.poll(cards).toEqual([]);
  for (const step of steps.slice(0, 3)) store.undoThis(step);
  store.toggleTaskDone('t-oil');
  await expect.poll(() => cards().sort()).toEqual(['Bread', 'Eggs', 'Milk', 'Oil']);
});

test('if a task is completed right after a phone has rung, the reminder is removed there although the page hasn’t checked yet', async () => {
  const asked = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response());
  Object.assign(handlers, { account: { run: async () => {}, accessToken: async () => 'token' } });
  const store = openAt('08:59');
  setClock('2026-04-16T09:00:05Z');
  store.toggleTaskDone('t-milk');
  await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce(), 25_000);
  expect(shown()).toEqual([]);
});
