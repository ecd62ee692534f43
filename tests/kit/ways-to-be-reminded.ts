import { addDays, nowStamp, shiftStamp, todayKey } from '#foundation/dates.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addNewTask } from '#tasks/capture/add-new-item.ts';
import { type NewReminder, newItem } from '#tasks/capture/new-item.ts';
import { addTypedTask } from '#tasks/capture/typed-task.ts';

type Act = (store: PlanStore, title: string) => void;

/**
 * A way in which somebody asks to be reminded, by the title of what they ask for. It is asked for at 05:30 on the first
 * day.
 *
 * Times are written as "<day> <clock>", with 0 for the first day. On the night before day 1, the clock may change.
 */
export interface WayToBeReminded {
  ask: Act;
  /** What the person does later, and when. */
  later?: Readonly<Record<string, Act>>;
  /** When it rings within the first three days. */
  rings: readonly string[];
  /** The same if the clock goes forward or back at night and that makes a difference. */
  inSpring?: readonly string[];
  inAutumn?: readonly string[];
}

const dayAfter = (days: number) => addDays(todayKey(), days);

const typed =
  (words: string): Act =>
  (store, title) => {
    addTypedTask(store, `${title} ${words}`);
  };

const askedFor =
  (words: string): Act =>
  (store, title) => {
    addTypedTask(store, `Remind me ${words} to ${title}`);
  };

/** Adds a task with the + sheet, after a reminder was chosen there. */
const inSheet =
  (words: string, reminder: () => NewReminder): Act =>
  (store, title) => {
    const item = newItem(store, { kind: 'task', title: `${title} ${words}`, toast: () => {} }, '');
    item.task.reminder = reminder();
    addNewTask(item);
  };

const beforeStart = (minutesBefore: number) => (): NewReminder => ({
  kind: 'rule',
  rule: { daysBefore: 0, at: 'start', minutesBefore },
});

const event =
  (days: number, start: string | null, before: number[]): Act =>
  (store, title) => {
    store.addLocalEvent({ title, date: dayAfter(days), start, end: null, reminders: before });
  };

const habit =
  (at: string, thenDo: (store: PlanStore, id: string) => void = () => {}): Act =>
  (store, title) => {
    const { id } = store.addHabit(title);
    store.updateHabit(id, { at, remind: true });
    thenDo(store, id);
  };

/** Does something with the open task of that title. */
const withTask =
  (act: (store: PlanStore, task: Task) => void): Act =>
  (store, title) => {
    const task = store.data.tasks.find((each) => each.title === title && each.status === 'open');
    if (!task) throw new Error(`There is no open task "${title}".`);
    act(store, task);
  };

const tick = withTask((store, { id }) => store.toggleTaskDone(id));
const pressDone = withTask((store, { id }) => store.completeReminded(id));
const snooze = (until: () => string) => withTask((store, { id }) => store.snoozeReminder(id, until()));
const inMinutes = (minutes: number) => () => shiftStamp(nowStamp(), minutes);
const both =
  (...acts: Act[]): Act =>
  (store, title) => {
    for (const act of acts) act(store, title);
  };

const daily = typed('every day at 8am');

/** Every way to be reminded, with the times at which it has to ring, wherever the person and their devices are then. */
export const waysToBeReminded: Readonly<Record<string, WayToBeReminded>> = {
  // once
  'Call Ann': { ask: typed('at 3pm'), rings: ['0 14:50'] },
  'Call Bob': { ask: inSheet('at 3pm', beforeStart(60)), rings: ['0 14:00'] },
  // Only a reminder of its own rings at night.
  'Call Dan': { ask: typed('at 11pm'), rings: [] },
  'Call Cleo': {
    ask: inSheet('today', () => ({ kind: 'at', at: `${todayKey()}T22:15` })),
    rings: ['0 22:15'],
  },
  'Catch the train': {
    ask: inSheet('tomorrow 5am', beforeStart(240)),
    rings: ['1 01:00'],
    inSpring: ['1 00:00'],
    inAutumn: ['1 02:00'],
  },
  'Call Eve': {
    ask: typed('tomorrow at 3pm'),
    later: {
      '0 06:00': withTask((store, { id }) => store.updateTask(id, { remindAt: `${todayKey()}T19:30` })),
    },
    rings: ['0 19:30'],
  },
  'call Finn': { ask: askedFor('tomorrow at 9'), rings: ['1 09:00'] },
  'check the rice': { ask: askedFor('in 15 minutes'), rings: ['0 05:45'] },
  // An early warning would come at once, in place of the moment itself.
  'Drain the rice': {
    ask: typed('today'),
    later: { '0 12:00': withTask((store, { id }) => store.scheduleTask(id, todayKey(), '12:05')) },
    rings: ['0 12:05'],
  },
  // Whoever sets a time that is over has read that it does not ring.
  'Call Hal': {
    ask: typed('today'),
    later: { '0 12:05': withTask((store, { id }) => store.scheduleTask(id, todayKey(), '12:00')) },
    rings: [],
  },

  // put off, or moved
  'Send invoice': {
    ask: typed('at 3pm'),
    later: { '0 14:55': snooze(inMinutes(60)) },
    rings: ['0 14:50', '0 15:55'],
  },
  'Check the oven': {
    ask: typed('at 3pm'),
    later: {
      '0 14:55': snooze(inMinutes(10)),
      '0 14:57': withTask((store, { id }) => store.scheduleTask(id, dayAfter(1), '15:00')),
    },
    rings: ['0 14:50', '1 14:50'],
  },
  'Water the garden': {
    ask: inSheet('tomorrow at 3pm', () => ({ kind: 'rule', rule: { daysBefore: 1, at: '18:00' } })),
    later: { '0 12:00': withTask((store, { id }) => store.scheduleTask(id, todayKey(), '15:00')) },
    rings: ['0 14:50'],
  },
  'Prepare the meeting': {
    ask(store, title) {
      const meeting = store.addLocalEvent({
        title: 'Meeting',
        date: todayKey(),
        start: '15:00',
        end: '16:00',
      });
      const task = store.taskFromEvent(meeting.id, { title });
      const remindRule = { daysBefore: 0, at: 'start', minutesBefore: 60 } as const;
      if (task) store.updateTask(task.id, { remindAt: `${todayKey()}T14:00`, remindRule });
    },
    later: {
      '0 12:00'(store) {
        const meeting = store.data.events.find(({ title }) => title === 'Meeting');
        store.updateLocalEvent(meeting?.id ?? '', { start: '18:00', end: '19:00' });
      },
    },
    rings: ['0 17:00'],
  },

  // repeating
  'Take iron': { ask: daily, rings: ['0 07:50', '1 07:50', '2 07:50'] },
  'Take zinc': { ask: daily, later: { '0 09:00': tick }, rings: ['0 07:50', '1 07:50', '2 07:50'] },
  'Take salt': { ask: daily, later: { '1 09:00': tick }, rings: ['0 07:50', '1 07:50', '2 07:50'] },
  'Take tea': { ask: daily, later: { '1 07:55': tick }, rings: ['0 07:50', '1 07:50', '2 07:50'] },
  'Take milk': { ask: daily, later: { '1 07:55': pressDone }, rings: ['0 07:50', '1 07:50', '2 07:50'] },
  'Take honey': {
    ask: daily,
    later: { '0 07:55': snooze(() => `${dayAfter(1)}T09:00`) },
    rings: ['0 07:50', '1 07:50', '1 09:00', '2 07:50'],
  },
  'take vitamins': { ask: askedFor('every day at 5am'), rings: ['1 05:00', '2 05:00'] },
  'Take drops': {
    ask: inSheet('every day', () => ({ kind: 'at', at: `${todayKey()}T13:00` })),
    rings: ['0 13:00', '1 13:00', '2 13:00'],
  },
  'Take syrup': {
    ask: inSheet('every day at 3pm', () => ({ kind: 'rule', rule: { at: '10:00', every: false } })),
    rings: ['0 10:00', '1 14:50', '2 14:50'],
  },
  // Nobody makes up for a forgotten pill after the last day.
  'Take pills': {
    ask: both(
      daily,
      withTask((store, { id }) =>
        store.setTaskRepeat(id, { unit: 'day', n: 1, from: 'scheduled', until: dayAfter(1) }),
      ),
    ),
    rings: ['0 07:50', '1 07:50'],
  },
  // Put off past midnight, yesterday's is still another one than tonight's.
  'Take oil': {
    ask: typed('every day at 8:30pm'),
    later: { '1 00:10': snooze(inMinutes(10)), '1 00:25': pressDone },
    rings: ['0 20:20', '1 00:20', '1 20:20', '2 20:20'],
  },
  'Put out the bins': {
    ask: inSheet('every day', () => ({ kind: 'rule', rule: { daysBefore: 1, at: '18:00' } })),
    rings: ['0 18:00', '1 18:00', '2 18:00'],
  },
  'Cut hair': {
    ask: both(
      daily,
      withTask((store, { id }) => store.setTaskRepeat(id, { unit: 'day', n: 1, from: 'completed' })),
    ),
    rings: ['0 07:50'],
  },

  // habits
  Read: { ask: habit('22:00'), rings: ['0 22:00', '1 22:00', '2 22:00'] },
  // Not on the evening before.
  Pill: {
    ask: habit('00:30', (store, id) => store.updateHabit(id, { remindOffset: 60 })),
    rings: ['1 00:00', '2 00:00'],
  },
  Stretch: {
    ask: habit('12:00', (store, id) => {
      store.setHabitPlanTime(id, dayAfter(1), '16:00');
      store.setHabitPlanTime(id, dayAfter(2), '');
    }),
    rings: ['0 12:00', '1 16:00'],
  },

  // events
  Dentist: { ask: event(0, '15:00', [0, 240]), rings: ['0 11:00', '0 15:00'] },
  Flight: {
    ask: event(1, '05:00', [1440, 240]),
    // A day before was already over when it was added.
    rings: ['1 01:00'],
    inSpring: ['1 00:00'],
    inAutumn: ['1 02:00'],
  },
  // Here, it rings at once, since nothing else will.
  Hearing: { ask: event(1, '05:00', [1440]), rings: ['0 05:30'] },
  Lunch: {
    ask(store, title) {
      const time = { date: todayKey(), start: '12:00', end: '13:00' };
      store.addLocalSeries({ title, ...time, reminders: [30], recurrence: ['RRULE:FREQ=DAILY'] });
    },
    rings: ['0 11:30', '1 11:30', '2 11:30'],
  },
  Fair: { ask: event(1, null, [0, 720]), rings: ['0 21:00', '1 09:00'] },
};
