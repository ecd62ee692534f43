import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { onFieldLeft, renameableLabel } from '#foundation/ui/fields.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeTickMark } from '#tasks/row/tick-marks.ts';

/** The last matching element in the frontmost window or pane that shows a task. */
const lastShown = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(`:is(.tw, .tw-narrow) ${selector}`)].at(-1);

/** An empty line after the last step. It becomes a step when something is typed in it, however it is left. */
function emptyStep(add: (text: string) => void): HTMLLIElement {
  const field = buildElement('input', {
    class: 'step-text inline-edit',
    placeholder: 'Next step',
    'aria-label': 'Next step',
    autocomplete: 'off',
  });
  const row = buildElement('li', { class: 'step' }, makeSpan('step-tick'), field);
  // Removing the field blurs it, which would end the line a second time.
  let isOver = false;
  const finish = () => {
    if (isOver) return;
    isOver = true;
    const text = field.value.trim();
    row.remove();
    if (text) add(text);
  };
  onFieldLeft(field, finish);
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    const goesOn = event.key === 'Enter' && field.value.trim() !== '';
    finish();
    if (goesOn) writeNextStep(add);
    else lastShown('.step-add')?.focus();
  });
  return row;
}

/** Opens an empty line for the next step. */
function writeNextStep(add: (text: string) => void): void {
  // The previous step is drawn first, because a redraw would remove the new line.
  drawNow();
  const row = emptyStep(add);
  lastShown('.steps')?.append(row);
  row.querySelector('input')?.focus();
}

/** The steps of a task, which can be ticked, edited and removed. */
export function taskSteps(store: PlanStore, task: Task): HTMLElement {
  const steps = sortedBy(task.steps ?? [], ({ order }) => order, compareKeys);
  const done = steps.filter((step) => step.done).length;
  const change = (says: string, work: () => void) => () => store.batch(says, work);
  const addNext = (text: string) => store.batch('Added a step', () => store.addStep(task.id, text));
  const rows = steps.map((step) => {
    const tick = makeButton(
      'step-tick',
      change(step.done ? 'Marked a step not done' : 'Marked a step done', () =>
        store.toggleStep(task.id, step.id),
      ),
      step.done && makeTickMark(),
    );
    tick.role = 'checkbox';
    tick.ariaChecked = String(step.done);
    tick.ariaLabel = step.text;
    const { id } = step;
    const rename = (text: string) =>
      store.batch('Changed a step', () => store.updateStep(task.id, id, { text }));
    const goOn = step === steps.at(-1) ? () => writeNextStep(addNext) : undefined;
    const text = renameableLabel(step.text, 'step-text', rename, undefined, goOn);
    const remove = removeButton(
      `Remove step: ${step.text}`,
      change('Removed a step', () => store.removeStep(task.id, step.id)),
      { className: 'icon-btn step-x' },
    );
    return buildElement('li', { class: step.done ? 'step is-done' : 'step' }, tick, text, remove);
  });
  const add = () => {
    store.batch('Added a step', () => store.addStep(task.id, 'A step'));
    drawNow();
    // A new step has a placeholder name, which is opened for editing.
    lastShown('.step-text')?.click();
    const field = lastShown('.step-text');
    // Escape would bring back the placeholder in place of the typed words.
    const keepWords = () => {
      lastShown('.step-add')?.focus();
      return true;
    };
    if (field) takeEscape(field, keepWords);
  };
  return buildElement(
    'section',
    { class: 'tw-part' },
    buildElement('h3', { class: 'tw-head3' }, steps.length ? `Steps · ${done} of ${steps.length}` : 'Steps'),
    steps.length > 0 && buildElement('ul', { class: 'steps' }, rows),
    makeDiv('', makeButton('tw-add step-add', add, '+ Step')),
  );
}
