import './goal-fields.css';
import { recordById } from '#foundation/records.ts';
import { buildElement, type Child, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';
import { heldRating, withoutDust } from '#plan/goals/goal-measures.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A field with a label. */
export interface NamedField {
  label: string;
  field: HTMLInputElement;
  /** The field contains text, so it is wider. */
  isText?: boolean;
}

/** The labels of a measure's fields. */
export interface MeasureWords {
  start: string;
  target: string;
  unit: string;
  /** Examples of units, for a simple number and for a running total. */
  unitHints: { level: string; total: string };
  question: string;
  rating: string;
}

/** A field below its label. */
export function fieldUnderName({ label, field, isText }: NamedField, ...more: Child[]): HTMLLabelElement {
  field.ariaLabel = label;
  return buildElement(
    'label',
    { class: isText ? 'goal-field is-text' : 'goal-field' },
    makeSpan('goal-field-name', label),
    field,
    more,
  );
}

/** A field for a number. Invalid input restores the old value. */
export function figureField(value: number, onSave: (value: number) => void): HTMLInputElement {
  const known = String(withoutDust(value));
  const field = buildElement('input', {
    class: 'cmp-input goal-figure',
    type: 'number',
    step: 'any',
    value: known,
    onChange() {
      if (Number.isFinite(field.valueAsNumber)) onSave(field.valueAsNumber);
      else field.value = known;
    },
  });
  return field;
}

/** A field for one line of text. `onSave` gets the trimmed text when the field is left with a change. */
export function lineField(
  name: string,
  placeholder: string,
  value: string,
  onSave: (text: string) => void,
): HTMLInputElement {
  const field = textInput(placeholder, value);
  field.ariaLabel = name;
  field.addEventListener('change', () => {
    if (field.value.trim() !== value.trim()) onSave(field.value.trim());
  });
  return field;
}

/** Changes the measure of a goal as one undo step. Does nothing if the goal is measured in another way by now. */
export function changeMeasure<Measure extends GoalMeasure>(
  store: PlanStore,
  { id }: Pick<Goal, 'id'>,
  { kind }: Measure,
  changes: Partial<Omit<Measure, 'kind'>>,
  says = 'Changed the measure',
): void {
  const current = recordById(store.data.goals, id)?.measure;
  if (current?.kind !== kind) return;
  store.batch(says, () => store.updateGoal(id, { measure: { ...current, ...changes } as GoalMeasure }));
}

/** The fields of a number or rating. Empty for goals that are measured in another way. */
export function measureFields(store: PlanStore, goal: Goal, words: MeasureWords): NamedField[] {
  const { measure } = goal;
  if (measure.kind === 'quantity') {
    const { start, current, target, unit, mode } = measure;
    const isTotal = mode === 'total';
    const save = (changes: Partial<typeof measure>) => changeMeasure(store, goal, measure, changes);
    return [
      ...(isTotal
        ? []
        : [{ label: words.start, field: figureField(start, (value) => save({ start: value })) }]),
      { label: isTotal ? 'So far' : 'Now', field: figureField(current, (value) => save({ current: value })) },
      { label: words.target, field: figureField(target, (value) => save({ target: value })) },
      {
        label: words.unit,
        field: lineField(words.unit, words.unitHints[isTotal ? 'total' : 'level'], unit, (text) =>
          save({ unit: text }),
        ),
      },
    ];
  }
  if (measure.kind === 'state') {
    const save = (changes: Partial<typeof measure>) => changeMeasure(store, goal, measure, changes);
    return [
      {
        label: words.question,
        field: lineField(words.question, 'Am I happy with…?', measure.question, (question) =>
          save({ question }),
        ),
        isText: true,
      },
      {
        label: words.rating,
        field: figureField(measure.current, (value) => save({ current: heldRating(value) })),
      },
      {
        label: 'Aiming for',
        field: figureField(measure.target, (value) => save({ target: heldRating(value) })),
      },
    ];
  }
  return [];
}
