import type { ClockTime, DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, todayKey, weekdayOf } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { addMinutesToClock } from '#plan/calendar/event-form.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { withoutAbsent } from '#plan/document/record-fields.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { userPillarId } from '#plan/goals/pillars.ts';
import {
  cleanText,
  dayText,
  idOf,
  nextMatchingDay,
  numberInRange,
  pillarList,
  readRepeat,
  siblingRef,
  tagList,
  timeText,
  weekdayList,
  writableCalendarId,
} from './proposal-fields.ts';
import type { AssistantProposal, RawProposal } from './proposals.ts';

/** What is needed to read a proposal. */
export interface ProposalReading {
  plan: PlanDocument;
  /** The kinds of records that the proposals of the answer make, by the names that the proposals have there. */
  kinds: ReadonlyMap<string, string>;
  /** The calendar for events that name none. */
  calendarId: string;
  now: ClockTime;
}

type ReadKind = Exclude<AssistantProposal['type'], 'change'>;
type ProposalOf<Kind> = Extract<AssistantProposal, { type: Kind }>;
type Reader<Kind> = (raw: RawProposal, reading: ProposalReading) => ProposalOf<Kind> | undefined;

const longestTitle = 200;
const usualMinutes = 30;

function titleIn(...values: unknown[]): string | undefined {
  return values.map((value) => cleanText(value, longestTitle)).find((title) => title !== undefined);
}

/** The name by which other proposals refer to this one. */
function refIn({ ref }: RawProposal): string | undefined {
  return typeof ref === 'string' && /^[\w-]{1,24}$/.test(ref) ? ref : undefined;
}

/**
 * The end of something that begins at a given time: the given end if that is later, or else an hour after the start.
 */
function endAfter(start: ClockTime, value: unknown): ClockTime {
  const end = timeText(value);
  return end && end > start ? end : addMinutesToClock(start, 60);
}

/** The pillar that a proposal names: an existing one, or one that another proposal makes. */
function pillarIn({ pillarId }: RawProposal, { plan, kinds }: ProposalReading) {
  return { pillarId: idOf(plan.pillars, pillarId), pillarRef: siblingRef(kinds, pillarId, 'pillar') };
}

function goalIn({ goalId }: RawProposal, { plan, kinds }: ProposalReading) {
  return { goalId: idOf(plan.goals, goalId), goalRef: siblingRef(kinds, goalId, 'goal') };
}

/** What a task or a habit belongs to. */
function filedIn(raw: RawProposal, reading: ProposalReading) {
  const { plan } = reading;
  const goal = goalIn(raw, reading);
  const named = pillarIn(raw, reading);
  const lead = named.pillarId ?? idOf(plan.pillars, recordById(plan.goals, goal.goalId)?.pillarId);
  const pillarIds = pillarList(plan, raw.pillarIds, lead);
  const tags = tagList(raw.tags);
  return {
    ...goal,
    ...named,
    pillarId: pillarIds[0],
    pillarIds: pillarIds.length > 1 || !lead ? someOf(pillarIds) : undefined,
    tags: someOf(tags),
  };
}

function someOf<Item>(items: Item[]): Item[] | undefined {
  return items.length > 0 ? items : undefined;
}

/**
 * The day on which a repeating task begins: the given one if it fits the rule, or else the next fitting day on which
 * its time is still to come.
 */
function firstDay(
  rule: RepeatRule,
  given: DayKey | undefined,
  time: ClockTime | undefined,
  now: ClockTime,
): DayKey {
  if (given && (!rule.days || rule.days.includes(weekdayOf(given)))) return given;
  const today = todayKey();
  const next = nextMatchingDay(rule, today);
  return next === today && time && time <= now ? nextMatchingDay(rule, addDays(today, 1)) : next;
}

/** The day of a dedicated zone, which has to be one of its weekdays. */
function zoneDay(days: Weekday[] | undefined, given: DayKey | undefined): DayKey {
  if (!days || (given && days.includes(weekdayOf(given)))) return given ?? todayKey();
  return nextMatchingDay({ unit: 'week', days });
}

const readers: { readonly [Kind in ReadKind]: Reader<Kind> } = {
  task(raw, reading) {
    const { plan, kinds, now } = reading;
    const title = titleIn(raw.title, raw.label);
    if (!title) return undefined;
    const list = recordById(plan.lists, idOf(plan.lists, raw.listId));
    const repeat = readRepeat(raw.repeat);
    const time = timeText(raw.time);
    const day = dayText(raw.scheduledFor);
    const scheduledFor = repeat ? firstDay(repeat, day, time, now) : day;
    return withoutAbsent({
      type: 'task' as const,
      title,
      ref: refIn(raw),
      ...filedIn(raw, reading),
      listId: list?.archivedAt ? undefined : list?.id,
      listRef: siblingRef(kinds, raw.listId, 'list'),
      estimateMin: numberInRange(raw.estimateMin, 5, 480) ?? usualMinutes,
      starred: raw.starred === true || undefined,
      eventId: idOf(plan.events, raw.eventId, 200),
      repeat,
      scheduledFor,
      time: scheduledFor && time,
      notify: (raw.notify === true && scheduledFor && time && true) || undefined,
    });
  },

  habit(raw, reading) {
    const title = titleIn(raw.title, raw.label);
    if (!title) return undefined;
    const weekdays = weekdayList(raw.days);
    const days = weekdays.length < 7 ? someOf(weekdays) : undefined;
    const time = timeText(raw.time);
    return withoutAbsent({
      type: 'habit' as const,
      title,
      ref: refIn(raw),
      ...filedIn(raw, reading),
      days,
      timesPerWeek: days ? undefined : (numberInRange(raw.timesPerWeek, 1, 7) ?? 7),
      time,
      remind: (time && (raw.remind === true || raw.notify === true)) || undefined,
    });
  },

  note(raw, { plan, kinds }) {
    const title = titleIn(raw.title);
    if (!title) return undefined;
    return withoutAbsent({
      type: 'note' as const,
      title,
      ref: refIn(raw),
      body: cleanText(raw.body, 4000) ?? '',
      notebookId: idOf(plan.notepads, raw.notebookId),
      notebookRef: siblingRef(kinds, raw.notebookId, 'notebook'),
    });
  },

  event(raw, { plan, calendarId }) {
    const title = titleIn(raw.title);
    const scheduledFor = dayText(raw.date);
    if (!title || !scheduledFor) return undefined;
    const time = timeText(raw.start);
    return withoutAbsent({
      type: 'event' as const,
      title,
      scheduledFor,
      time,
      end: time && endAfter(time, raw.end),
      calendarId: writableCalendarId(plan, raw.calendarId) ?? calendarId,
      location: cleanText(raw.location, 200),
    });
  },

  block(raw, { plan }) {
    const title = cleanText(raw.name, 80) ?? cleanText(raw.title, 80);
    const time = timeText(raw.start);
    if (!title || !time) return undefined;
    const days = someOf(weekdayList(raw.days));
    return withoutAbsent({
      type: 'block' as const,
      title,
      scheduledFor: zoneDay(days, dayText(raw.date)),
      time,
      end: endAfter(time, raw.end),
      days,
      pillarId: idOf(plan.pillars, raw.pillarId),
    });
  },

  vision(raw, { plan }) {
    const title = titleIn(raw.title);
    const pillarId = userPillarId(plan, idOf(plan.pillars, raw.pillarId));
    if (!title || !pillarId) return undefined;
    return withoutAbsent({
      type: 'vision' as const,
      title,
      pillarId,
      description: cleanText(raw.description, 1000),
    });
  },

  goal(raw, reading) {
    const title = titleIn(raw.title, raw.name);
    if (!title) return undefined;
    return withoutAbsent({
      type: 'goal' as const,
      title,
      ref: refIn(raw),
      ...pillarIn(raw, reading),
      stage: raw.stage === 'active' ? ('active' as const) : ('someday' as const),
      targetDate: dayText(raw.targetDate),
      impact: (['low', 'medium', 'high'] as const).find((impact) => impact === raw.impact),
      why: cleanText(raw.why, 600),
    });
  },

  pillar(raw) {
    const title = titleIn(raw.title, raw.name);
    return title ? withoutAbsent({ type: 'pillar' as const, title, ref: refIn(raw) }) : undefined;
  },

  list(raw, reading) {
    const title = titleIn(raw.title, raw.name);
    if (!title) return undefined;
    const home = { ...pillarIn(raw, reading), ...goalIn(raw, reading) };
    return withoutAbsent({ type: 'list' as const, title, ref: refIn(raw), ...home });
  },

  notebook(raw) {
    const title = titleIn(raw.title, raw.name);
    return title ? withoutAbsent({ type: 'notebook' as const, title, ref: refIn(raw) }) : undefined;
  },

  delete(raw, { plan }) {
    const titles = {
      task: (id: string) => recordById(plan.tasks, id)?.title,
      habit: (id: string) => recordById(plan.habits, id)?.label,
      note: (id: string) => recordById(plan.notes, id)?.title,
    };
    const kind = (['task', 'habit', 'note'] as const).find((each) => each === raw.kind);
    const targetId = cleanText(raw.id, 64);
    const title = kind && targetId ? titles[kind](targetId) : undefined;
    if (!kind || !targetId || title === undefined) return undefined;
    return { type: 'delete', title: title || '(untitled)', kind, targetId };
  },
};

const isReadKind = (type: unknown): type is ReadKind =>
  typeof type === 'string' && Object.hasOwn(readers, type);

/** Reads a proposal that adds or deletes something; undefined when something that it needs is missing or invalid. */
export function readProposal(raw: RawProposal, reading: ProposalReading): AssistantProposal | undefined {
  return isReadKind(raw.type) ? readers[raw.type](raw, reading) : undefined;
}
