import { foldSpaces, withoutTail } from '#foundation/text.ts';
import type { Task } from '#plan/document/task-types.ts';
import { impactOf } from './impact.ts';

/** Tasks that are one task written down several times. */
export interface TwinGroup {
  keep: Task;
  /** To be merged into the kept one. */
  drop: Task[];
}

// Kept with their source: every drawing after a change asks for all of them.
const plainTitles = new WeakMap<Task, { title: string; plain: string }>();

function plainTitle(task: Task): string {
  const { title } = task;
  const kept = plainTitles.get(task);
  if (kept?.title === title) return kept.plain;
  const plain = withoutTail(foldSpaces(title), '. ').toLowerCase();
  plainTitles.set(task, { title, plain });
  return plain;
}

/** Two tasks with the same key say the same in everything that a person would tell them apart by. */
function twinTaskKey(task: Task): string {
  return JSON.stringify([
    plainTitle(task),
    task.status,
    task.status === 'done' ? (task.doneAt ?? '').slice(0, 10) : '',
    task.scheduledFor ?? null,
    task.scheduledStart ?? null,
    task.deadline ?? null,
    task.listId ?? null,
    task.goalId ?? null,
    task.pillarId ?? null,
    task.repeat ? JSON.stringify(task.repeat) : null,
    (task.note ?? '').trim(),
    impactOf(task),
    Boolean(task.starred),
  ]);
}

/** The tasks that share their key with others, in groups. */
function sharing(tasks: readonly Task[], keyOf: (task: Task) => string): Task[][] {
  const firsts = new Map<string, Task>();
  const groups = new Map<string, Task[]>();
  for (const task of tasks) {
    const key = keyOf(task);
    const first = firsts.get(key);
    const group = groups.get(key);
    if (!first) firsts.set(key, task);
    else if (group) group.push(task);
    else groups.set(key, [first, task]);
  }
  return [...groups.values()];
}

const compare = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);

// Two devices or two syncs made a task each for one Google task: the one changed last says what holds.
function googleTwins(group: readonly Task[]): TwinGroup {
  const changedAt = (task: Task) => task.updatedAt ?? task.createdAt ?? '';
  const [keep, ...drop] = [...group].sort((a, b) => compare(changedAt(b), changedAt(a))) as [Task, ...Task[]];
  return { keep, drop };
}

function twinsByContents(group: readonly Task[]): TwinGroup {
  const oldestFirst = [...group].sort(
    (a, b) => compare(a.createdAt ?? '', b.createdAt ?? '') || compare(a.id, b.id),
  ) as [Task, ...Task[]];
  const keep = oldestFirst.find((task) => task.gtaskId) ?? oldestFirst[0];
  return { keep, drop: oldestFirst.filter((task) => task !== keep) };
}

// Most titles are there once, so that few tasks need a whole key. Which are not is known until a title changes, and that
// is seldom: this is asked for after every change.
let lastTitles: { tasks: readonly Task[]; titles: readonly string[]; alike: Task[][] } | undefined;

/** The tasks whose titles read the same, in groups. */
function alikeByTitle(tasks: readonly Task[]): Task[][] {
  const last = lastTitles;
  const isSame = ({ title }: Task, at: number) => last?.tasks[at] === tasks[at] && last?.titles[at] === title;
  if (last?.tasks.length === tasks.length && tasks.every(isSame)) return last.alike;
  const alike = sharing(tasks, plainTitle);
  lastTitles = { tasks: [...tasks], titles: tasks.map(({ title }) => title), alike };
  return alike;
}

/**
 * The tasks that are there more than once: linked to one Google task, or with the same contents.
 *
 * A task that the person keeps apart on purpose is no twin by its contents.
 */
export function findTwinTasks(tasks: readonly Task[]): TwinGroup[] {
  const isLive = (task: Task) => task.status !== 'released';
  const linked = tasks.filter((task) => task.gtaskId && isLive(task));
  const sameGoogleTask = sharing(linked, (task) => task.gtaskId ?? '');
  const settled = new Set(sameGoogleTask.flat());

  const others = alikeByTitle(tasks)
    .flat()
    .filter((task) => isLive(task) && !task.twinKept && !settled.has(task));
  const sameContents = sharing(others, twinTaskKey);
  return [...sameGoogleTask.map(googleTwins), ...sameContents.map(twinsByContents)];
}

/** Whether a dropped task has a Google task of its own, which has to go as well. */
export function twinHasOtherGoogleId({ keep }: Pick<TwinGroup, 'keep'>, dropped: Task): boolean {
  return Boolean(keep.gtaskId && dropped.gtaskId && keep.gtaskId !== dropped.gtaskId);
}
