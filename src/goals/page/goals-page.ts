import './goals-page.css';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { afterChange, part } from '#foundation/ui/parts.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { type GoalCategory, goalCategory } from '#plan/goals/goal-categories.ts';
import { inCurrentSpace } from '#plan/lists/current-space.ts';
import { impactEnabled } from '#plan/tasks/impact.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderFoldHead } from './fold-head.ts';
import { renderAchievedLine, renderActiveLine } from './goal-lines.ts';
import { renderGoalSideColumn } from './goal-side.ts';
import { bindGoalBox, bindGoalKeys, bindGoalList } from './move-goal.ts';
import { selectedGoalId } from './page-state.ts';
import { type AddPlace, headAdd, renderQuickAdd } from './quick-add.ts';
import { renderSomedayBox } from './someday-box.ts';

/** The goals of a category that belong to the current space, as the person has put them. */
function goalsOfPage({ data }: PlanStore, category: GoalCategory): Goal[] {
  return data.goals
    .filter((goal) => goalCategory(goal) === category && inCurrentSpace(data, goal.spaceId))
    .sort((one, other) => (one.order ?? 0) - (other.order ?? 0));
}

function renderActiveBox(store: PlanStore, redraw: () => void): HTMLElement {
  const goals = goalsOfPage(store, 'goal');
  const place: AddPlace = { category: 'goal', label: '+ Add an active goal' };
  const list = makeDiv(
    '',
    goals.length > 0
      ? goals.map((goal) => renderActiveLine(store, goal, redraw))
      : makeDiv('goals-none', 'No active goals'),
  );
  return buildElement(
    'section',
    { class: 'goals-box', 'aria-label': 'Active goals' },
    makeDiv(
      'goals-head is-table',
      buildElement('h2', null, 'Active goals'),
      headAdd(place, redraw),
      makeSpan('goals-column is-date', 'Target'),
      impactEnabled(store.data) && makeSpan('goals-column is-impact', 'Impact'),
    ),
    renderQuickAdd(store, place, redraw),
    bindGoalList(list, store, { category: 'goal', goals }, redraw),
  );
}

function renderAchievedBox(store: PlanStore, redraw: () => void): HTMLElement {
  const isOpen = store.data.settings.goalsShown?.achieved === true;
  const dayOf = ({ achievedAt, updatedAt }: Goal) => achievedAt ?? updatedAt ?? '';
  const goals = isOpen
    ? goalsOfPage(store, 'achieved').sort((one, other) => dayOf(other).localeCompare(dayOf(one)))
    : [];
  const box = buildElement(
    'section',
    { class: 'goals-box', 'aria-label': 'Achieved goals' },
    renderFoldHead(store, 'achieved', isOpen, redraw),
    goals.map((goal) => renderAchievedLine(store, goal, redraw)),
    isOpen && goals.length === 0 && makeDiv('goals-none', 'Nothing yet. Goals that you reach stand here.'),
  );
  return bindGoalBox(box, store, 'achieved', redraw);
}

/** The goal whose details are open, as long as it is on the page. */
function selectedGoal({ data }: PlanStore): Goal | undefined {
  const goal = recordById(data.goals, selectedGoalId.value);
  return goal && goalCategory(goal) && inCurrentSpace(data, goal.spaceId) ? goal : undefined;
}

/** All goals: those that are worked on, those that were reached, and those for some day. */
export function renderGoalsPage(
  store: PlanStore,
  redrawAll: () => void,
  navigation: Pick<ShellHooks, 'go'>,
): HTMLElement {
  const redraw = afterChange(redrawAll);
  const page = makeDiv(
    'view goals-view',
    buildElement('h1', { class: 'page-title' }, 'Goals'),
    makeDiv(
      'goals-body',
      makeDiv(
        'goals-main',
        part('active', () => renderActiveBox(store, redraw)),
        part('achieved', () => renderAchievedBox(store, redraw)),
        part('someday', () => renderSomedayBox(store, goalsOfPage(store, 'dream'), redraw)),
      ),
      part('side', () => {
        const goal = selectedGoal(store);
        return goal && renderGoalSideColumn(store, goal, redraw, navigation);
      }),
    ),
  );
  bindGoalKeys(page);
  return page;
}

registerPages({ goals: ({ store, rerender, go }) => renderGoalsPage(store, rerender, { go }) });
