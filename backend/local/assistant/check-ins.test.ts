import { expect, test, vi } from 'vitest';
import { makeGoal, makePlan, makeTask } from '#kit/plans.ts';
import type { AssistantRoutine, CoachPrefs } from '#plan/document/settings-types.ts';
import { openDatabase } from '../database.ts';
import { dueCheckIns, keepCheckingIn } from './check-ins.ts';

const routine: AssistantRoutine = {
  ...{ id: 'ci-1', name: 'Morning', on: true, at: '08:30', every: 'day', days: [1, 2, 3, 4, 5], day: 5 },
  topics: [{ kind: 'goal', id: 'g-sing' }],
};

const plan = (coach: CoachPrefs, own: Partial<AssistantRoutine> = {}) =>
  makePlan({
    settings: {
      timeZone: 'Europe/Rome',
      coach: { routinesOn: true, routines: [{ ...routine, ...own }], ...coach },
    },
    goals: [makeGoal('Sing')],
    tasks: [makeTask('Call Ben', { scheduledFor: '2026-03-04' })],
  });

// It is half past eight in Rome, on a Wednesday.
const now = new Date('2026-03-04T07:30:00Z');

test.each<[string, CoachPrefs, Partial<AssistantRoutine>, number]>([
  ['at its time', {}, {}, 1],
  ['a moment later', {}, { at: '08:25' }, 1],
  ['much later', {}, { at: '08:00' }, 0],
  ['before its time', {}, { at: '08:31' }, 0],
  ['on another day', {}, { days: [0, 6] }, 0],
  ['weekly, on its day', {}, { every: 'week', day: 3 }, 1],
  ['weekly, on another day', {}, { every: 'week', day: 4 }, 0],
  ['when it is off', {}, { on: false }, 0],
  ['when all are off', { routinesOn: false }, {}, 0],
  ['when all are paused', { paused: true }, {}, 0],
  ['in the quiet hours', { quietFrom: '22:00', quietTo: '09:00' }, {}, 0],
])('a check-in comes as the person has set it: %s', (_when, coach, own, count) => {
  expect(dueCheckIns(plan(coach, own), now)).toHaveLength(count);
});

test('the Assistant begins a conversation at the time of a check-in, once', async () => {
  const database = await openDatabase();
  vi.useFakeTimers({ now, toFake: ['Date'] });
  await database.asHost(async (sql) => {
    const [ann] = await sql<{ id: string }>(
      "insert into auth.users (email) values ('ann@example.com') returning id",
    );
    await sql('insert into public.orvane_store (user_id, doc) values ($1, $2)', [
      ann?.id,
      JSON.stringify(plan({})),
    ]);
  });
  for (const _time of ['first', 'second']) await keepCheckingIn(database)();
  const said = await database.asHost((sql) => sql('select direction, body from stand_in.assistant_messages'));
  expect(said).toEqual([{ direction: 'out', body: expect.stringMatching(/^How is it going with “Sing”\?/) }]);
  await database.close();
});
