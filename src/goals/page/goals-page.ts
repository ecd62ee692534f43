import './goals-page.css';
import { recordById } from '#foundation/records.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part, standingDiv } from '#foundation/ui/parts.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { goalCategory, goalsInSpace } from '#plan/goals/goal-categories.ts';
import { inCurrentSpace } from '#plan/lists/current-space.ts';
import { impactEnabled } from '#plan/tasks/impact.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderFoldHead } from './fold-head.ts';
import { renderAchievedLine, renderActiveLine } from './goal-lines.ts';
import { renderGoalSideColumn } from './goal-side.ts';
import { bindGoalBox, bindGoalKeys, likelyInSight, renderGoalList } from './move-goal.ts';
import { selectedGoalId } from './page-state.ts';
import { type AddPlace, headAdd, renderQuickAdd } from './quick-add.ts';
import { renderSomedayGoals, renderSomedayHead } from './someday-box.ts';

const activePlace: AddPlace = { category: 'goal', label: '+ Add an active goal' };

function activeHead(store: PlanStore): HTMLElement {
  return buildElement(
    'div',
    { class: 'goals-head wrap-row' },
    buildElement('h2', null, 'Active goals'),
    headAdd(activePlace),
    makeSpan('goals-column is-date', 'Target'),
    impactEnabled(store.data) && makeSpan('goals-column is-impact', 'Impact'),
  );
}

const isAchievedOpen = ({ data }: PlanStore): boolean => data.settings.goalsShown?.achieved === true;

function achievedGoals(store: PlanStore): HTMLElement {
  if (!isAchievedOpen(store)) return makeDiv('');
  const goals = goalsInSpace(store.data, 'achieved');
  return standingDiv(
    '',
    goals.length > 0
      ? goals.map((goal) => renderAchievedLine(store, goal))
      : [makeDiv('goals-none', 'Nothing yet. Goals that you reach stand here.')],
  );
}

const box = (name: string, ...content: HTMLElement[]): HTMLElement =>
  buildElement('section', { class: 'goals-box', 'aria-label': name }, content);

/** The goal whose details are open. Undefined if it isn't on the page any more. */
function selectedGoal({ data }: PlanStore): Goal | undefined {
  const goal = recordById(data.goals, selectedGoalId.value);
  return goal && goalCategory(goal) && inCurrentSpace(data, goal.spaceId) ? goal : undefined;
}

/** The page with all goals: the active, the achieved and the someday ones. */
export function renderGoalsPage({ store, go }: PageContext): HTMLElement {
  const active = box(
    'Active goals',
    part('active head', () => activeHead(store)),
    part('active adder', () => renderQuickAdd(store, activePlace)),
    part('active goals', () => {
      const goals = goalsInSpace(store.data, 'goal');
      return renderGoalList(store, { category: 'goal', goals }, renderActiveLine, 'No active goals');
    }),
  );
  const achieved = box(
    'Achieved goals',
    part('achieved head', () => renderFoldHead(store, 'achieved', isAchievedOpen(store))),
    part('achieved goals', () => achievedGoals(store)),
  );
  const someday = box(
    'Someday goals',
    part('someday head', () => {
      const hasGoals = computed(() => goalsInSpace(store.data, 'dream').length > 0);
      return renderSomedayHead(store, hasGoals);
    }),
    part('someday goals', () => {
      const isInSight = goalsInSpace(store.data, 'goal').length < likelyInSight;
      return renderSomedayGoals(store, goalsInSpace(store.data, 'dream'), isInSight);
    }),
  );
  bindGoalBox(active, store, 'goal');
  bindGoalBox(achieved, store, 'achieved');
  bindGoalBox(someday, store, 'dream');
  const page = makeDiv(
    'view goals-view',
    buildElement('h1', { class: 'page-title' }, 'Goals'),
    makeDiv(
      'goals-body',
      makeDiv('goals-main', active, achieved, someday),
      part('details', () => {
        const goal = selectedGoal(store);
        // An empty element keeps the place, so that opening the details redraws nothing else.
        if (!goal) return buildElement('div', { hidden: true });
        return renderGoalSideColumn(store, goal, { go });
      }),
    ),
  );
  bindGoalKeys(page, store);
  return page;
}
