/*
 * Builds the block that shows how far a goal has come, shaped by the kind of its measure. Quantity
 * and state measures get start, current and target figures with a bar, criteria get a count with a
 * bar, and a binary goal that is not achieved gets a button. The press of that button runs through
 * `noteProgress`, which makes the move and the stored day one undo step.
 */
import './goal-measure.css';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import { measureFraction } from '#plan/goals/goal-measures.ts';
import { measureMovement } from '#plan/goals/measure-log.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { measuredText, measureFigure, renderNowFigure } from './current-value.ts';
import { noteProgress } from './reach-goal.ts';

/**
 * Returns undefined for binary and criteria measures. The check also narrows the type, so `start`
 * and `target` can be read below.
 */
function figures(store: PlanStore, goal: Goal) {
  const { measure } = goal;
  if (measure.kind !== 'quantity' && measure.kind !== 'state') return undefined;
  // A function, because a DOM node has one place in the tree: a single shared arrow would move to
  // the second gap and leave the first empty.
  const arrow = () => buildElement('span', { class: 'gm-arrow', 'aria-hidden': 'true' }, '→');
  return [
    measure.kind === 'state' && buildElement('p', { class: 'gm-question' }, measure.question),
    makeDiv(
      'gm-figures',
      measureFigure('Start', measuredText(measure, measure.start)),
      arrow(),
      renderNowFigure(store, goal, measure),
      arrow(),
      measureFigure('Target', measuredText(measure, measure.target)),
    ),
    progressBar(measureFraction(goal)),
  ];
}

/** The start, the current value and the target of a goal, with the controls to update its progress. */
export function renderGoalMeasure(goal: Goal, { store }: { store: PlanStore }): HTMLElement {
  const { id, measure } = goal;
  const achieve = () =>
    noteProgress(store, id, 'Marked the goal achieved', () => store.moveGoal(id, 'achieved'));
  const isOpen = measure.kind === 'binary' && goalCategory(goal) !== 'achieved';
  const criteria = measure.kind === 'criteria' ? measure.criteria : [];
  // With 2 of 3 met the bar gets 2/3. For an empty list the divisor below becomes 1, so it gets 0
  // instead of NaN.
  const met = criteria.filter((criterion) => criterion.met).length;
  const movement = measureMovement(goal);
  return makeDiv(
    'gm',
    figures(store, goal),
    isOpen && makeButton('mini-btn', achieve, 'Mark achieved'),
    measure.kind === 'criteria' && [
      buildElement('p', { class: 'gm-question' }, measure.question),
      makeSpan('gm-met', `${met} of ${criteria.length} met`),
      progressBar(met / (criteria.length || 1)),
    ],
    movement && makeDiv('gm-movement', movement),
  );
}
