import { boardPieces } from '#boards/board-pieces.ts';
import { openSettingsAfterDraw } from '#boards/board-state.ts';
import { makeButton } from '#foundation/ui/element.ts';
import type { Goal, Project } from '#plan/document/goal-types.ts';
import { experimentalOn } from '#plan/settings/offered.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** One thing that can be done with a board. */
export function actionButton(label: string, title: string, run: () => void): HTMLButtonElement {
  const button = makeButton('obj-action', run, label);
  button.title = title;
  return button;
}

/** Begins to talk a board through with the Assistant; nothing where that is not offered. */
function talkAction(store: PlanStore, kind: 'goal' | 'project', title: string): HTMLElement[] {
  const { talkItOver } = boardPieces;
  if (!talkItOver || !experimentalOn(store.data)) return [];
  const talk = () => talkItOver(kind, title);
  return [actionButton('Assistant', `Talk this ${kind} through with Assistant`, talk)];
}

/** What can be done with a project. */
export function projectActions(store: PlanStore, { title }: Project): HTMLElement[] {
  return talkAction(store, 'project', title);
}

/** What can be done with a goal. Without `go` it stays where it is shown. */
export function goalObjectActions(
  store: PlanStore,
  { id, title }: Goal,
  { go }: { go?: ShellHooks['go'] | undefined },
): HTMLElement[] {
  const edit = () => {
    openSettingsAfterDraw(id, 'goal');
    if (go) go('goal', id);
  };
  const actions = [
    actionButton('Edit', 'Why, measure, target, plan', edit),
    ...talkAction(store, 'goal', title),
  ];
  if (go) actions.push(actionButton('Open →', 'Open this goal on its own page', () => go('goal', id)));
  return actions;
}
