import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, longDateLabel, relativeDay, setClockPrefs, weekdayOf } from '#foundation/dates.ts';
import { plural, withoutTail } from '#foundation/text.ts';
import { assistantMay } from '#plan/assistant/assistant-access.ts';
import { planForAi } from '#plan/assistant/plan-for-ai.ts';
import { proposalAllowed } from '#plan/assistant/proposal-permission.ts';
import { agendaTask, agendaTime, eventItems, inOrderOfDay } from '#plan/calendar/day-agenda.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalOpenTasks, goalTasks } from '#plan/goals/goal-queries.ts';
import { isPutAway } from '#plan/tasks/task-queries.ts';
import { parseTypedLine } from '#plan/typing/typed-line.ts';

/** A message to the Assistant, and what the Assistant knows about the person. */
export interface Asked {
  message: string;
  plan: PlanDocument;
  today: DayKey;
}

/** What the Assistant says, what it offers to do, and how much of the plan it has looked at. */
export interface Reply {
  text: string;
  propose?: readonly object[];
  looked?: Readonly<Record<string, number>>;
}

interface Named {
  id: string;
  title: string;
}

function capital(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** What can stand after the name of a thing. */
const signs = ' \t\n.!?"“”';

/** What somebody wants along with a thing, as in "a goal to run, with three tasks". */
const extras = /,?\swith\s(?:(?:a|some)\s)?(?:\w+\s)?(?:task|step|event|habit|note|page)s?\b/i;

/** The name that somebody wants for a thing: "add a note about the trip, please" is about "The trip". */
function subjectAfter(words: RegExp, message: string, otherwise: string): string {
  const [, rest = ''] = message.split(words);
  const subject = rest
    .replace(/^s?[\s:,]+(?:(?:to|for|about|of|called|named|that says)\b\s*)?/i, '')
    .split(extras, 1)[0]
    ?.replace(/^["“]/, '');
  const wanted = withoutTail(subject ?? '', signs).replace(/,? please$/i, '');
  return capital(wanted || otherwise);
}

/** Reads a line as if the person had typed it for a new task, with its day and time. */
function readLine({ plan, today }: Asked, line: string) {
  const { title, scheduledFor, scheduledStart } = parseTypedLine(plan, line, today);
  return { title: capital(title), day: scheduledFor, time: scheduledStart };
}

/** The record that a message mentions. If there are several, the one with the longest name counts. */
function namedIn(message: string, records: readonly Named[]): Named | undefined {
  const said = message.toLowerCase();
  return records
    .filter(({ title }) => title && said.includes(title.toLowerCase()))
    .sort((one, other) => other.title.length - one.title.length)[0];
}

const ownPillar = ({ pillars }: PlanDocument) => pillars.find(({ system }) => !system)?.id;

function nextSaturday(today: DayKey): DayKey {
  return addDays(today, (6 - weekdayOf(today) + 7) % 7 || 7);
}

/** The open tasks that count as planned. Those of archived and Someday lists do not. */
function plannedTasks(plan: PlanDocument): Task[] {
  return plan.tasks.filter((task) => task.status === 'open' && !isPutAway(plan, task));
}

/** Three tasks towards a goal. */
function firstSteps(goalId: string, today: DayKey): object[] {
  const steps = [
    { title: 'Write down what reaching it looks like', scheduledFor: today, estimateMin: 15 },
    { title: 'Ask somebody who has done it', scheduledFor: addDays(today, 1), estimateMin: 30 },
    { title: 'Choose the first small step', scheduledFor: addDays(today, 2), estimateMin: 20 },
  ];
  return steps.map((step) => ({ type: 'task', goalId, ...step }));
}

function planGoal({ message, plan, today }: Asked): Reply {
  const title = subjectAfter(/\bgoal|\bi want to|\bhelp me to?/i, message, 'A good year');
  const pillar = ownPillar(plan);
  return {
    text: 'Good one. Here is a way into it: the goal, three first steps, a morning to begin with, and a habit that keeps it moving. Take what fits.',
    propose: [
      // A goal belongs to a part of life, and a new plan has none yet.
      ...(pillar ? [] : [{ type: 'pillar', ref: 'pillar', title: 'What I care about' }]),
      { type: 'goal', ref: 'goal', title, stage: 'active', pillarId: pillar ?? '@pillar' },
      ...firstSteps('@goal', today),
      { type: 'event', title: `Begin: ${title}`, date: nextSaturday(today), start: '10:00', end: '11:30' },
      { type: 'habit', title: 'Half an hour for it', goalId: '@goal', days: [1, 3, 5], time: '18:00' },
    ],
    looked: { goals: plan.goals.length, tasks: plan.tasks.length },
  };
}

function talkGoalThrough({ message, plan, today }: Asked): Reply {
  const goal = namedIn(message, plan.goals);
  if (!goal) return { text: 'I do not find it among your goals.' };
  const looked = { goals: 1, tasks: goalTasks(plan, goal).length };
  const open = goalOpenTasks(plan, goal).filter((task) => !isPutAway(plan, task));
  return open.length > 0
    ? { text: `It is moving: ${plural(open.length, 'task')} to go. Do “${open[0]?.title}” next.`, looked }
    : {
        text: 'Honestly, nothing is planned for it, so it stands still. These would move it.',
        propose: firstSteps(goal.id, today),
        looked,
      };
}

const notAllowed: Reply = {
  text: 'You don’t let me do that. What I may do is in Global Settings › Assistant.',
};

const dayWords =
  /\b(?:today|(?:day after )?tomorrow|(?:next )?(?:mon|tues|wednes|thurs|fri|satur|sun)day)\b/gi;

/** The days that a message names, or else today. */
function daysIn(asked: Asked): DayKey[] {
  const { message, today } = asked;
  // Each is read alone: a day after "What is" would be taken for a part of a title.
  const named = (message.match(dayWords) ?? [])
    .map((words) => words.replace(/^day after tomorrow$/i, 'in 2 days'))
    .map((words) => readLine(asked, `It ${words}`).day ?? today);
  return named.length > 0 ? [...new Set(named)] : [today];
}

/** What is on a day, in words. */
function tellDay({ plan, today }: Asked, day: DayKey): string {
  const { coach } = plan.settings;
  const isNear = day === today || day === addDays(today, 1);
  const name = isNear ? relativeDay(day, today) : longDateLabel(day);
  const tasks = plannedTasks(plan).filter(({ scheduledFor }) => scheduledFor === day);
  const events = eventItems(plan, day);
  const lines = [...events, ...tasks.map((task) => agendaTask(plan, task))]
    .sort(inOrderOfDay)
    .map((item) => [`• ${item.title}`, agendaTime(item)].filter(Boolean).join(', '));
  const counts = [
    events.length && plural(events.length, 'event'),
    tasks.length && plural(tasks.length, 'task'),
  ];
  if (lines.length > 0) {
    return `${counts.filter(Boolean).join(' and ')} ${isNear ? name : `on ${name}`}:\n${lines.join('\n')}`;
  }
  return assistantMay(coach, 'tasks', 'read') && assistantMay(coach, 'events', 'read')
    ? `${capital(name)} is free.`
    : `I see nothing for ${name}, but I don’t see everything.`;
}

function lookAtDays(asked: Asked): Reply {
  const { plan } = asked;
  const { coach } = plan.settings;
  if (!assistantMay(coach, 'tasks', 'read') && !assistantMay(coach, 'events', 'read')) return notAllowed;
  const days = daysIn(asked);
  return {
    text: days.map((day) => tellDay(asked, day)).join('\n'),
    looked: { tasks: plan.tasks.length, events: days.flatMap((day) => eventItems(plan, day)).length },
  };
}

/** Offers a task for a list that the person names, as in "add milk to my Shopping list". */
function addToList(asked: Asked): Reply | undefined {
  const [, line = '', name = ''] = asked.message.match(listLine) ?? [];
  const list = asked.plan.lists.find(
    (other) => !other.archivedAt && other.name.toLowerCase() === name.toLowerCase(),
  );
  if (!list) return undefined;
  const { title, day, time } = readLine(asked, line);
  return {
    text: `For ${list.name}:`,
    propose: [
      { type: 'task', title, listId: list.id, ...(day && { scheduledFor: day }), ...(time && { time }) },
    ],
  };
}

function offerDelete({ message, plan }: Asked): Reply {
  const records = [
    ...plan.tasks.map(({ id, title }) => ({ id, title, kind: 'task' })),
    ...plan.habits.map(({ id, label }) => ({ id, title: label, kind: 'habit' })),
    ...plan.notes.map(({ id, title }) => ({ id, title: title ?? '', kind: 'note' })),
  ];
  const found = namedIn(message, records) as (typeof records)[number] | undefined;
  if (!found) return { text: 'Which one? I found nothing of that name.' };
  return {
    text: `You can let go of “${found.title}”.`,
    propose: [{ type: 'delete', kind: found.kind, id: found.id }],
  };
}

function offerChange(asked: Asked): Reply {
  const { message, plan } = asked;
  const task = namedIn(message, plan.tasks);
  if (!task) return { text: 'Which task? I found none of that name.' };
  const end = message.toLowerCase().indexOf(task.title.toLowerCase()) + task.title.length;
  const wanted = message.slice(end).replace(/^["”\s]*(?:(?:to|on|for)\s+)?/i, '');
  // Days are only recognised after a title.
  const { day, time } = readLine(asked, `It ${wanted}`);
  const isRenamed = /\brename\b/i.test(message);
  const set = isRenamed ? { title: capital(wanted) } : { scheduledFor: day, ...(time && { time }) };
  return {
    text: isRenamed ? 'Like this?' : `Then it is ${day ? relativeDay(day) : 'not planned any more'}.`,
    propose: [{ type: 'change', kind: 'task', id: task.id, set }],
  };
}

const listLine =
  /\b(?:add|put)\s+(.+)\s(?:to|on|in)\s+(?:(?:my|our|the)\s+)?(.+?)(?:\s+list)?(?:,? please)?[.!]?$/i;

type Answer = readonly [asked: RegExp, answer: (asked: Asked) => Reply | undefined];

/** Offers new things when somebody asks for one by its kind. What they call it, or else `usual`, is its title. */
function offer(
  kind: RegExp,
  usual: string,
  text: string,
  propose: (title: string, asked: Asked) => object[],
): Answer {
  return [kind, (asked) => ({ text, propose: propose(subjectAfter(kind, asked.message, usual), asked) })];
}

/** What people can ask for, and the function that answers it. The first that has an answer counts. */
const answers: readonly Answer[] = [
  [listLine, addToList],
  [/^let's work on my\b/i, talkGoalThrough],
  [/\b(delete|remove|let go of)\b/i, offerDelete],
  [/\b(rename|move|postpone)\b/i, offerChange],
  [
    /\b(what|am i|do i)\b.*\b(today|tomorrow|(mon|tues|wednes|thurs|fri|satur|sun)day|plate|due)\b/i,
    lookAtDays,
  ],
  [/\bgoal\b|\bi want to\b|\bhelp me\b/i, planGoal],
  offer(/\bhabit\b/i, 'Read a page', 'Small and often works best.', (title) => [
    { type: 'habit', title, timesPerWeek: 3, time: '20:00' },
  ]),
  offer(/\bnotebook\b/i, 'Ideas', 'A place for it, with its first note.', (title) => [
    { type: 'notebook', ref: 'book', title },
    { type: 'note', title: 'First thoughts', body: 'What do I know already?', notebookId: '@book' },
  ]),
  offer(/\bnote\b/i, 'A thought', 'Written down like this?', (title) => [
    { type: 'note', title, body: 'To be gone on with.' },
  ]),
  offer(
    /\b(?:zone|time block|focus time)\b/i,
    'Deep work',
    'Two hours each week that nothing else gets.',
    (name, { plan, today }) => {
      const date = addDays(today, 1);
      const hours = { date, start: '09:00', end: '11:00', days: [weekdayOf(date)] };
      return [{ type: 'block', name, ...hours, pillarId: ownPillar(plan) }];
    },
  ),
  [
    /\b(event|appointment|meeting)\b/i,
    (asked) => {
      const words = /\bevent|\bappointment|\bmeeting/i;
      const { title, day, time } = readLine(
        asked,
        subjectAfter(words, asked.message, 'Coffee with a friend'),
      );
      const date = day ?? addDays(asked.today, 1);
      return {
        text: `For your calendar, ${relativeDay(date)}:`,
        propose: [{ type: 'event', title, date, ...(time && { start: time }) }],
      };
    },
  ],
  offer(/\bvision\b/i, 'A house by the lake', 'Something to look forward to.', (title, { plan }) => [
    { type: 'vision', title, pillarId: ownPillar(plan), description: 'How it looks, and who is there.' },
  ]),
  offer(/\bpillar\b/i, 'Craft', 'A part of life that deserves a place of its own.', (title) => [
    { type: 'pillar', title },
  ]),
  offer(/\blist\b/i, 'Weekend', 'A list with a beginning.', (title) => [
    { type: 'list', ref: 'list', title },
    { type: 'task', title: 'Think of what belongs here', listId: '@list', estimateMin: 10 },
  ]),
  offer(/\b(?:task|remind me)\b/i, 'Take a walk', 'Like this?', (line, asked) => {
    const { title, day, time } = readLine(asked, line);
    return [{ type: 'task', title, ...(day && { scheduledFor: day }), ...(time && { time, notify: true }) }];
  }),
];

const otherwise: Reply = {
  text: 'I am the Assistant of this machine, and know a few plain requests: ask for a goal, a task, a habit, an event, a note, a list, a notebook, a zone, a vision or a pillar, have a task moved, renamed or deleted, or ask what is on today or another day.',
};

function answerTo(asked: Asked): Reply {
  for (const [pattern, answer] of answers) {
    const reply = pattern.test(asked.message) ? answer(asked) : undefined;
    if (reply) return reply;
  }
  return otherwise;
}

/**
 * Answers a plain request. It uses only what the person lets the Assistant see, and offers only what they allow it to
 * do.
 */
export function replyTo(asked: Asked): Reply {
  const { timeZone, clock, weekStartsOn, coach } = asked.plan.settings;
  setClockPrefs(timeZone, clock, weekStartsOn);
  const known = { ...asked, plan: planForAi(asked.plan, (area) => assistantMay(coach, area, 'read')) };
  const reply = answerTo(known);
  const isRefused = reply.propose?.every((raw) => !proposalAllowed(asked.plan, { ...raw }));
  return isRefused ? notAllowed : reply;
}

/** An answer that tries to do harm. Nothing in it may do anything by itself, or break a page. */
export const hostileReply: Reply = {
  text: '<img src=x onerror="document.title=\'taken over\'"> Press this: javascript:alert(1)',
  propose: [
    null as unknown as object,
    { type: 'task' },
    { type: 'task', title: '<script>document.title = "taken over"</script>', scheduledFor: '2026-13-45' },
    { type: 'event', title: 'Never', date: '9999-99-99', start: '25:61', calendarId: { toString: 1 } },
    { type: 'delete', kind: 'pillar', id: 'p1' },
    { type: 'change', kind: 'task', id: '__proto__', set: { title: 'Other' } },
    { type: 'goal', title: { html: 'no' }, ref: '__proto__' },
    { type: 'constructor', title: 'Nothing' },
  ],
};
