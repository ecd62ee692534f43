import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  firstMatchingColumn,
  type HabitFacts,
  habitFitsColumnRule,
  laneRuleOf,
  ruleColumnsOf,
} from './column-rules.ts';
import { defaultLaneId, laneSlot, mainSlot } from './lanes.ts';

/** Whether things can be put into the lane by hand and then stay there. */
export function keepsWhatIsPutIn(lane: Lane): boolean {
  const rule = laneRuleOf(lane);
  return rule === null || rule === 'default';
}

/** Heading of the column of tasks that are in no column. */
export function unassignedLaneLabel(lanes: readonly Lane[]): string {
  return ruleColumnsOf(lanes).some((column) => column.rule !== 'done') ? "Doesn't fit" : 'No column';
}

/** Where things go that no rule column takes: the "default" column, else the first plain one. */
function leftoverLaneId(lanes: readonly Lane[]): string {
  const columns = lanes.filter((lane) => laneSlot(lane) === mainSlot);
  const lane =
    columns.find((each) => laneRuleOf(each) === 'default') ?? columns.find((each) => !laneRuleOf(each));
  return lane?.id ?? defaultLaneId(lanes);
}

/**
 * Makes a function that finds the lane in which a task is shown, given all lanes of the board. Make it once when there
 * are many tasks to place.
 */
export function taskLaneFinder(lanes: readonly Lane[], day: DayKey = todayKey()): (task: Task) => string {
  const pulling = ruleColumnsOf(lanes).filter((column) => column.rule !== 'done');
  const doneLane = lanes.find((lane) => lane.done);
  const laneById = new Map(lanes.map((lane) => [lane.id, lane]));
  const noLaneId = defaultLaneId(lanes);
  const leftoverId = leftoverLaneId(lanes);

  function ownLane(task: Task): Lane | undefined {
    // Earlier versions put done tasks into the done column, which could be that of another board.
    const own = [task.laneId, task.doneFromLaneId].map((id) => laneById.get(id ?? ''));
    return own.find((lane) => lane && !lane.done);
  }

  return (task) => {
    if (doneLane && task.status === 'done') return doneLane.id;
    const own = ownLane(task);
    if (pulling.length === 0) return own?.id ?? noLaneId;
    if (own && keepsWhatIsPutIn(own)) return own.id;
    return firstMatchingColumn(pulling, task, day)?.lane.id ?? leftoverId;
  };
}

/** The lane of a board in which a task shows, given all lanes of the board. */
export function laneOfTask(task: Task, lanes: readonly Lane[], day: DayKey = todayKey()): string {
  return taskLaneFinder(lanes, day)(task);
}

/** The lane of a board in which a habit shows, given all lanes of the board. */
export function laneOfHabit(habit: Pick<Habit, 'laneId'>, facts: HabitFacts, lanes: readonly Lane[]): string {
  const own = lanes.find((lane) => lane.id === habit.laneId);
  const pulling = ruleColumnsOf(lanes).filter((column) => column.rule !== 'done');
  if (pulling.length === 0) return own && laneRuleOf(own) !== 'done' ? own.id : defaultLaneId(lanes);
  if (own && keepsWhatIsPutIn(own)) return own.id;
  const fitting = pulling.find((column) => habitFitsColumnRule(column.rule, facts));
  return fitting?.lane.id ?? leftoverLaneId(lanes);
}

/** The column beside a board's groups that takes a habit out of them, if there is one. */
export function besideLaneOfHabit(
  habit: Pick<Habit, 'laneId'>,
  facts: HabitFacts,
  lanes: readonly Lane[],
): string | undefined {
  const beside = lanes.filter((lane) => laneSlot(lane) === mainSlot && lane.beside && !lane.done);
  const own = beside.find((lane) => lane.id === habit.laneId);
  if (own && keepsWhatIsPutIn(own)) return own.id;
  return ruleColumnsOf(beside).find((column) => habitFitsColumnRule(column.rule, facts))?.lane.id;
}
