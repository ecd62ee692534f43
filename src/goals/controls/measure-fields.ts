import './goal-fields.css';
import { recordById } from '#foundation/records.ts';
import { buildElement, type Child, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';
import { heldRating, withoutDust } from '#plan/goals/goal-measures.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A field with its name over it. */
export interface NamedField {
  label: string;
  field: HTMLInputElement;
  /** It holds words, and takes the room for them. */
  isText?: boolean;
}

/** What the fields of a measure are called. */
export interface MeasureWords {
  start: string;
  target: string;
  unit: string;
  /** Suggests what the unit of a number and of a running total could be. */
  unitHints: { level: string; total: string };
  question: string;
  rating: string;
}

/** The name of a field over it. */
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

/** A field for any number. What is none leaves the old one. */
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

/** A field for one line of text, which is told trimmed once it is left. */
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

/** Stores changes of the measure of a goal as one step, unless it is measured in another way by now. */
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

/** The fields in which a number or a rating is set up; none for goals that are measured otherwise. */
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
