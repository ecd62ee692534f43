import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { typeOverNewest } from '#goals/controls/type-over.ts';
import type { GoalHorizon } from '#plan/document/goal-types.ts';
import { parseHorizon } from '#plan/goals/horizons.ts';
import { settledField } from '#tasks/settled-field.ts';

/** The field for the target date of a goal, or a button that adds one. */
export function renderTargetDateField(
  value: DayKey | null | undefined,
  onChange: (day: DayKey | null) => void,
): HTMLElement {
  const add = () => {
    onChange(todayKey());
    typeOverNewest('.goal-date input');
  };
  if (!value) return makeButton('add-btn', add, '+ Add a target date');
  const remove = makeButton('icon-btn', () => onChange(null), '×');
  remove.title = remove.ariaLabel = 'Remove the target date';
  return makeDiv('goal-date', settledField('date', value, 'Target date', onChange), remove);
}

const units: readonly { id: GoalHorizon['unit']; label: string }[] = [
  { id: 'months', label: 'Months' },
  { id: 'years', label: 'Years' },
];

/** The field for the horizon of a goal in months or years. An empty number removes the horizon. */
export function renderHorizonField(
  value: GoalHorizon | null | undefined,
  onChange: (horizon: GoalHorizon | null) => void,
): HTMLElement {
  // A unit can be chosen before there is a number, and stays when the number is removed.
  const chosen = ownSignal('unit of the horizon', value?.unit ?? 'years');
  const unit = value?.unit ?? chosen.value;
  const choose = (picked: GoalHorizon['unit']) => {
    chosen.value = picked;
    if (value || field.value) onChange(parseHorizon(field.value, picked));
  };
  const field = buildElement('input', {
    class: 'cmp-input goal-figure',
    type: 'number',
    min: 0,
    step: 'any',
    placeholder: '2',
    value: String(value?.n ?? ''),
    'aria-label': 'Horizon',
    onChange: () => choose(unit),
  });
  return makeDiv('goal-horizon', field, buildSegments('Unit of the horizon', units, unit, choose));
}
