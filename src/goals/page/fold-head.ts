import { buildElement, type Child, makeButton, makeDiv, makeSign } from '#foundation/ui/element.ts';
import type { PlanStore } from '#store/plan-store.ts';

const names = { achieved: 'Achieved goals', someday: 'Someday goals' } as const;

/** The head of a box that can be folded, with its buttons. */
export function renderFoldHead(
  store: PlanStore,
  box: keyof typeof names,
  isOpen: boolean,
  ...acts: Child[]
): HTMLElement {
  const fold = () => {
    store.updateSettings({ goalsShown: { ...store.data.settings.goalsShown, [box]: !isOpen } });
  };
  const button = makeButton('goals-fold', fold, makeSign('goals-caret', isOpen ? '▾' : '▸'), names[box]);
  button.ariaExpanded = String(isOpen);
  return makeDiv(
    'goals-head wrap-row',
    buildElement('h2', null, button),
    makeDiv('goals-acts wrap-row', acts),
  );
}
