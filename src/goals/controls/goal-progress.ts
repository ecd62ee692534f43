/*
 * Turns the numeric progress of a goal into a bar with labelled ends, and adds a switch for
 * showing that bar on the list. The switch reads and writes the `goalbar` feature kept in the
 * store for this goal, so pressing it leaves the measure alone.
 */
import { withUnit } from '#foundation/text.ts';
import './goal-fields.css';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { goalMeasureProgress } from '#plan/goals/goal-measures.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The progress bar of a goal, with the choice to show it on the goal's list. Empty if the goal has no number. */
export function renderGoalProgressBar(store: PlanStore, goal: Goal): HTMLElement {
  const progress = goalMeasureProgress(goal);
  if (!progress) return makeDiv('');
  const { start, target, unit, pct, reached } = progress;
  // Rounded once for both the text and the bar, so they agree: 0.456 gives "46%" and a bar at
  // 0.46.
  const percent = Math.round(pct * 100);
  // Keeps at most two decimals, so 12.3456 is shown as 12.35.
  const endText = (value: number) => withUnit(Math.round(value * 100) / 100, unit);
  // With equal ends there is no distance to cover, so a prompt replaces the numbers.
  const ends =
    start === target
      ? ['Not set up yet', 'Give it a target and this fills in', '']
      : [endText(start), reached ? 'There' : `${percent}%`, endText(target)];

  const isShown = store.boardFeatures('goal', goal.id).has('goalbar');
  const flip = () => store.setBoardFeature('goal', goal.id, 'goalbar', !isShown);
  const choice = buildSwitchSelect({
    label: 'Show this bar on the list',
    on: isShown,
    flip,
    onWord: 'On the list: Yes',
    offWord: 'On the list: No',
    title: isShown
      ? 'This bar is on the list. Press to take it off — nothing about the goal changes.'
      : 'Put this bar on the list, where you will see it without opening its Settings.',
  });
  return makeDiv(
    'goal-progress',
    progressBar(percent / 100, reached ? 'var(--good)' : undefined),
    makeDiv(
      'goal-ends',
      ends.map((end) => makeSpan('', end)),
    ),
    makeDiv('goal-show', choice, makeSpan('', 'Show it on the list')),
  );
}
