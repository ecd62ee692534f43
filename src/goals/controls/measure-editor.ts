/*
 * Builds the form for the measure of a goal, picked by its kind: a checklist for criteria, one box
 * for binary, and labelled fields for quantities and states. Edits go to the store through
 * `changeMeasure`, which drops them if the goal has changed to another kind since the form was
 * drawn. Adding to a running total goes through `noteProgress` instead, so that reaching the goal
 * this way is noticed.
 */
import './goal-fields.css';
import { recordById } from '#foundation/records.ts';
import { addButton } from '#foundation/ui/add-button.ts';
import { buildElement, makeButton, makeDiv, makeGroup } from '#foundation/ui/element.ts';
import { smallCheckbox, textInput } from '#foundation/ui/fields.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import type {
  CriteriaMeasure,
  Criterion,
  Goal,
  GoalMeasure,
  QuantityMeasure,
} from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeMeasure, fieldUnderName, type MeasureWords, measureFields } from './measure-fields.ts';
import { noteProgress } from './reach-goal.ts';
import { typeOverNewest } from './type-over.ts';

/**
 * `measureFields` picks from these by kind and mode. A running total has no field for `start`, and
 * only states use `question` and `rating`.
 */
const words: MeasureWords = {
  start: 'Started at',
  target: 'Target',
  unit: 'Measured in',
  unitHints: { level: 'lbs, miles, $', total: 'miles, books, $' },
  question: 'The question',
  rating: 'Now',
};

/** The field that adds an amount to a running total. */
function totalAdder(store: PlanStore, goal: Goal, { unit }: QuantityMeasure): HTMLElement {
  const field = buildElement('input', {
    class: 'cmp-input goal-figure',
    type: 'number',
    step: 'any',
    placeholder: '+',
  });
  const add = () => {
    // Read before the field is cleared, as an empty number field gives NaN.
    const amount = field.valueAsNumber;
    field.value = '';
    // An empty field or 0 ends here without an undo step. Negative amounts pass, so -3 goes to the
    // store like any other number.
    if (!Number.isFinite(amount) || amount === 0) return;
    noteProgress(store, goal.id, 'Added to the total', () => store.addToMeasure(goal.id, amount));
  };
  const button = addButton(field, add, 'Add');
  button.title = `Add to the total — ${unit ? `the ${unit}` : 'what'} you have just done`;
  return makeDiv('goal-adder', fieldUnderName({ label: 'Just did', field }), button);
}

/** The editor for the criteria of a goal. */
function criteriaEditor(store: PlanStore, goal: Goal, measure: CriteriaMeasure): HTMLElement {
  // Reads the criteria from the store at the time of an edit. Building on the list drawn earlier
  // would overwrite changes made since. If the goal is gone or measured in another way, the list
  // is empty.
  const current = () => {
    const now = recordById(store.data.goals, goal.id)?.measure;
    return now?.kind === 'criteria' ? now.criteria : [];
  };
  // Replaces the whole list, so callers must pass each criterion that is to stay.
  const save = (criteria: readonly Criterion[]) =>
    changeMeasure(store, goal, measure, { criteria: [...criteria] }, 'Changed what has to be true');
  const { criteria } = measure;
  const rows = criteria.map(({ id, text, met }) => {
    const change = (changes: Partial<Criterion>) =>
      save(current().map((other) => (other.id === id ? { ...other, ...changes } : other)));
    const box = smallCheckbox(met, text);
    box.addEventListener('change', () => change({ met: box.checked }));
    const field = textInput('', text);
    field.ariaLabel = 'What has to be true';
    field.addEventListener('change', () => {
      // An empty or unchanged text is not saved, and the field returns to the drawn text. "Run 5k
      // " is trimmed to "Run 5k" first, so an added space is no change.
      const typed = field.value.trim();
      if (typed && typed !== text) change({ text: typed });
      else field.value = text;
    });
    // The others may have been removed since this was drawn.
    const leaveOut = () => current().length > 1 && save(current().filter((other) => other.id !== id));
    const removeIt = () => changeWithUndo(store, 'Removed a criterion', leaveOut);
    const says = `Remove “${text}”`;
    const remove = removeButton(says, removeIt, { title: says });
    // A lone criterion is drawn without a remove button, so the list can't be emptied here.
    return makeGroup('goal-criterion', text, box, field, criteria.length > 1 && remove);
  });
  const addNew = () => {
    // The count and the time make up the id: with three criteria it starts with "c3-". Two
    // additions within one millisecond still differ, since the count has grown in between.
    const id = `c${current().length}-${Date.now().toString(36)}`;
    save([...current(), { id, text: 'New criterion', met: false }]);
    typeOverNewest('.goal-criterion .cmp-input');
  };
  const add = makeButton('add-btn', addNew, '+ Criterion');
  add.title = 'Another thing that has to be true before this goal is met';
  return makeDiv('goal-criteria', rows, add);
}

/** The editor for the measure of a goal, whatever its kind is. */
export function renderMeasureEditor(store: PlanStore, goal: Goal): HTMLElement {
  const { measure } = goal;
  if (measure.kind === 'criteria') return criteriaEditor(store, goal, measure);
  if (measure.kind === 'binary') {
    const box = smallCheckbox(measure.done, 'Done');
    box.addEventListener('change', () => {
      changeMeasure(store, goal, measure, { done: box.checked });
    });
    return buildElement('label', { class: 'goal-done' }, box, 'Done');
  }
  // A simple number gets four fields. A running total gets three, without the start, and the adder
  // after them. A state gets its question, rating and aim.
  return makeDiv(
    'goal-fields',
    measureFields(store, goal, words).map((field) => fieldUnderName(field)),
    measure.kind === 'quantity' && measure.mode === 'total' && totalAdder(store, goal, measure),
  );
}

/**
 * Keyed by each kind of measure, so a new kind doesn't compile until it has a hint here.
 */
const hints: Readonly<Record<GoalMeasure['kind'], string>> = {
  quantity:
    'Where you started, where you are now, and where you are going. Everything the app says about progress is these three numbers.',
  state: 'A question you answer 1 to 5, and the answer you are aiming for.',
  binary: 'One box. It is either done or it is not.',
  criteria: 'Everything on this list has to be true.',
};

/** Explains the kind of a measure. */
export function measureHint(measure: GoalMeasure): string {
  // The quantity hint speaks of three numbers including the start, which a running total has no
  // field for, so that mode gets its own text.
  const isTotal = measure.kind === 'quantity' && measure.mode === 'total';
  const hint = isTotal
    ? 'A running total and the number you are heading for. Tell it what you just did and it keeps the sum.'
    : hints[measure.kind];
  return `${hint} Change the type above and this changes with it.`;
}
