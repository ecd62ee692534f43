import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import { keepUnderPointer } from '#foundation/ui/under-pointer.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The steps of a task, which can be ticked, edited and removed. */
export function taskSteps(store: PlanStore, task: Task): HTMLElement {
  const steps = sortedBy(task.steps ?? [], ({ order }) => order, compareKeys);
  const done = steps.filter((step) => step.done).length;
  const change = (says: string, work: () => void) => () => store.batch(says, work);
  const rows = steps.map((step) => {
    const tick = makeButton(
      'step-tick',
      change(step.done ? 'Marked a step not done' : 'Marked a step done', () =>
        store.toggleStep(task.id, step.id, !step.done),
      ),
      step.done ? '☑' : '☐',
    );
    tick.role = 'checkbox';
    tick.ariaChecked = String(step.done);
    tick.ariaLabel = step.text;
    const { id } = step;
    const rename = (text: string) =>
      store.batch('Changed a step', () => store.updateStep(task.id, id, { text }));
    const text = renameableLabel(step.text, 'step-text', rename);
    const removeStep = () => changeWithUndo(store, 'Removed the step', () => store.removeStep(task.id, id));
    const remove = removeButton(`Remove step: ${step.text}`, removeStep, { className: 'icon-btn step-x' });
    return buildElement('li', { class: step.done ? 'step is-done' : 'step' }, tick, text, remove);
  });
  const add = () => {
    // The next press in its place would otherwise tick the new step.
    keepUnderPointer(addStep, () => store.batch('Added a step', () => store.addStep(task.id, 'A step')));
    // Windows come after the page in the document, so the last step is that of the task in front.
    [...document.querySelectorAll<HTMLElement>('.steps .step-text')].at(-1)?.click();
    const field = document.querySelector<HTMLElement>('.steps .inline-edit');
    // From the name, the first space of what is typed next would open it again and overwrite it.
    const goOn = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      field?.closest('section')?.querySelector<HTMLElement>('.add-btn')?.focus();
    };
    field?.addEventListener('keydown', goOn, { capture: true });
  };
  const addStep = makeButton('add-btn', add, '+ Step');
  // After Enter, whoever types on writes the next step: its field gets this letter, too. On a page, the letter would also
  // be a shortcut.
  addStep.addEventListener('keydown', (event) => {
    if (event.key.length > 1 || event.key === ' ' || event.ctrlKey || event.metaKey || event.altKey) return;
    event.stopPropagation();
    add();
  });
  return buildElement(
    'section',
    { class: 'tw-part' },
    buildElement('h3', { class: 'tw-head3' }, steps.length ? `Steps · ${done} of ${steps.length}` : 'Steps'),
    steps.length > 0 && buildElement('ul', { class: 'steps' }, rows),
    makeDiv('', addStep),
  );
}
