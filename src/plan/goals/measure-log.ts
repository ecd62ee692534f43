import type { Goal, GoalMeasure, MeasureLogEntry } from '#plan/document/goal-types.ts';
import { measureCurrent, measureNumberText, measureStart, withoutDust } from './goal-measures.ts';

/** How many logged values a goal keeps: one a day for more than eight years. */
export const logLimit = 3000;

/**
 * Adapts a goal to a new start of its measure. If nothing has been logged and the current value was the old start, it
 * moves to the new one. If the first logged value was the old start, that value moves instead.
 */
export function moveStart(goal: Goal, before: GoalMeasure): void {
  const { measure, measureLog = [] } = goal;
  const [was, start] = [measureStart(before), measureStart(measure)];
  if (before.kind !== measure.kind || was === undefined || start === undefined || was === start) return;
  const other = measureLog.findLastIndex(({ kind }) => (kind ?? measure.kind) !== measure.kind);
  const first = measureLog[other + 1];
  if (first?.value === was) {
    goal.measureLog = measureLog.with(other + 1, { ...first, value: start });
  } else if (!first && measureCurrent(measure) === was && measureCurrent(before) === was) {
    goal.measure = { ...measure, current: start } as GoalMeasure;
  }
}

/**
 * Logs the value of a goal when it has changed. A change of the measure's kind or start is not progress, so nothing is
 * logged then.
 */
export function logMeasure(goal: Goal, before: GoalMeasure): void {
  const { measure } = goal;
  const from = measureCurrent(before);
  const to = measureCurrent(measure);
  if (from === undefined || to === undefined || from === to) return;
  const start = measureStart(measure);
  if (before.kind !== measure.kind || measureStart(before) !== start) return;

  const entry = (value: number, at: number): MeasureLogEntry => ({
    at: new Date(at).toISOString(),
    value,
    kind: measure.kind,
    ...(measure.kind === 'quantity' && { unit: measure.unit }),
  });
  const now = Date.now();
  // A new log begins with the value before this change, unless the goal is only being set to its start.
  const stood = to === start ? [] : [entry(from, now - 1000)];
  const log = goal.measureLog?.length ? goal.measureLog : stood;
  goal.measureLog = [...log, entry(to, now)].slice(-logLimit);
}

/**
 * How the value has moved since the goal got its present kind of measure, in a sentence; empty with fewer than two
 * values.
 */
export function measureMovement({ measure, measureLog = [] }: Pick<Goal, 'measure' | 'measureLog'>): string {
  const before = measureLog.findLastIndex(({ kind }) => (kind ?? measure.kind) !== measure.kind);
  const values = measureLog.slice(before + 1).map(({ value }) => value);
  const [first, last] = [values[0], values.at(-1)];
  if (values.length < 2 || first === undefined || last === undefined) return '';
  const change = withoutDust(last - first);
  if (change === 0) return `Recorded ${values.length} times and back where it started.`;
  const figure = `${change > 0 ? '+' : ''}${measureNumberText(change)}`;
  return `Moved ${figure} across ${values.length} recordings.`;
}
