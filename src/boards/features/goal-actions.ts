import { boardPieces } from '#boards/board-pieces.ts';
import { boardSettingsToOpen } from '#boards/board-state.ts';
import { makeButton } from '#foundation/ui/element.ts';
import type { Goal, Project } from '#plan/document/goal-types.ts';
import { boardTitleOf } from '#plan/lists/board-reads.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A button for an action on a board. */
export function actionButton(label: string, title: string, run: () => void): HTMLButtonElement {
  const button = makeButton('mini-btn', run, label);
  button.title = title;
  return button;
}

/** The button that starts a conversation with the Assistant about a board. Empty if the Assistant isn't available. */
function talkAction(store: PlanStore, kind: 'goal' | 'project', id: string): HTMLElement[] {
  if (!experimentalOn(store.data)) return [];
  const talk = () => boardPieces.talkItOver(kind, boardTitleOf(store.data, id));
  return [actionButton('Assistant', `Talk this ${kind} through with Assistant`, talk)];
}

/** The buttons for actions on a project. */
export function projectActions(store: PlanStore, { id }: Project): HTMLElement[] {
  return talkAction(store, 'project', id);
}

/** The buttons for actions on a goal. */
export function goalObjectActions(store: PlanStore, { id }: Goal): HTMLElement[] {
  const edit = () => boardSettingsToOpen.ask({ id, section: 'goal' });
  return [actionButton('Edit', 'Why, measure, target, plan', edit), ...talkAction(store, 'goal', id)];
}
