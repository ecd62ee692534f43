/*
 * Sorts the tasks of a block and puts them under headings. Sorting picks a value per task and
 * compares those values, with separate paths for days and titles. Grouping asks for the headings
 * of each task, collects tasks by heading key and then orders the groups. Tasks that lack a value
 * share one reserved key in both parts, which is meant to come after the real ones.
 */
import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupByEach } from '#foundation/grouping.ts';
import { compareKeys, compareNames, sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  goalOfTask,
  pillarById,
  pillarsOfTask,
  projectOfTask,
  resolveTaskPillar,
} from '#plan/goals/pillars.ts';
import { impactRank } from '#plan/tasks/impact.ts';
import { type Quadrant, quadrantIds, quadrantLabels, quadrantOf } from '#plan/tasks/quadrants.ts';
import { taskKind, taskServes, taskStage, taskStages } from '#plan/tasks/task-queries.ts';

/** What a task's hours serve, as a heading. */
export const serveLabels = {
  advancing: 'Advancing a goal',
  upkeep: 'Upkeep',
  unsorted: 'Not filed yet',
} as const;

/** Kinds of task, as headings. */
export const kindGroupLabels = { action: 'Actions', waiting: 'Waiting on someone' } as const;

/** Place of a quadrant in the order of attention. */
export function quadrantRank(quadrant: Quadrant): number {
  return quadrantIds.indexOf(quadrant);
}

/** Tasks under one heading of a block. */
export interface LensGroup {
  /**
   * Identifies and orders the group: an id, a day, a tag or a fixed word, depending on the
   * grouping.
   */
  key: string;
  label: string;
  tasks: Task[];
}

// Sorts after every day and every id.
const noKey = '~';

/**
 * One sort yields either texts or numbers, not a mix; that is why a missing pillar or goal becomes
 * the text `noKey`.
 */
function sortKey(plan: PlanDocument, sort: string, day: DayKey): (task: Task) => string | number {
  switch (sort) {
    case 'added':
      return (task) => task.createdAt;
    case 'size':
      return (task) => task.estimateMin;
    case 'quadrant':
      return (task) => quadrantRank(quadrantOf(plan, task, day));
    case 'priority':
      return impactRank;
    case 'pillar':
      return (task) => resolveTaskPillar(plan, task) ?? noKey;
    case 'goal':
      return (task) => goalOfTask(plan, task) ?? noKey;
    // Also reached by a sort name that is not known. Tasks without an order count as 0.
    default:
      return (task) => task.order ?? 0;
  }
}

/** The tasks of a block in one of its orders; tasks without a day go last by day, whichever way it runs. */
export function sortLensTasks(
  plan: PlanDocument,
  tasks: readonly Task[],
  sort = 'manual',
  descending = false,
  day: DayKey = todayKey(),
): Task[] {
  // Applied to the result of comparing rather than by reversing the list, so the undated tasks can
  // stay out of it.
  const sign = descending ? -1 : 1;
  if (sort === 'due') {
    const dated = tasks.filter((task) => task.scheduledFor);
    const byDay = sortedBy(
      dated,
      (task) => task.scheduledFor ?? '',
      (a, b) => sign * compareKeys(a, b),
    );
    // Undated tasks keep the order in which they came in.
    return [...byDay, ...tasks.filter((task) => !task.scheduledFor)];
  }
  if (sort === 'title') {
    return sortedBy(
      tasks,
      (task) => task.title,
      (a, b) => sign * compareNames(a, b),
    );
  }
  // The sign covers `noKey` as well, so a descending sort by pillar or goal brings the tasks
  // without one to the front, unlike the sort by day.
  return sortedBy(tasks, sortKey(plan, sort, day), (a, b) => sign * compareKeys(a, b));
}

type Heading = readonly [key: string, label: string];

/** Headings a task stands under; none for a grouping that is not known. */
function headingsOf(plan: PlanDocument, task: Task, grouping: string, day: DayKey): readonly Heading[] {
  // Makes a single heading: the record's id and name, or the shared `noKey` with the words for a
  // missing one.
  const named = (
    record: { id: string } | undefined | null,
    name: string | undefined,
    missing: string,
  ): Heading[] => [record ? [record.id, name ?? ''] : [noKey, missing]];
  switch (grouping) {
    case 'none':
      return [['all', '']];
    case 'day':
      return [task.scheduledFor ? [task.scheduledFor, task.scheduledFor] : [noKey, 'No date']];
    case 'pillar': {
      // Ids without a pillar record drop out here; only if none is left does the task go under "No
      // pillar".
      const pillars = pillarsOfTask(plan, task).flatMap((id) => pillarById(plan, id) ?? []);
      return pillars.length ? pillars.map(({ id, name }) => [id, name]) : [[noKey, 'No pillar']];
    }
    case 'goal': {
      const goal = recordById(plan.goals, goalOfTask(plan, task));
      return named(goal, goal?.title, 'No goal');
    }
    case 'project': {
      const project = projectOfTask(plan, task);
      return named(project, project?.title, 'No project');
    }
    case 'list': {
      const list = recordById(plan.lists, task.listId);
      return named(list, list?.name, 'No list');
    }
    case 'status': {
      const stage = taskStage(plan, task);
      return named(stage, stage?.label, 'No status');
    }
    case 'tag':
      return task.tags?.length ? task.tags.map((tag) => [tag, tag]) : [[noKey, 'Untagged']];
    case 'quadrant': {
      const quadrant = quadrantOf(plan, task, day);
      return [[quadrant, quadrantLabels[quadrant]]];
    }
    case 'role': {
      const role = taskServes(plan, task);
      return [[role, serveLabels[role]]];
    }
    case 'type':
    case 'kind': {
      const kind = taskKind(task);
      return [[kind, kindGroupLabels[kind]]];
    }
    default:
      return [];
  }
}

/** The tasks of a block under headings; a task with two tags or pillars stands under both. */
export function groupLensTasks(
  plan: PlanDocument,
  tasks: readonly Task[],
  grouping = 'none',
  day: DayKey = todayKey(),
): LensGroup[] {
  if (grouping === 'none') return [{ key: 'all', label: '', tasks: [...tasks] }];
  // Grouping hands back keys only, so the labels are noted on the side while it runs and read once
  // it is done.
  const labels = new Map<string, string>();
  const byKey = groupByEach(tasks, (task) =>
    headingsOf(plan, task, grouping, day).map(([key, label]) => {
      labels.set(key, label);
      return key;
    }),
  );
  const groups = [...byKey].map(([key, held]) => ({ key, label: labels.get(key) ?? '', tasks: held }));
  // Only stages have an order of their own. For other groupings the list stays empty, so each real
  // key gets place -1 and the comparison of keys decides.
  const stages = grouping === 'status' ? taskStages(plan).map((stage) => stage.id) : [];
  // With stages "open" and "done", their groups get places 0 and 1, and the group without a status
  // gets infinity and goes last.
  const placeOf = (key: string): number => (key === noKey ? Number.POSITIVE_INFINITY : stages.indexOf(key));
  return groups.sort((a, b) => compareKeys(placeOf(a.key), placeOf(b.key)) || compareKeys(a.key, b.key));
}
