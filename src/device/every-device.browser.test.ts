import { expect, onTestFinished, test, vi } from 'vitest';
import { minutesOf, padClock } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeStore } from '#kit/stores.ts';
import { waysToBeReminded } from '#kit/ways-to-be-reminded.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { ringObstacle } from '#plan/reminders/ring-obstacles.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type LocalNotice, localNotices } from './notices.ts';
import type { ReminderHandlers } from './notifications.ts';
import { startReminderLoop } from './reminder-loop.ts';
import { ringingDevice } from './ringing-device.ts';

interface Situation {
  permission?: NotificationPermission;
  isHidden?: true;
  /** Whether the plan is also open in another tab. */
  hasOtherTab?: true;
  isOffline?: true;
  /** From when until when the computer sleeps. */
  asleep?: readonly [string, string];
  /** What is under the bell at the end. */
  underBell?: readonly string[];
}

/** Some ways to be reminded between eleven and four on the first day. */
const asked = ['Call Ann', 'Call Bob', 'Take drops', 'Stretch', 'Dentist', 'Send invoice'];

/** What is told by a message, which nobody presses here. */
const messages = ['Stretch', 'Dentist'];

/** What is over when the computer wakes up again. */
const missed = ['Call Ann', 'Call Bob', 'Stretch', 'Dentist'];

const situations: Readonly<Record<string, Situation>> = {
  'in front of the person': {},
  'in the background': { isHidden: true, underBell: asked },
  'in the background before the person was asked for notifications': {
    isHidden: true,
    permission: 'default',
    underBell: asked,
  },
  'in the background after the person has refused notifications': {
    isHidden: true,
    permission: 'denied',
    underBell: asked,
  },
  'in two tabs': { hasOtherTab: true },
  'in two tabs in the background': { hasOtherTab: true, isHidden: true, underBell: asked },
  'without a network': { isOffline: true },
  'after the computer was asleep': { asleep: ['11:30', '15:20'], underBell: missed },
  'when the computer is woken just after it': { asleep: ['14:45', '15:05'] },
  'after the computer was asleep, without a network': {
    asleep: ['11:30', '15:20'],
    isOffline: true,
    underBell: missed,
  },
};

const lookedKey = 'orvane.reminders.looked.v1';

/** What the person is told: the time and the title. */
const told: string[] = [];
const tell = (title: string) => void told.push(`${new Date().toISOString().slice(11, 16)} ${title}`);
const worker = { showNotification: async (title: string) => tell(title) };

const titleOf = ({ text }: LocalNotice) => text.replace(/^(?:Missed r|R)eminder: | \(.*/g, '');

/** Opens the same plan in another tab, where the code has a state of its own. */
async function openOtherTab(store: PlanStore, handlers: ReminderHandlers): Promise<void> {
  const other = makeStore(structuredClone(store.data));
  const follow = (own: PlanStore, { data }: PlanStore) => {
    own.catchUp = (act) =>
      navigator.locks.request('save', async () => {
        for (const mark of Object.keys(data.notified)) own.markNotified(mark);
        act?.();
      });
  };
  follow(store, other);
  follow(other, store);
  const address = './reminder-loop.ts?other-tab';
  const code: { startReminderLoop: typeof startReminderLoop } = await import(/* @vite-ignore */ address);
  onTestFinished(code.startReminderLoop(other, handlers));
}

test.each(Object.entries(situations))('whatever somebody asks for is told once %s', async (_, situation) => {
  const {
    permission = 'granted',
    isHidden = false,
    hasOtherTab,
    isOffline,
    asleep,
    underBell = messages,
  } = situation;
  const sleeps = (clock: string) => asleep !== undefined && clock > asleep[0] && clock < asleep[1];
  localStorage.clear();
  localNotices.forget();
  told.length = 0;
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden);
  vi.spyOn(Notification, 'permission', 'get').mockReturnValue(permission);
  vi.spyOn(navigator.serviceWorker, 'register').mockResolvedValue(worker as never);
  onTestFinished(() => void vi.restoreAllMocks());

  setClock('2026-06-16T05:30:00Z');
  const store = makeStore({ settings: { reminders: { ...reminderDefaults, enabled: true } } });
  // Nobody answers a reminder while the computer is asleep.
  const ways = Object.entries(waysToBeReminded).filter(
    ([title, { later }]) => asked.includes(title) && !(asleep && later),
  );
  for (const [title, { ask }] of ways) ask(store, title);
  const obstacle = ringObstacle(store.data, { kind: 'task' }, ringingDevice());
  expect(obstacle !== undefined).toBe(permission !== 'granted');

  const handlers: ReminderHandlers = {
    remind: ({ title }) => tell(title),
    toast: (text) => tell(text.replace(/ — .*/, '')),
    open() {},
    account: {
      run: () => new Promise((done) => isOffline || done(undefined)),
      accessToken: async () => null,
    },
  };
  onTestFinished(startReminderLoop(store, handlers));
  if (hasOtherTab) await openOtherTab(store, handlers);

  for (let minute = minutesOf('10:55'); minute <= minutesOf('16:00'); minute += 5) {
    const clock = padClock(minute);
    if (sleeps(clock)) continue;
    const now = Date.parse(`2026-06-16T${clock}:00Z`);
    vi.setSystemTime(now);
    // A page that is awake looks every minute, but then there is nothing to tell.
    if (!sleeps(padClock(minute - 1))) localStorage.setItem(lookedKey, String(now - 60_000));
    for (const [title, { later }] of ways) later?.[`0 ${clock}`]?.(store, title);
    const before = told.length;
    const known = localNotices.items.map(({ id }) => id);
    window.dispatchEvent(new Event('focus'));
    const hasLooked = () => expect(Number(localStorage.getItem(lookedKey))).toBeGreaterThanOrEqual(now);
    await vi.waitFor(hasLooked, { interval: 5 });
    // The other tab may still be showing something.
    await navigator.locks.request('save', () => {});
    const shown = told.slice(before).join();
    for (const notice of localNotices.items) {
      if (!known.includes(notice.id) && !shown.includes(titleOf(notice))) tell(titleOf(notice));
    }
  }
  const rings = ways.flatMap(([title, way]) =>
    way.rings
      .filter((time) => time.startsWith('0 '))
      .map((time) => time.slice(2))
      .map((clock) => `${sleeps(clock) ? asleep?.[1] : clock} ${title}`),
  );
  expect(told.toSorted()).toEqual(rings.toSorted());
  // What was missed, shown while nobody was looking, or not pressed, waits there.
  expect(localNotices.items.map(titleOf).toSorted()).toEqual(underBell.toSorted());
});
