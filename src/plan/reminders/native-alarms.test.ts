/*
 * Checks which alarms a phone is given and how its list is brought up to date. One test sets the
 * clock, builds a plan and compares the alarms of two days with the expected times, titles and
 * routes. The other hands diffAlarms made-up alarms, held and wanted, and looks at the ids it
 * cancels and schedules.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeHabit, makePlan, makeTask } from '#kit/plans.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { alarmsForNextDays, diffAlarms } from './native-alarms.ts';

const friday = '2026-04-17';
const reminders = { ...reminderDefaults, enabled: true };

test('the phone holds the alarms that are ahead, and none that are settled, held back or for other devices', () => {
  setClock(`${friday}T06:00:00Z`);
  const recap = { id: 'rc-week', name: 'Week', enabled: true, cadence: 'weekly', anchor: 6, hourOfDay: 18 };
  const plan = makePlan({
    settings: { reminders: { ...reminders, recaps: true, where: { habits: { watch: false } } } },
    tasks: [
      makeTask('Shop', { scheduledFor: friday, scheduledStart: '15:00' }),
      makeTask('Early', { scheduledFor: friday, scheduledStart: '05:00' }),
      makeTask('Call', { followUpAt: `${friday}T23:30` }),
      makeTask('Done', { remindAt: `${friday}T15:00`, status: 'done' }),
    ],
    habits: [
      makeHabit('Run', { at: '08:00', remind: true }),
      makeHabit('Read', { at: '20:00', remind: true }),
    ],
    habitEntries: [{ habitId: 'hb-run', date: friday, state: 'done' }],
    events: [
      makeEvent('Flight', '2026-04-18', { sourceId: 'orvane-local', start: '00:30', reminders: [60] }),
    ],
    recaps: [{ ...recap, lastRunAt: '2026-04-12T18:00:00Z', lanes: [] } as never],
  });
  const told = alarmsForNextDays(plan, friday, 2).map(({ at, title, route }) => [at.slice(5), title, route]);
  // Flight starts at 00:30 on Saturday, so 60 minutes before is 23:30 on Friday. Run was done on
  // Friday but is back on Saturday, because an alarm is judged for its own day. Habits have the
  // route 'phone' since the settings above turn the watch off for them.
  expect(told).toEqual([
    ['04-17T14:50', 'Shop', 'both'],
    ['04-17T20:00', 'Read', 'phone'],
    ['04-17T23:30', 'Follow up: Call', 'both'],
    ['04-17T23:30', 'Flight', 'both'],
    ['04-18T08:00', 'Run', 'phone'],
    // Its week ends on Saturday.
    ['04-18T18:00', 'Week', 'both'],
    ['04-18T20:00', 'Read', 'phone'],
  ]);
  plan.settings.reminders = { ...reminders, enabled: false };
  expect(alarmsForNextDays(plan, friday)).toEqual([]);
});

test('only changed alarms are set again, even on phones that do not report where an alarm shows', () => {
  const alarm = (id: number, title = 'Milk') => ({
    id,
    key: `task:${id}:${friday}`,
    title,
    body: '',
    at: `${friday}T09:00`,
    url: '#today',
    isLate: false,
  });
  const wanted = [1, 2, 3, 4].map((id) => ({ ...alarm(id), route: 'phone' as const }));
  const held = [alarm(1), alarm(2, 'Bread'), { ...alarm(3), route: 'both' as const }, alarm(5)];
  const { cancel, schedule } = diffAlarms(held, wanted);
  // 1 is kept, since a missing route counts as equal. 2 differs in its title and 3 in its route,
  // so both are cancelled and set again. 5 is no longer wanted, and 4 was not held yet.
  expect([cancel, schedule.map(({ id }) => id)]).toEqual([
    [2, 3, 5],
    [2, 3, 4],
  ]);
});
