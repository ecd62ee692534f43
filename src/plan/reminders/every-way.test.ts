import { expect, test, vi } from 'vitest';
import { addDays, minutesNow, minutesOf, nowStamp, padClock, todayKey } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeStore } from '#kit/stores.ts';
import { type WayToBeReminded, waysToBeReminded } from '#kit/ways-to-be-reminded.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { dueReminders, missedReminders, toldMark } from './due-reminders.ts';
import { alarmsForNextDays, type NativeAlarm } from './native-alarms.ts';
import { isReminderStillDue } from './reminder-rules.ts';

/** The titles of what a device reminds of in the present minute. `isOpened` says whether somebody opens it then. */
type Device = (store: PlanStore, isOpened: boolean) => string[];

/** How often a device is awake, in minutes, and how long after midnight for the first time. */
type Wakings = readonly [every: number, first: number];

const isAwake = ([every, first]: Wakings) => (minutesNow() - first) % every === 0;

const atNextWaking = (time: string, [every, first]: Wakings): string => {
  const [day, clock = ''] = time.split(' ');
  return `${day} ${padClock(Math.ceil((minutesOf(clock) - first) / every) * every + first)}`;
};

/** A page that is open. In the background, browsers let it look less often. */
const page = (wakings: Wakings) => (): Device => (store) => {
  const now = new Date();
  if (!isAwake(wakings)) return [];
  return dueReminders(store.data, minutesNow(now)).flatMap((reminder) => {
    store.markNotified(toldMark(reminder));
    return isReminderStillDue(store.data, reminder, now) ? reminder.title : [];
  });
};

const inFront = page([1, 0]);
const background = page([5, 0]);

/** Two computers that share a plan. */
const twoPages = (): Device => {
  const [one, other] = [background(), background()];
  return (store, isOpened) => [...one(store, isOpened), ...other(store, isOpened)];
};

/** A phone that rings while the application is closed. It only learns of changes when that is opened. */
const phone = (): Device => {
  let held: Pick<NativeAlarm, 'key' | 'at' | 'title'>[] = [];
  const rung = new Set<string>();
  return (store, isOpened) => {
    const now = nowStamp();
    if (isOpened) {
      held = alarmsForNextDays(store.data).filter(
        ({ at, isLate, key }) => at >= now || (isLate && !rung.has(key + at)),
      );
    }
    const ringing = held.filter(({ at }) => at <= now);
    held = held.filter(({ at }) => at > now);
    for (const { key, at } of ringing) rung.add(key + at);
    return ringing.map(({ title }) => title);
  };
};

/** Most things begin at a full hour, with a warning ten minutes before. */
const fiveMinutesLate: Wakings = [20, 5];

const threeHourly: Wakings = [180, 150];

/** A computer that sleeps, and wakes up for a minute every three hours: at 05:30, at 08:30 and so on. */
const sleeper = (): Device => {
  const awake = inFront();
  let looked = new Date();
  return (store, isOpened) => {
    if (!isAwake(threeHourly)) return [];
    const shown = awake(store, isOpened);
    const underBell = missedReminders(store.data, looked, new Date()).map(({ title }) => title);
    looked = new Date();
    return [...shown, ...underBell];
  };
};

interface Situation {
  device: () => Device;
  zone?: string;
  firstDay?: string;
  isOff?: true;
  /** When something rings in this situation, or undefined if it can't be asked for. */
  rings?: (way: WayToBeReminded) => readonly string[] | undefined;
}

/** When something rings on a device that is only awake at times. Nobody answers a reminder while it sleeps. */
const whenAwake =
  (wakings: Wakings) =>
  ({ later, rings }: WayToBeReminded) =>
    later ? undefined : rings.map((time) => atNextWaking(time, wakings));

const spring = { firstDay: '2026-03-28', rings: (way: WayToBeReminded) => way.inSpring ?? way.rings };
const autumn = { firstDay: '2026-10-24', rings: (way: WayToBeReminded) => way.inAutumn ?? way.rings };

const situations: Readonly<Record<string, Situation>> = {
  'on a page': { device: inFront },
  'on a page far away': { device: background, zone: 'Pacific/Auckland' },
  'on a page when the clock goes forward': { device: background, ...spring },
  'on a page when the clock goes back': { device: background, ...autumn },
  'on one of two computers': { device: twoPages },
  'on a computer that was asleep': { device: sleeper, rings: whenAwake(threeHourly) },
  'on a page that is woken just after it': {
    device: page(fiveMinutesLate),
    rings: whenAwake(fiveMinutesLate),
  },
  'on a phone': { device: phone },
  'on a phone far away': { device: phone, zone: 'America/Los_Angeles' },
  'on a phone when the clock goes forward': { device: phone, ...spring },
  'on a phone when the clock goes back': { device: phone, ...autumn },
  'nowhere while reminders are off': { device: background, isOff: true, rings: () => [] },
};

test.each(Object.entries(situations))(
  'whatever somebody asks for rings once, at its time, %s',
  (_, given) => {
    const {
      device,
      zone = 'Europe/Berlin',
      firstDay = '2026-06-16',
      isOff,
      rings = (way) => way.rings,
    } = given;
    const nextMinute = () => vi.setSystemTime(Date.now() + 60_000);
    setClock(`${addDays(firstDay, -1)}T12:00:00Z`, zone);
    while (nowStamp() < `${firstDay}T05:30`) nextMinute();

    const store = makeStore({ settings: { reminders: { ...reminderDefaults, enabled: !isOff } } });
    const ways = Object.entries(waysToBeReminded).flatMap(([title, way]) => {
      const expected = rings(way);
      return expected ? [{ title, ...way, expected, heard: [] as string[] }] : [];
    });
    for (const { title, ask } of ways) ask(store, title);
    const remind = device();
    const days = [0, 1, 2].map((after) => addDays(firstDay, after));
    for (let isOpened = true; days.includes(todayKey()); nextMinute()) {
      const time = `${days.indexOf(todayKey())} ${nowStamp().slice(11)}`;
      for (const { title, later } of ways) {
        later?.[time]?.(store, title);
        isOpened ||= later?.[time] !== undefined;
      }
      for (const title of remind(store, isOpened)) ways.find((way) => way.title === title)?.heard.push(time);
      isOpened = false;
    }
    const byTitle = (times: 'heard' | 'expected') =>
      Object.fromEntries(ways.map((way) => [way.title, way[times]]));
    expect(byTitle('heard')).toEqual(byTitle('expected'));
  },
);
