import { reactive } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { effect } from '#foundation/ui/parts.ts';
import { goalKindLabels } from '#plan/goals/goal-categories.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addNewGoal, addNewPillar } from './add-new-item.ts';
import { goalRows } from './create-fields.ts';
import { openCreateFrame } from './create-frame.ts';
import { createKindLabels, createTitlePlaceholders, NEW_LABEL } from './create-kinds.ts';
import { bindEnterAction } from './enter-key.ts';
import type { NewGoal } from './new-item.ts';

/** The sheet creates a pillar, a goal whose stage and pillar can be chosen ("vision"), or a simple goal. */
export type DesignKind = 'pillar' | 'vision' | 'goal';

/** Opens a small sheet that creates a pillar or a goal. */
export function openNewDesign(store: PlanStore, kind: DesignKind, hooks: Pick<ShellHooks, 'toast'>): void {
  const isPillar = kind === 'pillar';
  const [firstPillar] = userPillars(store.data);
  const goal = reactive<NewGoal>({ pillarId: firstPillar?.id, stage: 'goal' });
  const title = buildElement('input', {
    class: 'newitem-title',
    type: 'text',
    placeholder: isPillar ? createTitlePlaceholders.pillar : 'Title',
    'aria-label': 'Title',
    autocomplete: 'off',
  });
  const rows = makeDiv('newitem-fields');
  const save = () => {
    const name = title.value.trim();
    if (!name) {
      title.focus();
      return;
    }
    if (isPillar) addNewPillar(store, name);
    else if (goal.pillarId) addNewGoal(store, name, goal);
    else return;
    frame.close();
    hooks.toast(`${name} added`);
  };
  const add = makeButton('mini-btn is-main newitem-add', save);
  const needsPillar = kind === 'vision' && !firstPillar;
  add.disabled = needsPillar;
  const addPillar = () => openNewDesign(store, 'pillar', hooks);

  bindEnterAction(title, save);
  const frame = openCreateFrame({
    head: makeSpan('newitem-kind', isPillar ? createKindLabels.pillar : createKindLabels.goal),
    body: [
      title,
      rows,
      makeDiv('newitem-foot', needsPillar && makeButton('mini-btn', addPillar, 'Add pillar'), add),
    ],
    title,
    onClose: () => {},
  });
  frame.sheet.ariaLabel = isPillar ? NEW_LABEL.pillar : NEW_LABEL.goal;
  frame.sheet.classList.add('is-short');
  effect(add, () => {
    add.textContent = `Add ${isPillar ? 'pillar' : goalKindLabels[goal.stage].toLowerCase()}`;
  });
  if (kind === 'vision') effect(rows, () => setChildren(rows, goalRows(store, goal)));
}
