import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf } from '#foundation/dates.ts';
import { isClockKnown } from '#foundation/known-clock.ts';
import { recordById } from '#foundation/records.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { ActivityEntry, ActivityKind } from '#plan/document/history-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { bury } from '#plan/document/tombs.ts';
import { resolveTaskPillar } from '#plan/goals/pillars.ts';

const keptDays = 120;
const sweptDays = 7;

/** The most entries that the activity log holds. */
export const activityCap = 4000;

/** The names of the kinds of entries. */
export const activityKindLabels: Readonly<Record<ActivityKind, string>> = {
  done: 'Done',
  moved: 'Moved',
  deleted: 'Deleted',
  letgo: 'Deleted',
  missed: 'Missed',
  logged: 'Logged',
};

const now = () => new Date().toISOString();

/** The id of the entry for a task that was done on a day. It is the same on every device. */
function doneActivityId(taskId: string, day: DayKey): string {
  return `hd-${taskId}-${day}`;
}

/** The id of the entry for a task that was missed on a day. It is the same on every device. */
function missedActivityId(taskId: string, day: DayKey): string {
  return `hm-${taskId}-${day}`;
}

function newActivityId(): string {
  const random = Math.random().toString(36).slice(2, 7).padEnd(5, '0');
  return `h-${Date.now().toString(36)}-${random}`;
}

/** The activity log of a plan, created if it has none. */
function activityOf(plan: PlanDocument): ActivityEntry[] {
  plan.activity ??= [];
  return plan.activity;
}

type NewActivity = Omit<ActivityEntry, 'id' | 'createdAt' | 'listId' | 'pillarId'> & {
  id?: string;
  listId?: string | null | undefined;
  pillarId?: string | null | undefined;
};

/** Adds an entry, unless one with its id exists. Returns whether it was added. */
function addActivity(
  plan: PlanDocument,
  { listId, pillarId, ...entry }: NewActivity,
  at: IsoTime = now(),
): boolean {
  const log = activityOf(plan);
  if (entry.id && log.some((other) => other.id === entry.id)) return false;
  log.push({
    id: newActivityId(),
    ...entry,
    ...(listId && { listId }),
    ...(pillarId && { pillarId }),
    createdAt: at,
  });
  return true;
}

/** A task before and after a change; one of them is missing when it was added or removed. */
export interface TaskChange {
  before?: Readonly<Task>;
  after?: Readonly<Task>;
}

/** Logs what changes of tasks mean for the person's days. */
export function taskActivity(
  plan: PlanDocument,
  changes: readonly TaskChange[],
  deletedByHand: ReadonlySet<string>,
  at: IsoTime = now(),
): void {
  const today = dateKeyOf(at);
  for (const { before, after } of changes) {
    if (before && after) noteTaskChange(plan, before, after, today, at);
    else if (before && deletedByHand.has(before.id)) {
      const from = before.scheduledFor;
      addActivity(plan, { ...taskEntry(plan, before, 'deleted', today), ...(from && { from }) }, at);
    }
  }
}

function taskEntry(plan: PlanDocument, task: Readonly<Task>, kind: ActivityKind, day: DayKey): NewActivity {
  const { id: ref, listId, title } = task;
  return { day, kind, what: 'task', ref, listId, title, pillarId: resolveTaskPillar(plan, task) };
}

function noteTaskChange(
  plan: PlanDocument,
  before: Readonly<Task>,
  after: Readonly<Task>,
  today: DayKey,
  at: IsoTime,
): void {
  const entry = (kind: ActivityKind, day: DayKey) => taskEntry(plan, after, kind, day);
  const doneDay = ({ doneAt }: Readonly<Task>) => (doneAt ? dateKeyOf(doneAt) : today);
  const from = before.scheduledFor ?? null;
  const to = after.scheduledFor ?? null;

  if (after.status === 'done' && before.status !== 'done') {
    const day = doneDay(after);
    const minutes = after.estimateMin > 0 && { minutes: after.estimateMin };
    addActivity(plan, { ...entry('done', day), id: doneActivityId(after.id, day), ...minutes }, at);
  } else if (before.status === 'done' && after.status !== 'done') {
    const id = doneActivityId(after.id, doneDay(before));
    const log = activityOf(plan);
    if (!log.some((each) => each.id === id)) return;
    plan.activity = log.filter((each) => each.id !== id);
    bury(plan, id, at);
  } else if (after.status === 'released' && before.status !== 'released') {
    addActivity(plan, entry('letgo', today), at);
  } else if (before.status === 'open' && after.status === 'open' && from && from !== to) {
    if (from < today)
      addActivity(plan, { ...entry('missed', from), id: missedActivityId(after.id, from) }, at);
    addActivity(plan, { ...entry('moved', today), from, to }, at);
  }
}

/** Logs the open tasks whose day passed in the last week; true when there were new ones. */
export function sweepMissedTasks(plan: PlanDocument, at: IsoTime = now()): boolean {
  const today = dateKeyOf(at);
  const since = addDays(today, -sweptDays);
  const known = new Set(activityOf(plan).map((entry) => entry.id));
  const missed = plan.tasks.flatMap((task) => {
    const day = task.scheduledFor;
    if (task.status !== 'open' || task.reviewOff || !day || day >= today || day < since) return [];
    const id = missedActivityId(task.id, day);
    return known.has(id) ? [] : [{ ...taskEntry(plan, task, 'missed', day), id }];
  });
  for (const entry of missed) addActivity(plan, entry, at);
  return missed.length > 0;
}

/** What is known of an event that was moved, done or deleted. */
export interface EventActivity {
  id: string;
  sourceId?: string | undefined;
  title?: string | undefined;
  pillarId?: string | null | undefined;
  from?: DayKey | null | undefined;
  to?: DayKey | null | undefined;
}

/** Logs what happened to a calendar event. */
export function eventActivity(
  plan: PlanDocument,
  kind: 'moved' | 'deleted' | 'done',
  { id, sourceId, title, pillarId, from, to }: EventActivity,
  at: IsoTime = now(),
): void {
  const entry: NewActivity = {
    day: dateKeyOf(at),
    kind,
    what: 'event',
    ref: id,
    ...(sourceId && { sourceId }),
    title: title || '(No title)',
    pillarId,
    ...(from && { from }),
    ...(kind === 'moved' && { to: to ?? null }),
  };
  addActivity(plan, entry, at);
}

/** Logs time that the person enters by hand, at least a minute, and returns the entry's id. */
export function logTimeEntry(
  plan: PlanDocument,
  {
    title,
    day,
    minutes,
    pillarId,
  }: { title: string; day: DayKey; minutes: number; pillarId?: string | null },
  at: IsoTime = now(),
): string {
  const id = newActivityId();
  const entry = { id, day, kind: 'logged', what: 'log', title: title.trim() || 'Logged time' } as const;
  addActivity(plan, { ...entry, pillarId, minutes: Math.max(1, Math.round(minutes)) }, at);
  return id;
}

/** Removes entries that are older than 120 days, and the oldest ones beyond the limit; true when any were removed. */
export function pruneActivity(plan: PlanDocument, at: IsoTime = now()): boolean {
  if (!isClockKnown()) return false;
  const log = plan.activity ?? [];
  const since = addDays(dateKeyOf(at), -keptDays);
  let kept = log.filter((entry) => entry.day >= since);
  if (kept.length > activityCap) {
    kept = kept.sort((a, b) => (a.createdAt < b.createdAt ? -1 : a.createdAt > b.createdAt ? 1 : 0));
    kept = kept.slice(-activityCap);
  }
  if (kept.length === log.length) return false;
  plan.activity = kept;
  return true;
}

/** The newest entries of a kind, sorted by day and then by when they were logged. */
export function listActivity(
  plan: PlanDocument,
  kind: ActivityKind | 'all' = 'all',
  limit = 200,
): ActivityEntry[] {
  const newestFirst = (a: string, b: string) => (a < b ? 1 : a > b ? -1 : 0);
  return (plan.activity ?? [])
    .filter((entry) => kind === 'all' || entry.kind === kind)
    .sort((a, b) => newestFirst(a.day, b.day) || newestFirst(a.createdAt, b.createdAt))
    .slice(0, limit);
}

/** The pillar of an event: the one chosen for it, which may be none, or else that of its calendar. */
export function pillarOfEvent(plan: PlanDocument, event: CalendarEvent): string | null {
  if ('pillarId' in event) return event.pillarId ?? null;
  return recordById(plan.calendar?.sources, event.sourceId)?.pillarId ?? null;
}
