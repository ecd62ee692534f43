import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { onFieldLeft, storeAsWritten } from '#foundation/ui/fields.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { writingPlace } from '#foundation/ui/redraw.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { textKeeper } from './prose-field.ts';

/** The person's plan for a goal. It is shown as text, and pressing it opens a field. */
export function renderGoalPlan(store: PlanStore, { id }: Pick<Goal, 'id'>): HTMLElement {
  const box = makeDiv('goal-plan');
  const name = () => makeSpan('goal-plan-name', 'The plan');
  const plan = () => recordById(store.data.goals, id)?.plan ?? '';

  const show = () => {
    const text = plan();
    if (!text) {
      setChildren(box, makeButton('add-btn', edit, '+ How will you do this?'));
      return;
    }
    const words = makeButton('goal-plan-text', edit, text);
    words.title = 'Click to edit the plan';
    setChildren(box, name(), words);
  };
  const edit = () => {
    const before = plan().trim();
    const keep = textKeeper(plan, (text) =>
      store.goOn(field, 'Changed the plan', () => store.updateGoal(id, { plan: text || undefined })),
    );
    // Removing the field fires `blur`, which must not finish the edit a second time.
    let isOver = false;
    const finish = (isSaved: boolean, byKey: boolean) => {
      if (isOver) return;
      isOver = true;
      keep(isSaved ? field.value.trim() : before);
      if (byKey) {
        show();
        box.querySelector('button')?.focus();
      } else {
        // The text is less high than the field, so what is below moves.
        afterPointerUp(show);
      }
    };
    const field = buildElement('textarea', {
      class: 'cmp-input goal-prose',
      rows: 3,
      placeholder: 'Three lifts a week, Mon/Wed/Sat mornings before work…',
      spellcheck: true,
      'aria-label': 'The plan',
      // Redraws must not remove this field, even while it is empty.
      [writingPlace]: '',
      defaultValue: plan(),
      onClick: (event) => event.stopPropagation(),
      onKeyDown: (event) => {
        if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
        event.preventDefault();
        event.stopPropagation();
        finish(true, true);
      },
    });
    onFieldLeft(field, () => finish(true, false));
    storeAsWritten(field, () => !isOver && keep(field.value.trim()));
    takeEscape(field, () => {
      finish(false, true);
      return true;
    });
    setChildren(box, name(), field);
    field.focus();
    field.select();
  };
  show();
  return box;
}
