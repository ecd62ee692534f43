import type { Habit, HabitEntry, HabitRecurrence } from '#plan/document/habit-types.ts';
import type { ActivityEntry, EventThread, SharedText } from '#plan/document/history-types.ts';
import type { Note, Notebook, NotebookSection } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { StoredSketch } from '#plan/document/sketch-types.ts';
import type {
  GtaskBase,
  GtaskGoneEntry,
  GtaskSnapshot,
  ReminderRule,
  RepeatRule,
  Stage,
  Task,
  TaskDecision,
  TaskStep,
  TaskTemplate,
  TaskWaiting,
  TemplateTask,
} from '#plan/document/task-types.ts';
import {
  all,
  byKind,
  clock,
  count,
  day,
  denial,
  either,
  filledLater,
  flag,
  id,
  type Kind,
  listOf,
  mapOf,
  mark,
  minute,
  moment,
  number,
  oneOf,
  or,
  orNull,
  record,
  text,
  vital,
  words,
} from './field-kinds.ts';
import {
  attachment,
  comment,
  historyEntry,
  impact,
  link,
  schedulingPreference,
  weekday,
} from './shared-fields.ts';

// The kinds of all fields of tasks, habits and notes.

const repeatRule = record<RepeatRule>(
  { unit: oneOf('day', 'week', 'month', 'year'), n: count, from: oneOf('scheduled', 'completed') },
  {
    days: listOf(weekday),
    monthMode: oneOf('date', 'weekday', 'lastDay'),
    ...all(number, 'dayOfMonth', 'weekOfMonth', 'weekday'),
    fixed: mark,
    until: orNull(day),
    count: orNull(number),
  },
);

const startOfTask: Kind<'start'> = oneOf('start');

const reminderRule = record<ReminderRule>(
  { at: either(startOfTask, clock) },
  { ...all(number, 'daysBefore', 'minutesBefore'), every: denial },
);

const step = record<TaskStep>({ id, text: words, done: flag, order: number }, {});

const sharedText = record<SharedText>(
  { rev: number },
  { write: text, ...all(words, 'note', 'body', 'html') },
);

const snapshot = { ...all(words, 'title', 'notes'), due: orNull(day), done: flag };
const gtaskSnapshot = record<GtaskSnapshot>(snapshot, {});

export const task = record<Task>(
  {
    id,
    title: words,
    kind: oneOf('action', 'waiting', 'decision'),
    listId: text,
    ...all(orNull(text), 'goalId', 'pillarId'),
    estimateMin: or(30, number),
    scheduledFor: orNull(day),
    scheduledStart: orNull(clock),
    shortlisted: flag,
    status: oneOf('open', 'done', 'released'),
    ...all(orNull(moment), 'doneAt', 'releasedAt'),
    releasedReason: orNull(words),
    context: oneOf('anytime', 'work', 'personal'),
    createdAt: moment,
    order: number,
  },
  {
    ...all(listOf(text), 'pillarIds', 'tags', 'gtaskWas'),
    links: listOf(link),
    ...all(text, 'noteId', 'seriesId', 'spawnedFrom', 'zoneId'),
    ...all(moment, 'updatedAt', 'starredAt'),
    fieldAt: mapOf(moment),
    dayStart: record<NonNullable<Task['dayStart']>>(all(orNull(clock), 'start', 'usual'), {}),
    movedDay: record<NonNullable<Task['movedDay']>>({ day, usual: day, deadline: orNull(day) }, {}),
    ...all(orNull(impact), 'impact', 'priority'),
    ...all(flag, 'starred', 'important', 'notify', 'reviewOff'),
    urgentMark: record<NonNullable<Task['urgentMark']>>({ urgent: flag, on: day }, {}),
    steps: listOf(step),
    note: words,
    deadline: orNull(day),
    deadlineTime: orNull(clock),
    repeat: orNull(repeatRule),
    ...all(number, 'seriesDone', 'moves'),
    ...all(orNull(text), 'laneId', 'bandId', 'doneFromLaneId', 'stageId', 'eventId', 'assignee'),
    ...all(mark, 'eventOwnTime', 'twinKept'),
    ...all(orNull(minute), 'remindAt', 'followUpAt'),
    remindRule: orNull(reminderRule),
    remindOffset: orNull(number),
    keptOn: day,
    schedPref: orNull(schedulingPreference),
    createdBy: oneOf('coach'),
    waiting: orNull(
      record<TaskWaiting>({ person: words, since: day, nudgeOn: orNull(day), ghostAfterDays: number }, {}),
    ),
    decision: orNull(
      record<TaskDecision>(
        { options: listOf(words), decideBy: orNull(day), ...all(orNull(words), 'why', 'chosen') },
        {},
      ),
    ),
    attachments: listOf(attachment),
    comments: listOf(comment),
    history: listOf(historyEntry),
    sharedSeen: mapOf(number),
    sharedTexts: mapOf(listOf(sharedText)),
    ...all(orNull(text), 'gtaskId', 'gtaskList', 'gtaskSeen'),
    gtaskBase: orNull(record<GtaskBase>(snapshot, { sent: gtaskSnapshot })),
  },
);

export const stage = record<Stage>(
  { id, label: words, hue: number, order: number },
  { means: oneOf('waiting', 'done') },
);

const templateTask = record<TemplateTask>(
  { title: words, offsetDays: orNull(number), estimateMin: or(30, number) },
  {
    note: words,
    tags: listOf(text),
    steps: listOf(record<{ text: string; done: false }>({ text: words, done: denial }, {})),
  },
);

export const template = record<TaskTemplate>(
  { id, name: words, createdAt: day, order: number, tasks: listOf(templateTask) },
  {},
);

export const goneGoogleTask = record<GtaskGoneEntry>(
  { id, at: moment, why: oneOf('gone', 'deleted', 'copy', 'moved') },
  {
    list: orNull(text),
    task: text,
    made: gtaskSnapshot,
    ...all(mark, 'sent', 'kept', 'ask', 'keepCopy', 'chosen'),
  },
);

type Recurrence<Which extends HabitRecurrence['kind']> = Extract<HabitRecurrence, { kind: Which }>;
const period = oneOf('week', 'day', 'month');

const recurrence = byKind<HabitRecurrence>({
  fixed: record<Recurrence<'fixed'>>(
    { kind: oneOf('fixed'), days: listOf(weekday) },
    { timesPerDay: number },
  ),
  // Earlier versions had the number in another field, from which the upgrade takes it.
  quota: record<Recurrence<'quota'> & { timesPerWeek?: number }>(
    { kind: oneOf('quota'), times: filledLater(count), per: filledLater(period) },
    all(number, 'timesPerDay', 'timesPerWeek'),
  ),
  limit: record<Recurrence<'limit'>>({ kind: oneOf('limit'), atMost: number, per: period }, {}),
  after: record<Recurrence<'after'>>({ kind: oneOf('after'), everyDays: count }, {}),
});

export const habit = record<Habit>(
  {
    id,
    label: words,
    letter: words,
    ...all(orNull(text), 'pillarId', 'goalId', 'projectId'),
    timesPerWeek: or(7, number),
    graduatedAt: orNull(moment),
    createdAt: filledLater(day),
    order: number,
  },
  {
    description: words,
    ...all(listOf(text), 'pillarIds', 'tags'),
    ...all(orNull(text), 'listId', 'laneId', 'bandId'),
    recurrence,
    ...all(mapOf(day), 'daysSince', 'daysUntil', 'earlierPauses'),
    status: oneOf('tracking', 'graduated', 'released'),
    ...all(day, 'gradSnoozedAt', 'begunAt'),
    createdBy: oneOf('coach'),
    at: orNull(clock),
    ...all(flag, 'remind', 'pinned'),
    remindOffset: orNull(number),
    planDays: listOf(weekday),
    planTimes: mapOf(clock),
    planExtra: listOf(day),
    ...all(orNull(day), 'pausedFrom', 'pausedUntil'),
    ...all(impact, 'impact', 'priority'),
    links: listOf(link),
    outsideZones: denial,
    schedPref: orNull(schedulingPreference),
    spaceId: text,
    comments: listOf(comment),
    history: listOf(historyEntry),
    updatedAt: moment,
  },
);

export const habitEntry = record<HabitEntry>(
  {
    habitId: vital(text),
    date: vital(day),
    state: vital(oneOf('done', 'auto', 'partial', 'slipped', 'skipped', 'missed')),
  },
  { count: number, markedAt: moment },
);

/** How earlier versions noted that a habit was done. */
export const habitMark = record<PlanDocument['habitMarks'][number]>(
  { habitId: vital(text), date: vital(day) },
  {},
);

/** A section once contained its pages. */
type OlderSection = NotebookSection & { pages?: Pick<Note, 'id'>[] };

export const note = record<Note>(
  { id, ...all(words, 'title', 'body'), createdAt: moment },
  {
    html: words,
    ...all(text, 'type', 'colour', 'notebookId', 'sectionId', 'imageId', 'imageUrl'),
    ...all(flag, 'pinned', 'starred'),
    attachedToType: orNull(oneOf('list', 'goal', 'project', 'pillar', 'task')),
    ...all(orNull(text), 'attachedToId', 'laneId', 'bandId', 'pillarId'),
    pageOrder: number,
    ...all(listOf(text), 'pillarIds', 'tags'),
    links: listOf(link),
    // Only the code that draws a sketch knows its other fields.
    sketches: { read: listOf(record<StoredSketch>({ id }, {})).read },
    attachments: listOf(attachment),
    comments: listOf(comment),
    history: listOf(historyEntry),
    sharedSeen: mapOf(number),
    sharedTexts: mapOf(listOf(sharedText)),
    createdBy: oneOf('coach'),
    ...all(moment, 'updatedAt', 'deletedAt'),
  },
);

export const notebook = record<Notebook>(
  {
    id,
    name: words,
    sections: listOf(
      record<OlderSection>({ id, name: words }, { hue: number, pages: listOf(record({ id }, {})) }),
    ),
    order: number,
    createdAt: moment,
  },
  {
    glyph: text,
    hue: number,
    view: oneOf('cards', 'pages'),
    layout: oneOf('side', 'top'),
    look: record<NonNullable<Notebook['look']>>({}, all(text, 'paper', 'size', 'font')),
    secluded: mark,
    pillarId: orNull(text),
    ...all(listOf(text), 'pillarIds', 'tags', 'hideIn'),
    links: listOf(link),
    spaceId: text,
    updatedAt: moment,
  },
);

export const thread = record<EventThread>(
  { id },
  { comments: listOf(comment), history: listOf(historyEntry), updatedAt: moment },
);

export const activityEntry = record<ActivityEntry>(
  {
    id,
    day: vital(day),
    kind: vital(oneOf('done', 'letgo', 'missed', 'moved', 'deleted', 'logged')),
    what: oneOf('task', 'event', 'log'),
    title: words,
    createdAt: moment,
  },
  {
    ...all(text, 'ref', 'listId', 'sourceId', 'pillarId'),
    minutes: number,
    ...all(orNull(day), 'from', 'to'),
    updatedAt: moment,
  },
);
