import { focusFieldOpener, opensAddField } from '#boards/add-field.ts';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { withUnit } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { onFieldLeft } from '#foundation/ui/fields.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import type { Goal, QuantityMeasure, StateMeasure } from '#plan/document/goal-types.ts';
import { heldRating, withoutDust } from '#plan/goals/goal-measures.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { noteProgress } from './reach-goal.ts';

/** The id of the goal whose current value is being edited. */
const loggingGoalId = new Signal<string | undefined>(undefined);

const placeOf = (goalId: string) => `value:${goalId}`;

/** A number of a measure, with its label. */
export function measureFigure(name: string, value: string): HTMLElement {
  return makeDiv('gm-figure', makeSpan('gm-name', name), makeSpan('gm-value', value));
}

/** A value with its unit. */
export function measuredText(measure: QuantityMeasure | StateMeasure, value: number): string {
  const figure = withoutDust(value);
  return measure.kind === 'state' ? `${figure}/5` : withUnit(figure, measure.unit);
}

/** The field for the current value. */
function valueField(store: PlanStore, { id }: Goal, measure: QuantityMeasure | StateMeasure): HTMLElement {
  const isRating = measure.kind === 'state';
  // Enter finishes the edit and removes the field, which then also fires `blur`.
  let isOver = false;
  const finish = (isSaved: boolean, isLeftByKey: boolean) => {
    if (isOver) return;
    isOver = true;
    loggingGoalId.value = undefined;
    const typed = field.valueAsNumber;
    const value = isRating ? heldRating(typed) : typed;
    if (isSaved && Number.isFinite(typed) && value !== withoutDust(measure.current)) {
      noteProgress(store, id, 'Noted progress', () => store.setGoalCurrent(id, value));
    }
    if (isLeftByKey) focusFieldOpener(placeOf(id));
  };
  const field = buildElement('input', {
    class: 'cmp-input goal-figure',
    type: 'number',
    step: isRating ? 1 : 'any',
    min: isRating && 1,
    max: isRating && 5,
    value: String(withoutDust(measure.current)),
    'aria-label': 'Where you are now',
    onKeyDown: (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      event.stopPropagation();
      finish(true, true);
    },
  });
  onFieldLeft(field, () => finish(true, false));
  takeEscape(field, () => {
    finish(false, true);
    return true;
  });
  // The field isn't on the page yet.
  queueMicrotask(() => {
    field.focus();
    field.select();
  });
  return makeDiv(
    'gm-figure is-open',
    makeSpan('gm-name', 'Now'),
    makeDiv('gm-typing', field, !isRating && measure.unit && makeSpan('gm-unit', measure.unit)),
  );
}

/** The current value of a goal, as a button that turns into a field. */
export function renderNowFigure(
  store: PlanStore,
  goal: Goal,
  measure: QuantityMeasure | StateMeasure,
): HTMLElement {
  if (loggingGoalId.value === goal.id) return valueField(store, goal, measure);
  const last = goal.measureLog?.at(-1);
  const open = () => {
    loggingGoalId.value = goal.id;
  };
  const button = makeButton(
    'gm-figure gm-now',
    open,
    makeSpan('gm-name', 'Now'),
    makeSpan('gm-value', measuredText(measure, measure.current)),
    makeSpan('gm-hint', last ? `logged ${relativeDay(dateKeyOf(last.at))} · update` : 'update'),
  );
  button.title = 'Log where you are now';
  return opensAddField(button, placeOf(goal.id));
}
