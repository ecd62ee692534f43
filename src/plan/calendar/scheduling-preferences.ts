import type { BoardRef } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { LegacySchedule } from '#plan/document/settings-types.ts';
import type { SchedulingPreference, Task } from '#plan/document/task-types.ts';
import { resolveTaskPillar } from '#plan/goals/pillars.ts';
import { habitRoot, pillarOfHabit } from '#plan/habits/habit-owners.ts';
import { boardRecord, rootOfTask } from '#plan/lists/board-reads.ts';

/** A preference that applies to everything on a board, of a pillar or with a tag, or to everything. */
export type SchedulingRule = NonNullable<LegacySchedule['rules']>[number];

/** A task or habit that is to be scheduled. */
export type SchedulableItem = { kind: 'task'; task: Task } | { kind: 'habit'; habit: Habit };

/** Whether a window of a preference contains any time. */
export function holdsTime({ days, from, to }: SchedulingPreference['windows'][number]): boolean {
  return days.length > 0 && from !== to;
}

/** Whether a stored preference contains any time. */
export function isUsablePreference<T extends SchedulingPreference>(
  preference: T | null | undefined,
): preference is T {
  return preference?.windows?.some(holdsTime) === true;
}

const openTime: Readonly<SchedulingPreference> = {
  windows: [{ days: [0, 1, 2, 3, 4, 5, 6], from: '00:00', to: '24:00', rank: 'ok' }],
  strict: true,
};

/**
 * The general scheduling hours and rules of the plan. The hours are always the whole day, because the Do not schedule
 * zone limits them.
 */
export function generalSchedule(plan: PlanDocument): Required<LegacySchedule> {
  return { dayFrom: '00:00', dayTo: '24:00', blocked: [], rules: plan.settings.schedule?.rules ?? [] };
}

/** When something is preferably scheduled, and in words where that was set. */
export function resolveSchedulingPreference(
  plan: PlanDocument,
  item: SchedulableItem,
): { pref: SchedulingPreference; from: string } {
  const record = item.kind === 'task' ? item.task : item.habit;
  if (isUsablePreference(record.schedPref)) return { pref: record.schedPref, from: `this ${item.kind}` };

  const root = item.kind === 'task' ? rootOfTask(plan, item.task) : boardOfHabit(item.habit);
  const board = boardRecord(plan, root);
  if (root && isUsablePreference(board?.schedPref)) {
    return { pref: board.schedPref, from: `the ${boardName(plan, root)} list` };
  }

  const pillarId =
    item.kind === 'task' ? resolveTaskPillar(plan, item.task) : pillarOfHabit(plan, item.habit);
  const rules = generalSchedule(plan).rules.filter((rule) => isUsablePreference(rule));
  const ruleFor = (kind: string, applies: (id: string) => boolean) =>
    rules.find(({ appliesTo }) => appliesTo?.kind === kind && applies(appliesTo.id));
  const rule =
    ruleFor('board', (id) => id === root?.id) ??
    ruleFor('pillar', (id) => id === pillarId) ??
    ruleFor('tag', (id) => record.tags?.includes(id) === true) ??
    rules.find(({ appliesTo }) => !appliesTo);
  if (rule) return { pref: rule, from: `your “${rule.label || 'general'}” rule` };

  return { pref: openTime, from: 'your open time' };
}

function boardOfHabit(habit: Habit): BoardRef | undefined {
  const { kind, id } = habitRoot(habit);
  return kind === 'goal' || kind === 'project' ? { kind, id } : undefined;
}

function boardName(plan: PlanDocument, { kind, id }: BoardRef): string | undefined {
  if (kind === 'list') return recordById(plan.lists, id)?.name;
  return recordById<{ id: string; title: string }>(kind === 'goal' ? plan.goals : plan.projects, id)?.title;
}
