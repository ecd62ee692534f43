import type { DayKey } from '#foundation/basic-types.ts';
import { dateKeyOf } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { nextOccurrence, occurrenceAfter, skippedReason } from '#plan/tasks/next-occurrence.ts';
import {
  isPassedOn,
  isUntouchedNext,
  nextOccurrenceId,
  occurrenceOn,
  seriesIdOf,
  usualDay,
  usualStart,
} from '#plan/tasks/task-series.ts';
import { mergeRecordFromBase } from './merge-record-from-base.ts';
import { googleTaskOfRemoved, lastChange, later, type MergeNotes } from './merge-records.ts';
import { alike, type Fields } from './merge-values.ts';

// After a merge, a series is what it would be if everything had been done on one device. So what each side has done is
// done again, day by day, on the task that was open when both were the same: a tick counts for the day that its task
// had there, a day that both have ticked counts once, and what was changed in a task goes on to those after it.

/** A task of one side, and what it was before that side changed it. */
interface Change {
  readonly before: Task;
  readonly after: Task;
}

/** What a side has done in a series: the tasks that are over, and the one with which it goes on. */
interface Course {
  readonly past: Change[];
  readonly open?: Change | undefined;
}

/** What the sides have made of one task of the series. */
type Turn = [mine?: Change | undefined, theirs?: Change | undefined];

/** Whether a side has deleted the series. */
const isDeleted = ({ past, open }: Course): boolean => !open && past.length === 0;

/** Prepares two sides for their merge: both get the same tasks of each series with which both have gone on. */
export function withSeriesAsOne(
  base: PlanDocument,
  mine: PlanDocument,
  theirs: PlanDocument,
  notes: MergeNotes,
): readonly [PlanDocument, PlanDocument] {
  const asOne = new Map<string, Task>();
  const gone = new Map<string, string>();
  for (const first of base.tasks) {
    if (first.status !== 'open') continue;
    const sides = [mine, theirs].map(({ tasks }) => recordById(tasks, first.id));
    if (![first, ...sides].some((task) => task?.repeat)) continue;
    // Without a task that was deleted after it was done, the next one is merged like any other.
    const hasNext = ({ tasks }: PlanDocument) => recordById(tasks, nextOccurrenceId(first)) !== undefined;
    if ([mine, theirs].some((side, at) => !sides[at] && hasNext(side))) continue;
    // A side has not gone on if it has the task as it was, and none after it.
    const isIdle = ({ tasks }: PlanDocument) =>
      alike(recordById(tasks, first.id), first) && !recordById(tasks, nextOccurrenceId(first));
    if (!sides.some(Boolean) || isIdle(mine) || isIdle(theirs)) continue;
    // One that was unticked is a day of its own. The series goes on with a later one.
    if (recordById(base.tasks, nextOccurrenceId(first))) continue;
    const courses = [courseFrom(base, mine, first), courseFrom(base, theirs, first)] as const;
    // Both have it open still, so it is merged like any other task.
    if (sides.every(Boolean) && courses.every(({ past }) => past.length === 0)) continue;
    const unused = unusedNext(base, first, [mine, theirs], courses);
    if (unused) {
      const record = { ...unused };
      const { [first.id]: at = '' } = { ...mine.tombs, ...theirs.tombs };
      gone.set(record.id, later(at, lastChange(record)));
      if (record.gtaskId !== recordById(base.tasks, record.id)?.gtaskId) {
        notes.copies.push(...googleTaskOfRemoved(record));
      }
      if (record.id !== first.id) notes.overruled.push({ key: 'tasks', record, along: first.id });
    } else if (!courses.some(isDeleted)) {
      for (const task of doneAgain(base, first, courses, notes)) asOne.set(task.id, task);
    }
  }
  const withTasks = (plan: PlanDocument): PlanDocument => {
    const added = new Map(asOne);
    for (const { id } of plan.tasks) added.delete(id);
    const tasks = plan.tasks.filter(({ id }) => !gone.has(id)).map((task) => asOne.get(task.id) ?? task);
    const tombs = Object.entries(plan.tombs ?? {}).filter(([id]) => !asOne.has(id));
    return { ...plan, tasks: [...tasks, ...added.values()], tombs: Object.fromEntries([...tombs, ...gone]) };
  };
  return asOne.size + gone.size > 0 ? [withTasks(mine), withTasks(theirs)] : [mine, theirs];
}

/**
 * The task with which one side has gone on, if the other one has deleted the series, or unticked the task before it.
 * Nobody there knew of it, so it goes, unless somebody has used it.
 */
function unusedNext(
  base: PlanDocument,
  first: Task,
  [mine, theirs]: readonly [PlanDocument, PlanDocument],
  courses: readonly [Course, Course],
): Task | undefined {
  const isMine = recordById(mine.tasks, first.id) !== undefined;
  const [side, other, { open }] = isMine ? [mine, theirs, courses[0]] : [theirs, mine, courses[1]];
  if (!open || recordById(other.tasks, open.after.id)) return undefined;
  const previous = recordById(side.tasks, open.after.spawnedFrom);
  // If this side has the task before as it was, the other one has opened that again.
  const isUnticked = previous?.status === recordById(base.tasks, previous?.id)?.status;
  const isLeft = isUnticked || courses.some(isDeleted);
  return previous && isLeft && isUntouchedNext(open.after, previous) ? open.after : undefined;
}

/** What a side has done in a series since a task was open. Nothing, if it has deleted the series. */
function courseFrom(base: PlanDocument, side: PlanDocument, first: Task): Course {
  const past: Change[] = [];
  let before = first;
  let after = recordById(side.tasks, first.id);
  const [ticked, unticked] = [base, side].map(({ tasks }) => recordById(tasks, first.spawnedFrom));
  if (!after && ticked && unticked?.status === 'open') {
    // Without the tick before it, the task is gone. What was changed since then still goes on to it.
    [before, after] = [madeAfter(base, ticked, first), madeAfter(base, unticked, first)];
  }
  while (after) {
    const change = { before, after };
    const next = recordById(side.tasks, nextOccurrenceId(after));
    if (!next && after.status === 'open') return { past, open: change };
    past.push(change);
    if (next) {
      // Somebody may have changed the rule since.
      const { repeat = null } = next.fieldAt?.repeat ? after : next;
      before = madeAfter(base, after, { ...next, repeat, scheduledFor: dayMade(base, after, next) });
    }
    after = next;
  }
  return { past };
}

/** The day for which a task was made after another one, even if somebody has chosen another day since. */
function dayMade(
  base: PlanDocument,
  previous: Task,
  { scheduledFor, fieldAt, movedDay }: Task,
): DayKey | null {
  if (movedDay || !fieldAt?.scheduledFor) return movedDay?.usual ?? scheduledFor;
  return nextMade(base, previous)?.scheduledFor ?? scheduledFor;
}

/** The task that was made after another one. */
function nextMade(base: PlanDocument, previous: Task): Task | undefined {
  const { doneAt, releasedAt, createdAt, seriesDone = 1 } = previous;
  const at = doneAt ?? releasedAt ?? createdAt;
  return nextOccurrence(base, { ...previous, seriesDone: seriesDone - 1 }, dateKeyOf(at), at);
}

/** A task of a series as it was made after another one. */
function madeAfter(
  base: PlanDocument,
  previous: Task,
  { scheduledFor: day, repeat = null, createdAt }: Pick<Task, 'scheduledFor' | 'repeat' | 'createdAt'>,
): Task {
  const when = day ? occurrenceOn(previous, day) : { scheduledFor: day };
  return occurrenceAfter(base, previous, { ...when, repeat }, createdAt);
}

/** Whether somebody has chosen another day. */
const isChosen = ({ before, after }: Change): boolean =>
  before.fieldAt?.scheduledFor !== after.fieldAt?.scheduledFor;

/** The day that a task has in its series, or had there before somebody moved it with all that follow. */
function usualDayOf(change: Change): string {
  const { before, after } = change;
  const isMoved = after.status === 'open' && !after.movedDay && isChosen(change);
  return usualDay(isMoved ? before : after) ?? '';
}

/** The day in the series for which the sides have done a task. */
const dayOf = (turn: Turn): string =>
  turn.reduce((last, change) => (change && usualDayOf(change) > last ? usualDayOf(change) : last), '');

/** The tasks of a series from `first` on, after all that both sides have done. */
function doneAgain(
  base: PlanDocument,
  first: Task,
  courses: readonly [Course, Course],
  notes: MergeNotes,
): Task[] {
  const turns = pastTurns(courses).sort((one, other) => (dayOf(one) < dayOf(other) ? -1 : 1));
  const last: Turn = [];
  for (const [side, { open }] of courses.entries()) {
    if (!open) continue;
    // A late tick can have brought it to a later day.
    const knownDay = usualDay(open.after.movedDay ? open.after : open.before) ?? '';
    const over = turns.find((turn) => !turn[side] && dayOf(turn) >= knownDay);
    // The other side has done it for the day that it had before it was moved.
    if (over) over[side] = { ...open, after: onDayOf(open.after, open.before) };
    else last[side] = open;
  }
  // The last task has the day that somebody has chosen for it, or else the latest one that a side had reached.
  const chosen = last.flatMap((change) => (change && isChosen(change) ? change : []));
  const reached = courses.flatMap(({ open }) => open ?? []);
  const lastDay = (chosen.length > 0 ? chosen : reached).map(usualDayOf).sort().at(-1);

  // After the last of its days, a series only goes on if somebody has used its next task.
  const { repeat, seriesDone: doneFirst = 0 } = first;
  const isEnded = repeat?.count && doneFirst + turns.length >= repeat.count;
  const goesOn = last.some((change) => change && !(isEnded && isUntouchedNext(change.after, change.before)));
  const tasks: Task[] = [];
  for (const turn of goesOn ? [...turns, last] : turns) {
    const previous = tasks.at(-1);
    const [createdAt = ''] = turn.flatMap((change) => change?.after.createdAt ?? []).sort();
    const day = (turn === last ? lastDay : dayOf(turn)) || null;
    const made = previous ? madeAfter(base, previous, { ...previous, scheduledFor: day, createdAt }) : first;
    const task = mergeTurn(turn, withLateTimes(made, tasks, turn), notes);
    const doneBefore = doneFirst + tasks.length;
    const seriesDone = task.status === 'open' ? doneBefore : doneBefore + 1;
    tasks.push({ ...task, seriesId: seriesIdOf(first), seriesDone });
  }
  // Without an open task, it would end although its rule goes on.
  const end = goesOn ? undefined : tasks.at(-1);
  const next = end?.status === 'done' ? nextMade(base, end) : undefined;
  return next ? [...tasks, next] : tasks;
}

/** The tasks that are over on either side. Two are the same if they were done for the same day of the series. */
function pastTurns([mine, theirs]: readonly [Course, Course]): Turn[] {
  const turns = mine.past.map((change): Turn => [change]);
  for (const change of theirs.past) {
    const same = turns.find(([own, other]) => own && !other && usualDayOf(own) === usualDayOf(change));
    if (same) same[1] = change;
    else turns.push([undefined, change]);
  }
  return turns;
}

/** Makes the changes of both sides in a task of the merged series. */
function mergeTurn(turn: Turn, task: Task, notes: MergeNotes): Task {
  const merge = (...copies: [before: Task, one: Task, other: Task]) =>
    mergeRecordFromBase(...(copies as unknown as [Fields, Fields, Fields]), notes) as unknown as Task;
  const done = turn.find((change) => change?.after.status === 'done')?.after;
  const [one, other] = turn.map((change) => {
    if (!change) return undefined;
    const { sharedSeen, sharedTexts, ...after } = change.after;
    const isSame = after.id === task.id;
    // What one has skipped and the other has done is done.
    const { status, doneAt, releasedAt, releasedReason } =
      done && after.releasedReason === skippedReason ? done : after;
    const copy = { ...(isSame ? change.after : after), status, doneAt, releasedAt, releasedReason };
    return merge(change.before, copy, task);
  });
  return one && other ? merge(task, one, other) : (one ?? other ?? task);
}

/** A task with the times of what was changed in the one before it only after a side had made this one. */
function withLateTimes(task: Task, before: readonly Task[], turn: Turn): Task {
  const isLate = (field: string) =>
    isPassedOn(field) &&
    turn.some((change) => change && !alike(Object(change.before)[field], Object(task)[field]));
  const times = before.flatMap(({ fieldAt }) => Object.entries(fieldAt ?? {}));
  const late = times.filter(([field]) => isLate(field));
  return late.length > 0 ? { ...task, fieldAt: Object.fromEntries(late) } : task;
}

/** An open task on the day that it had before. */
function onDayOf(task: Task, { scheduledFor, deadline, movedDay }: Task): Task {
  if (task.scheduledFor === scheduledFor || !scheduledFor) return task;
  const { dayStart: _start, movedDay: _day, ...moved } = task;
  // A deadline that stayed when only the day was moved is still the usual one.
  const isUsual = task.deadline === deadline;
  return {
    ...{ ...moved, scheduledFor, scheduledStart: usualStart(task), ...(movedDay && { movedDay }) },
    ...(!isUsual && { deadline: occurrenceOn(task, scheduledFor).deadline ?? null }),
  };
}
