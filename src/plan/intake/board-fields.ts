/*
 * Turns stored lists, folders, goals, projects, pillars and reviews into valid ones by stating a
 * kind for each of their fields. The kinds are built once, when the module loads, and their `read`
 * then mends a given object in place. A field in the first argument of `record` is filled in when
 * it is missing or unusable, or makes the whole record useless if it is vital; one in the second
 * argument is simply removed when it is unusable. Groups of optional fields that several records
 * share are spread into those second arguments.
 */
import type {
  BoardFields,
  BoardFolder,
  GtaskBoardLink,
  Lane,
  PlanList,
  Space,
  TaskDefaults,
  ViewFolder,
} from '#plan/document/board-types.ts';
import type {
  CriteriaMeasure,
  Criterion,
  Goal,
  GoalHorizon,
  GoalMeasure,
  GoalMilestone,
  MeasureLogEntry,
  Pillar,
  PillarNote,
  PillarVision,
  Project,
  QuantityMeasure,
  StateMeasure,
} from '#plan/document/goal-types.ts';
import type { CheckIn } from '#plan/document/habit-types.ts';
import type { Recap, RecapRun, RecapStep, WeekPlan } from '#plan/document/review-types.ts';
import {
  all,
  byKind,
  clock,
  day,
  denial,
  type FieldsAtTimes,
  flag,
  id,
  listOf,
  mark,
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
  comment,
  historyEntry,
  impact,
  link,
  photo,
  ruleGroup,
  schedulingPreference,
  weekday,
} from './shared-fields.ts';

// The kinds of all fields of lists, goals, pillars and reviews.

const lane = record<Lane>(
  { id, name: words, order: number },
  { ...all(text, 'slot', 'rule'), filter: ruleGroup, ...all(mark, 'done', 'beside') },
);

/**
 * Null and absent are different here: the first two fields may hold null, while a null in
 * `gtaskLinkedAt` or `gtaskUnlinkedAt` is removed, because `moment` does not read it.
 */
const googleLink: FieldsAtTimes<GtaskBoardLink> = {
  gtaskListId: orNull(text),
  gtaskSyncedAt: orNull(moment),
  ...all(moment, 'gtaskLinkedAt', 'gtaskUnlinkedAt'),
};

/**
 * Spread among the optional fields of lists, goals and projects, so nothing in it is ever filled
 * in. `outsideZones` survives only as false; a stored true is removed. Lanes are mended one by
 * one: a lane without an id gets one, but `lanes: 3` is no list and the whole field goes.
 */
const board: FieldsAtTimes<BoardFields> = {
  ...googleLink,
  lanes: listOf(lane),
  glyph: text,
  hue: number,
  ...all(orNull(text), 'folderId', 'calendarId'),
  ...all(listOf(text), 'features', 'tags', 'hideIn'),
  ...all(flag, 'notify', 'excludeFromViews'),
  ...all(moment, 'archivedAt', 'updatedAt'),
  spaceId: text,
  outsideZones: denial,
  schedPref: orNull(schedulingPreference),
};

/**
 * `id` stands first because missing fields are filled in from top to bottom, and a missing id is
 * computed from the record as it is at that time. If `createdAt` came before it, today's date
 * would enter the id, and two devices that mend the same list on different days would disagree. A
 * `taskDefaults` of {} is valid, since none of its fields is needed.
 */
export const list = record<PlanList>(
  {
    id,
    name: words,
    ...all(orNull(text), 'pillarId', 'goalId', 'projectId'),
    ...all(flag, 'isDefault', 'isInbox'),
    order: number,
    createdAt: day,
  },
  {
    ...board,
    pillarIds: listOf(text),
    servesGoalId: text,
    isCapture: flag,
    description: words,
    taskDefaults: orNull(record<TaskDefaults>({}, { impact, estimateMin: number, day: text })),
    ...all(mark, 'someday', 'secluded', 'offBalance'),
    links: listOf(link),
    ...all(orNull(day), 'deadline', 'targetDate'),
  },
);

/**
 * `parentId` may be missing but not null: a stored null is removed.
 */
export const boardFolder = record<BoardFolder>(
  { id, name: words, order: number },
  { hue: number, open: flag, parentId: text },
);

export const viewFolder = record<ViewFolder>({ id, name: words, order: number }, { hue: number, open: flag });

/**
 * A missing `createdAt` is taken from `updatedAt` if that can be read, and is the present moment
 * otherwise.
 */
export const space = record<Space>(
  { id, name: words, ...all(number, 'hue', 'order'), createdAt: moment },
  { updatedAt: moment },
);

/**
 * The stored `kind` picks the form that reads the rest, so a damaged number does not cost a
 * measure its form: { kind: 'state', start: 1, current: 'x', target: 5 } stays a state measure and
 * gets `current` 0. An unknown `kind` gives undefined, and so does a value that is no object.
 */
const measure = byKind<GoalMeasure>({
  binary: record<Extract<GoalMeasure, { kind: 'binary' }>>({ kind: oneOf('binary'), done: flag }, {}),
  quantity: record<QuantityMeasure>(
    {
      kind: oneOf('quantity'),
      unit: words,
      ...all(number, 'start', 'current', 'target'),
      milestoneStep: orNull(number),
    },
    { mode: oneOf('level', 'total') },
  ),
  state: record<StateMeasure>(
    { kind: oneOf('state'), question: words, ...all(number, 'start', 'current', 'target') },
    {},
  ),
  criteria: record<CriteriaMeasure>(
    {
      kind: oneOf('criteria'),
      question: words,
      criteria: listOf(record<Criterion>({ id, text: words, met: flag }, {})),
      feltMet: orNull(flag),
      lastAskedAt: orNull(day),
    },
    {},
  ),
});

/**
 * Builds a new object on each call, so that two mended goals never share one measure that is later
 * changed in place.
 */
const noMeasure = (): GoalMeasure => ({ kind: 'binary', done: false });

/**
 * `byKind` supplies no `make`, so one is added to `measure` here. Without it, a goal that has no
 * measure would stay without one and would count as mended on each read. An unknown `status`
 * becomes 'active', the first choice. Inner records are mended in the same way: a `horizon` of {
 * n: '2', unit: 'weeks' } becomes { n: 2, unit: 'years' }, while a `createdBy` other than 'coach'
 * is removed.
 */
export const goal = record<Goal>(
  {
    id,
    pillarId: orNull(text),
    title: words,
    measure: { ...measure, make: noMeasure },
    status: oneOf('active', 'maintaining', 'dormant', 'achieved', 'released'),
    createdAt: day,
    order: number,
  },
  {
    ...board,
    ...all(words, 'outcome', 'why', 'plan', 'context'),
    measureLog: listOf(
      record<MeasureLogEntry>(
        { at: moment, value: number, kind: oneOf('quantity', 'state', 'binary', 'criteria') },
        { unit: words },
      ),
    ),
    ...all(orNull(day), 'achievedAt', 'targetDate'),
    horizon: orNull(record<GoalHorizon>({ n: number, unit: oneOf('years', 'months') }, {})),
    cadencePerWeek: orNull(number),
    milestones: listOf(
      record<GoalMilestone>({ id, title: words, date: orNull(day), value: orNull(number), done: flag }, {}),
    ),
    pinnedMilestones: listOf(text),
    impact,
    photo: orNull(photo),
    ...all(flag, 'showOnBoard', 'pinned'),
    somedayCol: text,
    comments: listOf(comment),
    history: listOf(historyEntry),
    createdBy: oneOf('coach'),
  },
);

/**
 * Unlike the status of a goal, that of a project can be any text, so an unknown one is kept.
 * 'active' is filled in only where there is no text or number to read.
 */
export const project = record<Project>(
  {
    id,
    pillarId: text,
    goalId: orNull(text),
    title: words,
    status: or('active', text),
    createdAt: day,
    order: number,
  },
  { ...board, ...all(words, 'definitionOfDone', 'why', 'context'), targetDate: orNull(day) },
);

/**
 * The order matters: the first choice is what a pillar gets when its energy is missing or unknown.
 */
const energy = oneOf('none', 'low', 'medium', 'high');

/** Pillars could once contain others, and referred to their lists. */
type OlderPillar = Pillar & { parentId?: string | null; linkedBoardIds?: string[] };

/**
 * The two older fields are listed so that their values are mended too; as unknown fields they
 * would only be checked for how deeply they are nested. A `linkedBoardIds` of [3, null] becomes
 * ['3']. Ratings and target hours that are missing become null and not 0, which would look like an
 * answer.
 */
export const pillar = record<OlderPillar>(
  {
    id,
    name: words,
    glyph: text,
    hue: number,
    ...all(orNull(number), 'satisfaction', 'desiredSatisfaction', 'targetHoursPerWeek'),
    ...all(energy, 'energy', 'desiredEnergy'),
    stance: oneOf('maintaining', 'improving', 'deferred', 'untracked'),
    deferredUntil: orNull(day),
    missing: flag,
    notes: listOf(record<PillarNote>({ id, body: words, createdAt: day }, {})),
    order: number,
    system: orNull(text),
  },
  {
    ...googleLink,
    groupId: text,
    parentId: orNull(text),
    linkedBoardIds: listOf(text),
    ...all(words, 'goingWell', 'couldImprove'),
    tags: listOf(text),
    ...all(moment, 'archivedAt', 'updatedAt'),
  },
);

/**
 * The three show flags stay absent when they are missing, so code that uses a vision can still
 * tell "not set" from false.
 */
export const vision = record<PillarVision>(
  { id, pillarId: text, ...all(words, 'title', 'description'), order: number, createdAt: moment },
  {
    glyph: text,
    photo: orNull(photo),
    photos: listOf(photo),
    ...all(flag, 'showTitle', 'showDescription', 'showOnBoard'),
    updatedAt: moment,
  },
);

/**
 * A check-in that does not say what it is about can't be repaired, so an unknown `targetType` or a
 * missing `targetId` makes `read` return undefined. The time is mended more gently: '7:05' becomes
 * '07:05', and '25:00' becomes null.
 */
export const checkIn = record<CheckIn>(
  {
    id,
    targetType: vital(oneOf('goal', 'habit', 'project', 'task', 'pillar')),
    targetId: vital(text),
    slot: oneOf('own', 'morning', 'midday', 'evening', 'weekly'),
    at: orNull(clock),
    ask: words,
    status: text,
    createdAt: day,
    order: number,
  },
  { days: listOf(weekday) },
);

/**
 * A step without a scope is dropped from its recap, and the steps after it move up. One that lacks
 * `enabled` comes out switched off.
 */
const recapStep = record<RecapStep>(
  { id, scope: vital(text), enabled: flag, staleDays: orNull(number), ...all(number, 'limit', 'order') },
  {},
);

/**
 * An unreadable `lastRunAt` becomes null and not the present moment, because `orNull` replaces the
 * `make` of the kind that it wraps.
 */
export const recap = record<Recap>(
  {
    id,
    name: words,
    cadence: oneOf('weekly', 'daily', 'monthly', 'quarterly'),
    anchor: orNull(number),
    enabled: flag,
    steps: listOf(recapStep),
    lastRunAt: orNull(moment),
    order: number,
  },
  { hourOfDay: orNull(number) },
);

/**
 * A missing `finishedAt` becomes null, but a missing `startedAt` becomes the present moment, as
 * does the `at` of a decision. A decision that lacks one of its texts is kept, with an empty text
 * in its place.
 */
export const recapRun = record<RecapRun>(
  {
    id,
    recapId: text,
    startedAt: moment,
    finishedAt: orNull(moment),
    decisions: listOf(
      record<RecapRun['decisions'][number]>({ ...all(text, 'scope', 'objectId', 'action'), at: moment }, {}),
    ),
    note: words,
  },
  {},
);

/**
 * Has no id, so `weekStart` is vital. A moment such as '2026-03-02T08:00' is cut to '2026-03-02',
 * but nothing here checks on which weekday that falls.
 */
export const weekPlan = record<WeekPlan>(
  { weekStart: vital(day), capacityHours: number, note: words, committedAt: orNull(moment) },
  {},
);
