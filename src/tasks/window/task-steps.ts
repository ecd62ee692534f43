import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeTickMark } from '#tasks/row/task-marks.ts';

/** The steps of a task, each to be ticked, reworded and removed. */
export function taskSteps(store: PlanStore, task: Task, redraw: () => void): HTMLElement {
  const steps = sortedBy(task.steps ?? [], ({ order }) => order, compareKeys);
  const done = steps.filter((step) => step.done).length;
  const change = (says: string, work: () => void) => () => {
    store.batch(says, work);
    redraw();
  };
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
    const text = renameableLabel(step.text, 'step-text', (text) => {
      store.batch('Changed a step', () => store.updateStep(task.id, step.id, { text }));
      redraw();
    });
    const remove = makeButton(
      'icon-btn step-x',
      change('Removed a step', () => store.removeStep(task.id, step.id)),
      '×',
    );
    remove.ariaLabel = 'Remove step';
    return buildElement('li', { class: step.done ? 'step is-done' : 'step' }, tick, text, remove);
  });
  const add = () => {
    store.batch('Added a step', () => store.addStep(task.id, 'A step'));
    redraw();
    // Its name is written over what it is called until then.
    [...document.querySelectorAll<HTMLElement>('.tw .step-text')].at(-1)?.click();
  };
  return buildElement(
    'section',
    { class: 'tw-part' },
    buildElement('h3', { class: 'tw-head3' }, steps.length ? `Steps · ${done} of ${steps.length}` : 'Steps'),
    steps.length > 0 && buildElement('ul', { class: 'steps' }, rows),
    makeDiv('', makeButton('tw-add', add, '+ Step')),
  );
}
