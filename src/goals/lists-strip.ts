import './lists-strip.css';
import { presetNewListLink } from '#boards/pages/new-list-draft.ts';
import { recordById } from '#foundation/records.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { isSomedayGoal } from '#plan/goals/goal-categories.ts';
import { boardsOfGoal } from '#plan/lists/board-reads.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openCommitSheet } from './commit-sheet.ts';

/** The lists that are linked to a goal. For a someday goal, there is also a button that commits to it. */
export function renderGoalListsStrip(
  store: PlanStore,
  goalId: string,
  go: ShellHooks['go'],
): HTMLElement | undefined {
  const goal = recordById(store.data.goals, goalId);
  if (!goal) return undefined;
  const lists = boardsOfGoal(store.data, goalId);
  const addList = () => {
    presetNewListLink('goal', goalId);
    go('newboard');
  };
  const add = makeButton('add-btn', addList, '+ List');
  add.title = 'A new list working toward this goal';
  const commit = () => openCommitSheet(store, goalId, () => go('goal', goalId));
  return makeDiv(
    'goal-lists wrap-row',
    isSomedayGoal(goal) && [
      makeSpan('chip', 'Someday goal'),
      makeButton('mini-btn is-main', commit, 'Commit'),
    ],
    makeSpan(
      'goal-lists-all wrap-row',
      makeSpan('goal-lists-name', 'Lists'),
      lists.length > 0
        ? lists.map(({ id, name, glyph, route }) =>
            makeButton('mini-btn', () => go(route, id), glyph && renderGlyph(glyph), name),
          )
        : makeSpan('goal-lists-none', 'None yet'),
      add,
    ),
  );
}
