import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import { groupBy } from '#foundation/grouping.ts';
import type { GtaskSnapshot, Task, TaskStatus } from '#plan/document/task-types.ts';
import { mergePlainTexts, mergeWritten } from '#plan/sync/merge-texts.ts';
import {
  type GooglePush,
  type GoogleTask,
  googlePushItem,
  gtaskChangedLocally,
  gtaskComparedFields,
  gtaskDueDay,
  gtaskFieldsOfGoogle,
  gtaskFieldsOfTask,
  isGtaskCompleted,
  normalizeTitle,
  sameGtask,
  taskToGooglePush,
  titleMatchKey,
  unlinkedTaskToPush,
} from './google-tasks-fields.ts';

/** What Google changes in a task. A field is only changed if the task still has the value that it has in `was`. */
export interface GtaskLocalChange {
  id: string;
  /** The task when the sync was planned. */
  was: GtaskSnapshot;
  title?: string;
  note?: string;
  scheduledFor?: DayKey | null;
  status?: TaskStatus;
  /** When it was done in Google. */
  doneAt?: IsoTime | undefined;
  gtaskId?: string;
  gtaskSeen: IsoTime | null;
  gtaskBase: GtaskSnapshot;
}

/** Whether Google changes something in a task that the person sees, or links the task. */
export function changesTask({ title, note, scheduledFor, status, gtaskId }: GtaskLocalChange): boolean {
  return [title, note, scheduledFor, status, gtaskId].some((value) => value !== undefined);
}

/** A task to add to the plan because it was added in Google. */
export interface GtaskAdoption {
  gtask: GoogleTask;
  title: string;
  note: string;
  scheduledFor: DayKey | null;
  done: boolean;
}

/** A Google task that says the same as a task here which already has another Google task. */
export interface GtaskCopy {
  /** The id of the Google task. */
  id: string;
  /** The id of the task here. */
  task: string;
}

/** Everything that one sync changes, on the board and in its Google list. */
export interface GtaskPlan {
  local: GtaskLocalChange[];
  push: GooglePush[];
  adopt: GtaskAdoption[];
  /** Ids of tasks whose Google task was deleted. */
  release: string[];
  /** Titles that were changed on both sides. Google's title is kept. */
  clashes: { id: string; field: 'title'; mine: string; theirs: string }[];
  /** Ids of Google tasks to delete. */
  drop: string[];
  copies?: GtaskCopy[];
}

/** The ids of the Google tasks for which no task may be made. */
export interface KnownGtaskIds {
  /** Those whose removal may be sent now. */
  gone: ReadonlySet<string>;
  /** Those that already have a task, or that are waiting to be removed. */
  known: ReadonlySet<string>;
}

const untitled = 'Untitled';
const titleOf = ({ title }: GoogleTask) => title?.trim() || untitled;
const titleAndDay = (title: string, day: DayKey | null) => `${normalizeTitle(title)}|${day ?? ''}`;

/** The open tasks that are linked to one of some Google tasks, by title and day. */
function openByTitleAndDay(tasks: readonly Task[], googleIds: ReadonlySet<string>): Map<string, Task> {
  return new Map(
    tasks
      .filter((task) => task.status === 'open' && task.gtaskId && googleIds.has(task.gtaskId))
      .map((task) => [titleAndDay(task.title, task.scheduledFor), task]),
  );
}

const idsOf = (googleTasks: readonly GoogleTask[]) => new Set(googleTasks.map(({ id }) => id));

/**
 * Decides, field by field, which value is kept for a board and its Google list.
 *
 * If only one side has changed a field, the other side gets its value. If both have changed it, Google's value is kept;
 * of the notes, what both have written. If it is not known what both sides last agreed on, the later change wins.
 * `googleTasks` is the whole list, or what has changed in it since `since`, the time of the last sync.
 */
export function planGoogleTasksSync(
  tasks: readonly Task[],
  googleTasks: readonly GoogleTask[],
  since: IsoTime | null,
  { gone, known }: KnownGtaskIds,
): GtaskPlan {
  const plan: GtaskPlan = { local: [], push: [], adopt: [], release: [], clashes: [], drop: [] };
  const byGoogleId = new Map(tasks.flatMap((task) => (task.gtaskId ? [[task.gtaskId, task]] : [])));
  const handled = new Set<Task>();
  const placeNewcomer = newcomerPlacer(plan, tasks, googleTasks, since);
  for (const google of googleTasks) {
    const task = byGoogleId.get(google.id);
    if (task) {
      handled.add(task);
      if (google.deleted) plan.release.push(task.id);
      else mergeTask(plan, task, google, since);
    } else if (google.deleted) continue;
    else if (gone.has(google.id)) plan.drop.push(google.id);
    else if (!known.has(google.id)) {
      const partner = placeNewcomer(google);
      if (partner) handled.add(partner);
    }
  }
  for (const task of tasks) {
    if (handled.has(task) || task.status === 'released') continue;
    const waits = task.gtaskId ? gtaskChangedLocally(task, since, true) : unlinkedTaskToPush(task, since);
    if (waits) plan.push.push(taskToGooglePush(task));
  }
  return plan;
}

/**
 * Returns a function that finds a place for a Google task that is new here, and returns the task that it was paired
 * with.
 */
function newcomerPlacer(
  plan: GtaskPlan,
  tasks: readonly Task[],
  googleTasks: readonly GoogleTask[],
  since: IsoTime | null,
): (google: GoogleTask) => Task | undefined {
  const unlinked = groupBy(
    tasks.filter((task) => !task.gtaskId && task.status !== 'released'),
    (task) => titleMatchKey(task.title, task.status === 'done'),
  );
  const linked = openByTitleAndDay(tasks, idsOf(googleTasks.filter((google) => !google.deleted)));
  const repeating = new Map(
    tasks
      .filter((task) => task.gtaskId && task.repeat && task.status === 'open')
      .map((task) => [normalizeTitle(task.title), task]),
  );
  return (google) => {
    const title = titleOf(google);
    const done = isGtaskCompleted(google);
    const due = gtaskDueDay(google.due);
    const partner = unlinked.get(titleMatchKey(title, done))?.shift();
    if (partner) {
      pair(plan, partner, google);
      return partner;
    }
    // A task that was done in Google long ago is not taken in.
    if (done && !(since && (google.updated ?? '') > since)) return undefined;
    const original = done
      ? undefined
      : (linked.get(titleAndDay(title, due)) ?? repeating.get(normalizeTitle(title)));
    if (original) {
      plan.copies ??= [];
      plan.copies.push({ id: google.id, task: original.id });
    } else {
      plan.adopt.push({ gtask: google, title, note: google.notes ?? '', scheduledFor: due, done });
    }
    return undefined;
  };
}

/**
 * Links a task to a Google task with the same title. It takes from there what it lacks, and the notes of both are kept.
 * If it is open, Google gets the result. Otherwise, a later change there would bring its old notes and day here.
 */
function pair(plan: GtaskPlan, task: Task, google: GoogleTask): void {
  const was = gtaskFieldsOfTask(task);
  const { notes, due } = gtaskFieldsOfGoogle(google, task);
  const both = { ...was, notes: mergePlainTexts('', was.notes, notes, true), due: was.due ?? due };
  const gtaskBase = was.done ? both : { ...was, notes, due };
  plan.local.push({
    id: task.id,
    was,
    gtaskId: google.id,
    gtaskSeen: google.updated ?? null,
    gtaskBase,
    ...(both.notes !== was.notes && { note: both.notes }),
    ...(both.due !== was.due && { scheduledFor: both.due }),
  });
  if (!sameGtask(both, gtaskBase)) plan.push.push(googlePushItem({ ...task, gtaskId: google.id }, both));
}

function changedInGoogle(task: Task, { updated }: GoogleTask, since: IsoTime | null): boolean {
  const seen = task.gtaskSeen ?? since;
  return !updated || !seen || updated > seen;
}

function mergeTask(plan: GtaskPlan, task: Task, google: GoogleTask, since: IsoTime | null): void {
  const released = task.status === 'released';
  const changedHere = gtaskChangedLocally(task, since, false);
  if (!changedInGoogle(task, google, since)) {
    if (changedHere && !released) plan.push.push(taskToGooglePush(task));
    return;
  }

  const mine = gtaskFieldsOfTask(task);
  const theirs = gtaskFieldsOfGoogle(google, task);
  const base = task.gtaskBase;
  const takes = (field: (typeof gtaskComparedFields)[number]): boolean => {
    // The next occurrence already exists, so the task can't be reopened.
    if (field === 'done' && task.repeat && mine.done) return false;
    if (!changedHere) return true;
    // If Google has a value from here, it is not a change made there, even if the answer to that write was lost.
    if (base) return theirs[field] !== base[field] && theirs[field] !== base.sent?.[field];
    return !task.updatedAt || (google.updated ?? '') >= task.updatedAt;
  };
  const different = gtaskComparedFields.filter(
    (field) => mine[field] !== theirs[field] && !(field === 'done' && released),
  );
  const taken = new Set(different.filter(takes));
  const merged = { ...mine };
  for (const field of taken) Object.assign(merged, { [field]: theirs[field] });
  if (base && taken.has('notes')) {
    // An answer that was lost may have been about a later text than the agreed one.
    const isOlder = base.sent !== undefined;
    merged.notes = mergeWritten('note', base.notes, mine.notes, theirs.notes, isOlder) ?? theirs.notes;
  }

  plan.local.push({
    id: task.id,
    was: mine,
    gtaskSeen: google.updated ?? null,
    gtaskBase: theirs,
    ...(taken.has('title') && { title: theirs.title }),
    ...(taken.has('notes') && { note: merged.notes }),
    ...(taken.has('due') && { scheduledFor: theirs.due }),
    ...(taken.has('done') &&
      (theirs.done ? { status: 'done', doneAt: google.completed } : { status: 'open' })),
  });
  const isUnheard = mine.title !== base?.title && mine.title !== base?.sent?.title;
  if (taken.has('title') && changedHere && isUnheard) {
    plan.clashes.push({ id: task.id, field: 'title', mine: mine.title, theirs: theirs.title });
  }
  if (!released && !sameGtask(merged, theirs)) plan.push.push(googlePushItem(task, merged));
}

/** The open tasks of a whole Google list that say the same as a task here which already has another Google task. */
export function findGoogleTaskCopies(
  tasks: readonly Task[],
  googleTasks: readonly GoogleTask[],
  skip: ReadonlySet<string>,
): GtaskCopy[] {
  const live = googleTasks.filter((google) => !google.deleted && !isGtaskCompleted(google));
  const originals = openByTitleAndDay(tasks, idsOf(live));
  const linked = new Set(tasks.map((task) => task.gtaskId));
  return live.flatMap((google) => {
    if (linked.has(google.id) || skip.has(google.id)) return [];
    const original = originals.get(titleAndDay(titleOf(google), gtaskDueDay(google.due)));
    return original ? [{ id: google.id, task: original.id }] : [];
  });
}
