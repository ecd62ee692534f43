import { afterAll, beforeAll, expect, test } from 'vitest';
import { readProposals } from '#assistant/proposals/read-proposals.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { Visitor } from '#kit/visitor.ts';
import type { CoachPrefs } from '#plan/document/settings-types.ts';
import { type RunningStandIn, startStandIn } from '../start.ts';
import { hostileReply, replyTo } from './replies.ts';

const today = '2026-03-04';
const store = () =>
  makeStore({
    pillars: [makePillar('Health')],
    goals: [makeGoal('Sing')],
    lists: [makeList('Shopping')],
    tasks: [makeTask('Call Ben')],
    settings: { coach: { general: 'delete' } },
  });

test.each<[asked: string, offered: string[]]>([
  ['A goal to run', ['goal Run', 'task', 'task', 'task', 'event Begin: Run', 'habit']],
  [`Let's work on my goal: "Sing". Look at what is already under it.`, ['task', 'task', 'task']],
  ['add a task to buy milk tomorrow at 9am, please', ['task Buy milk 2026-03-05 09:00']],
  ['I would like a habit of reading', ['habit Reading']],
  ['An appointment with Ann on Friday at 14:00', ['event With Ann 2026-03-06 14:00']],
  ['Create an event lunch with the team on Friday at 12:00', ['event Lunch with the team 2026-03-06 12:00']],
  ['A list called Garden with a few tasks', ['list Garden$', 'task']],
  ['make a note about the trip', ['note The trip']],
  ['a notebook for recipes', ['notebook Recipes', 'note']],
  ['Add milk to my Shopping list', ['task Milk on l-shopping']],
  ['add milk to my Garden list', ['list', 'task']],
  ['a list called Garden', ['list Garden', 'task']],
  ['a zone for writing', ['block Writing 2026-03-05 09:00']],
  ['a vision of a garden', ['vision A garden']],
  ['a pillar called Friends', ['pillar Friends']],
  ['Delete call Ben', ['delete Call Ben']],
  ['Rename call Ben to Write to Ben', ['change Call Ben']],
  ['Move call Ben to tomorrow', ['change Call Ben']],
  ['Good morning', []],
])('“%s” is answered with something that can be done', (message, offered) => {
  setClock(`${today}T10:00:00Z`);
  const plan = store();
  const found = readProposals(plan, replyTo({ message, plan: plan.data, today }).propose ?? []);
  const told = found.map((item) =>
    [
      item.type,
      item.title,
      'listId' in item && `on ${item.listId}`,
      'scheduledFor' in item && item.scheduledFor,
      'time' in item && item.time,
    ]
      .filter(Boolean)
      .join(' '),
  );
  expect(told).toEqual(offered.map((words) => expect.stringMatching(new RegExp(`^${words}`))));
});

test('a goal whose list has tasks is moving', () => {
  const { data } = makeStore({
    goals: [makeGoal('Sing')],
    lists: [makeList('Choir', { servesGoalId: 'g-sing' })],
    tasks: [makeTask('Learn the alto part', { listId: 'l-choir' })],
  });
  const { text } = replyTo({ message: `Let's work on my goal: "Sing".`, plan: data, today });
  expect(text).toBe('It is moving: 1 task to go. Do “Learn the alto part” next.');
});

test('the Assistant does not tell what the person keeps private, and offers nothing that they do not allow', () => {
  const tasks = [makeTask('Call Ben'), makeTask('A surprise', { listId: 'secret' })].map((task) => ({
    ...task,
    scheduledFor: today,
  }));
  const night = { sourceId: 'orvane-local', start: '22:00', end: '23:59', lateEnd: '30:00' };
  const events = [
    makeEvent('Dentist', today, { sourceId: 'orvane-local' }),
    makeEvent('Night shift', '2026-03-05', night),
  ];
  const ask = (message: string, coach: CoachPrefs) => {
    const { data } = makeStore({ tasks, events, settings: { coach } });
    const { text, propose = [] } = replyTo({ message, plan: data, today });
    return [text, propose.length];
  };
  const isPrivate: CoachPrefs = { general: 'read', privateRefs: [{ kind: 'list', id: 'secret' }] };
  const refused = [expect.stringContaining('You don’t let me'), 0];
  const day = '1 event and 1 task today:\n• Dentist, 9 AM\n• Call Ben';
  expect(ask('What is on today?', isPrivate)).toEqual([day, 0]);
  const friday = '1 event on Friday Mar 6th:\n• Night shift, until 6 AM';
  expect(ask('Am I free on Friday?', isPrivate)).toEqual([friday, 0]);
  const onlyEvents: CoachPrefs = { general: 'custom', kinds: { tasks: 'none' } };
  expect(ask('What is on today?', onlyEvents)).toEqual(['1 event today:\n• Dentist, 9 AM', 0]);
  expect(ask('What is on today?', { general: 'none' })).toEqual(refused);
  expect(ask('Add a task to buy milk', isPrivate)).toEqual(refused);
  expect(ask('Delete call Ben', {})).toEqual(refused);
});

test.each([
  ['What is on Friday?', ['Mar 6']],
  ['What do I have today and tomorrow?', ['Mar 4', 'Mar 5']],
  ['What is due the day after tomorrow?', ['Mar 6']],
  ['What is on my plate?', ['Mar 4']],
])('the answer is about the days that were asked for: %s', (message, days) => {
  const onDay = (day: number) => makeTask(`Mar ${day}`, { scheduledFor: `2026-03-0${day}` });
  const { data } = makeStore({ tasks: [4, 5, 6].map(onDay), settings: { coach: { general: 'read' } } });
  const { text } = replyTo({ message, plan: data, today });
  expect(text.match(/(?<=• ).*/g)).toEqual(days);
});

test('times are written on the clock that the person has chosen', () => {
  const tasks = [makeTask('Call Ben', { scheduledFor: today, scheduledStart: '15:00' })];
  const answerOn = (clock: string) => {
    const { data } = makeStore({ tasks });
    data.settings.clock = clock;
    return replyTo({ message: 'What is on today?', plan: data, today }).text;
  };
  expect(answerOn('24h')).toContain('Call Ben, 15:00');
  expect(answerOn('12h')).toContain('Call Ben, 3 PM');
});

test('of an answer that tries to do harm, only a harmless task with a strange title is offered', () => {
  const found = readProposals(store(), hostileReply.propose ?? []);
  expect(found.map(({ type, title }) => [type, title])).toEqual([
    ['task', '<script>document.title = "taken over"</script>'],
  ]);
});

let standIn: RunningStandIn;
beforeAll(async () => {
  standIn = await startStandIn();
});
afterAll(() => standIn.close());

test('only the person themselves can read their conversation', async () => {
  const chat = (person: Visitor, message: string) =>
    person.ask('POST', '/functions/v1/assistant-chat', { message, tz: 'UTC' });
  const ann = await Visitor.arrive(standIn, 'ann@example.com');
  const ben = await Visitor.arrive(standIn, 'ben@example.com');
  const { body } = await chat(ann, 'What is on today?');
  expect(body.messages.map(({ direction }: { direction: string }) => direction)).toEqual(['in', 'out']);
  expect((await chat(ben, '')).body).toEqual({ messages: [] });
  expect((await chat(new Visitor(standIn, 'nobody@example.com'), '')).status).toBe(401);
});
