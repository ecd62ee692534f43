/*
 * Works out a fraction from 0 to 1 and a caption for a progress block, from the plan and the
 * settings of the block. The exported function at the end is the entry: it takes a number set by
 * hand, a goal, a single list or, failing those, a choice of tasks. Both ways of counting tasks
 * share one rule for what counts, and no state is kept between calls.
 */
import { recordById } from '#foundation/records.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalMeasureProgress, measureFraction, measureNumberText } from '#plan/goals/goal-measures.ts';
import { taskInSpace } from '#plan/lists/spaces.ts';
import { isEmptyFilter, taskFilterTest, withDone } from '#plan/rules/task-filter.ts';
import { matchSearchFilters, parseSearchFilters } from '#plan/search/filter-tokens.ts';

/** How far along something is, from 0 to 1, with the words for it. */
export interface Progress {
  fraction: number;
  caption: string;
}

/**
 * Drops false, null, undefined and empty parts, so callers can pass a switched-off part as false
 * and no stray separator appears.
 */
const joined = (...parts: (string | false | null | undefined)[]) => parts.filter(Boolean).join(' · ');

function goalProgress(plan: PlanDocument, { goalId, showNumbers, showDate }: BlockConfig): Progress {
  const goal = recordById(plan.goals, String(goalId));
  if (!goal) return { fraction: 0, caption: 'Pick a goal in Block Settings.' };
  const measured = goalMeasureProgress(goal);
  // Without measured values this stays empty, and the caption falls back to the title of the goal.
  // The trim removes the space that an empty unit leaves.
  const numbers =
    measured &&
    [measured.start, measured.current, measured.target]
      .map((value) => `${measureNumberText(value)} ${measured.unit}`.trim())
      .join(' → ');
  const { targetDate } = goal;
  return {
    fraction: measureFraction(goal),
    caption: joined(
      showNumbers !== false && (numbers ?? goal.title),
      showDate !== false && targetDate && `by ${targetDate}`,
    ),
  };
}

function doneShare(tasks: readonly Task[]): { total: number; done: number; fraction: number } {
  // Tasks with another status count in neither number: one done, one open and one released task
  // give 1 of 2.
  const counted = tasks.filter(({ status }) => status === 'open' || status === 'done');
  const done = counted.filter(({ status }) => status === 'done').length;
  // The check for an empty choice gives 0, where 0 / 0 would be NaN.
  return { total: counted.length, done, fraction: counted.length ? done / counted.length : 0 };
}

function listProgress(plan: PlanDocument, { listId, showNumbers, showDate }: BlockConfig): Progress {
  const { total, done, fraction } = doneShare(plan.tasks.filter((task) => task.listId === listId));
  // The list itself is needed only for its date. The share comes from the tasks that carry its id.
  const list = recordById(plan.lists, String(listId));
  const date = list?.deadline || list?.targetDate;
  const numbers = total ? `${done} of ${total} done` : 'No tasks yet';
  return {
    fraction,
    caption: joined(showNumbers !== false && numbers, showDate !== false && date && `by ${date}`),
  };
}

/**
 * The tasks that a progress block counts: those of its saved filter, else of its lens, else of its page. They are those
 * of the current space, unless their lists are named.
 */
function countedTasks(
  plan: PlanDocument,
  { filterId, lens }: BlockConfig,
  pageLens: TaskLens | undefined,
): readonly Task[] {
  if (filterId) {
    const saved = recordById(plan.filters, String(filterId));
    if (!saved) return plan.tasks;
    const filters = parseSearchFilters(plan, saved.query);
    return plan.tasks.filter((task) => matchSearchFilters(plan, task, filters));
  }
  // The lens of the page counts only when the block has none of its own; the two are not combined
  // here.
  const wanted = isEmptyFilter(lens as TaskLens) ? pageLens : (lens as TaskLens);
  const tasks = wanted?.lists?.length ? plan.tasks : plan.tasks.filter((task) => taskInSpace(plan, task));
  // Finished tasks must pass the filter too. Otherwise a list with one done and one open task
  // would give 0 of 1 instead of 1 of 2.
  return !wanted || isEmptyFilter(wanted) ? tasks : tasks.filter(taskFilterTest(plan, withDone(wanted)));
}

/** The progress that a progress block shows. */
export function progressOfBlock(
  plan: PlanDocument,
  config: BlockConfig,
  pageLens: TaskLens | undefined,
): Progress {
  const { source, value, listId, showNumbers } = config;
  if (source === 'manual') {
    // A missing value or one that is not a number becomes 0, and 150 is cut to 100, which gives 1.
    return { fraction: Math.min(100, Math.max(0, Number(value) || 0)) / 100, caption: '' };
  }
  if (source === 'goal' || source === 'vision') return goalProgress(plan, config);
  // A list id wins over a saved filter and a lens, which are then not looked at.
  if (listId) return listProgress(plan, config);
  const { total, done, fraction } = doneShare(countedTasks(plan, config, pageLens));
  if (showNumbers === false) return { fraction, caption: '' };
  const noun = total === 1 ? 'task' : 'tasks';
  return { fraction, caption: total ? `${done} of ${total} ${noun} done` : 'No tasks yet' };
}
