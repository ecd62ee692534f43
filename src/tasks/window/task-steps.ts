import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { drawNow } from '#foundation/ui/following.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeTickMark } from '#tasks/row/task-marks.ts';

/** The last one of its kind in the frontmost place that shows the fields of a task. */
const lastShown = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(`:is(.tw, .tw-narrow) ${selector}`)].at(-1);

/** A line behind the last step, which becomes one when something is written on it. */
function emptyStep(add: (text: string) => void): HTMLLIElement {
  const field = buildElement('input', {
    class: 'step-text inline-edit',
    placeholder: 'Next step',
    'aria-label': 'Next step',
    autocomplete: 'off',
  });
  const row = buildElement('li', { class: 'step' }, makeSpan('step-tick'), field);
  // Taking the field out blurs it, so whatever ends the line first must be the only one.
  let isOver = false;
  const finish = (adds: boolean) => {
    if (isOver) return;
    isOver = true;
    const text = field.value.trim();
    row.remove();
    if (adds && text) add(text);
  };
  field.addEventListener('blur', () => finish(true));
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    const goesOn = event.key === 'Enter' && field.value.trim() !== '';
    finish(goesOn);
    if (goesOn) writeNextStep(add);
    else lastShown('.step-add')?.focus();
  });
  return row;
}

/** Lets the person write one step after the other. */
function writeNextStep(add: (text: string) => void): void {
  // The step before is shown first: its drawing would take the new line away.
  drawNow();
  const row = emptyStep(add);
  lastShown('.steps')?.append(row);
  row.querySelector('input')?.focus();
}

/** The steps of a task, each to be ticked, reworded and removed. */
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
    const rename = (text: string) =>
      store.batch('Changed a step', () => store.updateStep(task.id, step.id, { text }));
    const goOn = step === steps.at(-1) ? () => writeNextStep(addNext) : undefined;
    const text = renameableLabel(step.text, 'step-text', rename, undefined, goOn);
    const remove = makeButton(
      'icon-btn step-x',
      change('Removed a step', () => store.removeStep(task.id, step.id)),
      '×',
    );
    remove.ariaLabel = `Remove step: ${step.text}`;
    return buildElement('li', { class: step.done ? 'step is-done' : 'step' }, tick, text, remove);
  });
  const add = () => {
    store.batch('Added a step', () => store.addStep(task.id, 'A step'));
    drawNow();
    // Its name is written over what it is called until then.
    lastShown('.step-text')?.click();
  };
  return buildElement(
    'section',
    { class: 'tw-part' },
    buildElement('h3', { class: 'tw-head3' }, steps.length ? `Steps · ${done} of ${steps.length}` : 'Steps'),
    steps.length > 0 && buildElement('ul', { class: 'steps' }, rows),
    makeDiv('', makeButton('tw-add step-add', add, '+ Step')),
  );
}
