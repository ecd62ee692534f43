import './criteria-ticks.css';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { CriteriaMeasure, Goal } from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { noteProgress } from './reach-goal.ts';

type Criteria = CriteriaMeasure['criteria'];

/** Whether there are criteria, and all of them are met. */
export function areAllMet(criteria: Criteria): boolean {
  return criteria.length > 0 && criteria.every(({ met }) => met);
}

/** The criteria of a goal, each with a button that ticks it. */
export function criteriaTicks(store: PlanStore, { id }: Goal, criteria: Criteria): HTMLElement[] {
  return criteria.map(({ id: criterionId, text, met }) => {
    const toggle = () =>
      store.batch(met ? 'Took a tick off' : 'Ticked what is true', () =>
        store.toggleCriterion(id, criterionId),
      );
    const button = makeButton(
      met ? 'goal-truth on' : 'goal-truth',
      toggle,
      makeSpan('goal-truth-tick', met && '✓'),
      text,
    );
    button.title = met ? 'Tick it back off if it stopped being true.' : 'Is this true yet?';
    button.ariaPressed = String(met);
    return button;
  });
}

/**
 * The question whether the goal feels achieved, with "Yes" and "Not yet". If all criteria are met, "Yes" marks the goal
 * as achieved.
 */
export function feltAnswers(
  store: PlanStore,
  { id }: Goal,
  { criteria, feltMet }: Pick<CriteriaMeasure, 'criteria' | 'feltMet'>,
): HTMLElement {
  const answer = (label: string, value: boolean) => {
    const isOn = feltMet === value;
    const say = () =>
      noteProgress(store, id, 'Answered whether it feels true', () =>
        store.setFeltMet(id, isOn ? null : value),
      );
    const button = makeButton(isOn ? 'mini-btn on' : 'mini-btn', say, label);
    button.ariaPressed = String(isOn);
    return button;
  };
  return makeDiv(
    'goal-felt',
    makeSpan('', areAllMet(criteria) ? 'All of it is true. Does it feel true?' : 'Does it feel true yet?'),
    answer('Yes', true),
    answer('Not yet', false),
  );
}
