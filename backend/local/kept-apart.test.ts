import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import {
  makeEvent,
  makeGoal,
  makeHabit,
  makeList,
  makeNote,
  makePillar,
  makePlan,
  makeProject,
  makeTask,
} from '#kit/plans.ts';
import { Visitor } from '#kit/visitor.ts';
import { findAnything } from '#plan/search/search.ts';
import { normalizeWidgetConfig } from '#plan/widgets/widget-config.ts';
import { buildWidgetContent } from '#plan/widgets/widget-content.ts';
import { replyTo } from './assistant/replies.ts';
import { taskCalendar } from './calendar-feeds/task-calendar.ts';
import { type RunningStandIn, startStandIn } from './start.ts';

const today = '2026-03-04';
const notebook = { sections: [], order: 0, createdAt: '' };
const task = (title: string, fields = {}) => makeTask(title, { scheduledFor: today, ...fields });

const plan = makePlan({
  settings: {
    coach: {
      general: 'delete',
      privateRefs: [
        { kind: 'list', id: 'l-private' },
        { kind: 'notebook', id: 'np-private' },
        { kind: 'pillar', id: 'p-private' },
        { kind: 'calendar', id: 'orvane-local' },
      ],
    },
  },
  calendar: {
    connectedAs: null,
    sources: ['home', 'off'].map((id) => ({ id, name: id, hue: 0, enabled: id === 'home' })),
    lastSyncedAt: null,
    lastError: null,
  },
  pillars: [makePillar('Private')],
  goals: [
    makeGoal('Goal, private pillar', { pillarId: 'p-private' }),
    makeGoal('Archived', { archivedAt: '2026-01-01T00:00:00Z' }),
    makeGoal('Open'),
  ],
  lists: [
    makeList('Inbox', { isInbox: true }),
    makeList('Secluded', { secluded: true }),
    makeList('Private'),
    makeList('Archived', { archivedAt: '2026-01-01T00:00:00Z' }),
    makeList('Someday', { someday: true }),
    makeList('Of pillar', { pillarId: 'p-private' }),
    makeList('Of project', { projectId: 'pr-loft' }),
  ],
  projects: [makeProject('Loft', { pillarId: 'p-private' })],
  notepads: [
    { ...notebook, id: 'np-secluded', name: 'Secluded', secluded: true },
    { ...notebook, id: 'np-private', name: 'Private' },
  ],
  tasks: [
    task('Task'),
    task('Task, secluded list', { listId: 'l-secluded' }),
    task('Task, private list', { listId: 'l-private' }),
    task('Task, archived list', { listId: 'l-archived' }),
    task('Task, archived goal', { goalId: 'g-archived' }),
    task('Task, Someday list', { listId: 'l-someday' }),
    task('Task, private pillar', { pillarId: 'p-private' }),
    task('Task, list of private pillar', { listId: 'l-of-pillar' }),
    task('Task, project of private pillar', { listId: 'l-of-project' }),
    task('Task, goal of private pillar', { goalId: 'g-goal-private-pillar' }),
    task('Task, second goal of private pillar', {
      goalId: 'g-open',
      links: [{ kind: 'goal', id: 'g-goal-private-pillar' }],
    }),
    task('Task, event', { eventId: 'ev-event' }),
    task('Task, event of private calendar', { eventId: 'ev-event-private-calendar' }),
    // The event lasts several days, and has moved since.
    task('Task, day of private calendar', { eventId: 'ev-days::2026-03-01' }),
    task('Task, event that isn’t there', { eventId: 'ev-gone' }),
  ],
  habits: [makeHabit('Habit'), makeHabit('Habit, secluded list', { listId: 'l-secluded' })],
  notes: [
    makeNote('Note'),
    makeNote('Note, secluded notebook', { notebookId: 'np-secluded' }),
    makeNote('Note, private notebook', { notebookId: 'np-private' }),
    makeNote('Note, secluded list', { attachedToType: 'list', attachedToId: 'l-secluded' }),
    makeNote('Note, task of private event', {
      attachedToType: 'task',
      attachedToId: 't-task-event-of-private-calendar',
    }),
    makeNote('Note, task there', { attachedToType: 'task', attachedToId: 't-task-secluded-list' }),
  ],
  events: [
    makeEvent('Event', today),
    makeEvent('Event, private calendar', today, { sourceId: 'orvane-local' }),
    makeEvent('Event, secluded list', today, { boardId: 'l-secluded' }),
    makeEvent('Days, private calendar', today, {
      id: `ev-days::${today}`,
      sourceId: 'orvane-local',
      allDay: true,
    }),
  ],
});

const askAssistant = (message: string) => replyTo({ message, plan, today });

let standIn: RunningStandIn;
beforeAll(async () => {
  standIn = await startStandIn();
});
afterAll(() => standIn.close());
beforeEach(() => setClock(`${today}T10:00:00Z`));

/** Connects an AI app with the plan of a new person. The returned function changes the plan as the app. */
async function connectApp(email: string) {
  const person = await Visitor.arrive(standIn, email);
  await person.ask('POST', '/rest/v1/orvane_store', { rev: 1, doc: plan, device: 'd' });
  const ask = Buffer.from(JSON.stringify({ r: 'https://ai.example/', c: 'ai' })).toString('base64url');
  const { body } = await person.ask('POST', '/api/oauth/approve', { ask, allow: true, level: 'write' });
  const key = new URL(body.redirect).searchParams.get('code');
  return async (kind: string, record: object) =>
    (await person.ask('POST', '/stand-in/ai-app', { key, kind, record })).status;
}

/** Everything on the widgets with tasks, habits, events and a note. Only one note fits on a widget. */
function widgetsWith(title: string): string {
  const alone = { ...plan, notes: plan.notes.filter((note) => note.title === title) };
  const contents = (['tasks', 'calendar', 'note'] as const).map((kind) =>
    buildWidgetContent(alone, normalizeWidgetConfig(kind, { habits: true }), today, 1),
  );
  return JSON.stringify(contents);
}

test('whoever asks for things of a plan gets only what is not kept apart from them', async () => {
  const changeAsApp = await connectApp('ann@example.com');
  const day = askAssistant('What is on today?').text.replaceAll(', 9 AM', '').split('\n');
  const link = taskCalendar(JSON.stringify(plan), 'all').split('\r\n');
  const things = [
    ...plan.tasks.map(({ id, title }) => ({ kind: 'task', id, title })),
    ...plan.habits.map(({ id, label }) => ({ kind: 'habit', id, title: label })),
    ...plan.notes.map(({ id, title }) => ({ kind: 'note', id, title })),
    ...plan.events.map(({ id, title }) => ({ kind: 'event', id, title })),
  ];
  const given: Record<string, string> = {};
  for (const { kind, id, title } of things) {
    const ways = {
      day: day.includes(`• ${title}`),
      assistant: JSON.stringify(askAssistant(`Delete ${title}`)).includes(`"${id}"`),
      app: (await changeAsApp(kind, { id })) === 200,
      link: link.includes(`SUMMARY:${title.replace(',', '\\,')}`),
      widget: widgetsWith(title).includes(`"title":"${title}"`),
      search: findAnything(plan, title).results.some((result) => result.id === id),
    };
    given[title] = Object.entries(ways)
      .flatMap(([way, isOpen]) => (isOpen ? way : []))
      .join(' ');
  }
  expect(given).toEqual({
    Task: 'day assistant app link widget search',
    'Task, secluded list': '',
    'Task, private list': 'link widget search',
    'Task, archived list': 'assistant app search',
    'Task, archived goal': 'assistant app search',
    'Task, Someday list': 'assistant app link search',
    'Task, private pillar': 'link widget search',
    'Task, list of private pillar': 'link widget search',
    'Task, project of private pillar': 'link widget search',
    'Task, goal of private pillar': 'link widget search',
    'Task, second goal of private pillar': 'link widget search',
    'Task, event': 'day assistant app link widget search',
    'Task, event of private calendar': 'link widget search',
    'Task, day of private calendar': 'link widget search',
    'Task, event that isn’t there': 'link widget search',
    Habit: 'assistant app widget search',
    'Habit, secluded list': '',
    Note: 'assistant app widget search',
    'Note, secluded notebook': '',
    'Note, private notebook': 'widget search',
    'Note, secluded list': '',
    'Note, task of private event': 'widget search',
    'Note, task there': '',
    Event: 'day widget',
    'Event, private calendar': 'widget',
    'Event, secluded list': 'widget',
    'Days, private calendar': 'widget',
  });
  const linkOfList = taskCalendar(JSON.stringify(plan), 'l-secluded');
  expect(linkOfList).toContain('SUMMARY:Task\\, secluded list');
});

test('nothing is put into what is kept apart, or taken out of it, and it does not count', async () => {
  const changeAsApp = await connectApp('ben@example.com');
  const statuses = [
    await changeAsApp('task', task('New', { listId: 'l-archived' })),
    await changeAsApp('task', task('Newer', { listId: 'l-secluded' })),
    await changeAsApp('task', { id: 't-task', listId: 'l-private' }),
    await changeAsApp('task', { id: 't-task-secluded-list', listId: 'l-inbox' }),
    await changeAsApp('note', makeNote('New', { notebookId: 'np-secluded' })),
    await changeAsApp('goal', makeGoal('New', { pillarId: 'p-private' })),
  ];
  expect(statuses).toEqual([200, 404, 404, 404, 404, 404]);
  expect(JSON.stringify(askAssistant('Add milk to my Secluded list'))).not.toContain('l-secluded');
  // The Assistant has looked at the two open tasks, and those of the archived list and goal and the list for someday.
  expect(askAssistant('What is on today?').looked).toEqual({ tasks: 5, events: 1 });
});
