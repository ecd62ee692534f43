import { opensAddField, renderAddField } from '#boards/add-field.ts';
import { recordById } from '#foundation/records.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addNewGoal } from '#tasks/capture/add-new-item.ts';
import { openAdder } from './page-state.ts';

/** A place where a goal can be added by its title. */
export interface AddPlace {
  category: 'goal' | 'dream';
  label: string;
  /** The id of the column into which the goal goes. */
  columnId?: string | undefined;
}

const keyOf = ({ category, columnId }: AddPlace): string => columnId ?? category;

function openAt(place: AddPlace): void {
  openAdder.value = { place: keyOf(place), text: '' };
}

function addGoal(store: PlanStore, title: string, { category, columnId }: AddPlace): void {
  const [pillar] = userPillars(store.data);
  if (!pillar) {
    // The Create sheet asks for a pillar first.
    openScreen('openNew', store, {
      kind: 'goal',
      order: ['goal', 'task', 'event', 'note', 'habit'],
      title,
      toast: shellToast(store),
    });
    return;
  }
  const { id } = store.batch('Added a goal', () => {
    const goal = addNewGoal(store, title, { pillarId: pillar.id, stage: category });
    store.moveGoal(goal.id, category);
    if (columnId) store.setSomedayColumn(goal.id, columnId);
    return goal;
  });
  const open = () => openScreen('openGoalPopover', store, id);
  actionToast('Goal added', 'Open it', open, () => recordById(store.data.goals, id) !== undefined);
}

/**
 * The button that adds a goal, or the open field for its title. After Enter, the field stays open for the next goal.
 */
export function renderQuickAdd(store: PlanStore, place: AddPlace): HTMLElement {
  const open = openAdder.value;
  if (open?.place !== keyOf(place)) {
    const button = makeButton('add-btn', () => openAt(place), place.label);
    return opensAddField(button, keyOf(place));
  }
  const field = renderAddField({
    place: open.place,
    placeholder: place.label.replace('+ ', ''),
    text: open.text,
    onType: (text) => {
      open.text = text;
    },
    onFinish(title) {
      const goesOn =
        title !== undefined && document.activeElement === field && userPillars(store.data).length > 0;
      openAdder.value = goesOn ? { place: open.place, text: '' } : undefined;
      if (title) addGoal(store, title, place);
    },
  });
  return field;
}

/** The same button in the head of a box or column, which stays in reach if the list is long. */
export function headAdd(place: AddPlace): HTMLElement {
  const button = makeButton('add-btn', () => openAt(place), '+ Goal');
  button.title = 'Add a goal here';
  return button;
}
