import { compareKeys } from '#foundation/ordering.ts';
import type { Goal, GoalStatus } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { inCurrentSpace } from '#plan/lists/current-space.ts';

/** The category of a goal: worked on, kept for someday, or achieved. */
export type GoalCategory = 'goal' | 'dream' | 'achieved';

/** The categories that a person can choose for a goal. "maintain" counts among the active goals. */
export type GoalCategoryChoice = GoalCategory | 'maintain';

/** The categories in the order in which they are shown. */
export const goalCategoryOrder: readonly GoalCategory[] = ['goal', 'dream', 'achieved'];

/** The name of a category on a single goal. */
export const goalCategoryLabels: Readonly<Record<GoalCategoryChoice, string>> = {
  goal: 'Active goal',
  maintain: 'Active goal',
  dream: 'Someday goal',
  achieved: 'Achieved goal',
};

/** The name of a category above its goals. */
export const goalCategoryPlurals: Readonly<Record<GoalCategoryChoice, string>> = {
  goal: 'Active goals',
  maintain: 'Active goals',
  dream: 'Someday goals',
  achieved: 'Achieved goals',
};

/** What one goal is called in running text. */
export const goalKindLabels: Readonly<Record<GoalCategoryChoice, string>> = {
  goal: 'Goal',
  maintain: 'Goal',
  dream: 'Someday goal',
  achieved: 'Achieved goal',
};

const statusOfChoice: Readonly<Record<GoalCategoryChoice, GoalStatus>> = {
  goal: 'active',
  maintain: 'maintaining',
  dream: 'dormant',
  achieved: 'achieved',
};

const categoryOfStatus: Readonly<Record<string, GoalCategory>> = {
  active: 'goal',
  maintaining: 'goal',
  dormant: 'dream',
  achieved: 'achieved',
};

/** The category of a goal; an archived or released goal has none. */
export function goalCategory(goal: Pick<Goal, 'status' | 'archivedAt'>): GoalCategory | null {
  return goal.archivedAt ? null : (categoryOfStatus[goal.status] ?? null);
}

/** The change that brings a goal into a category. */
export function categoryStatus(category: GoalCategoryChoice): { status: GoalStatus } {
  return { status: statusOfChoice[category] };
}

/** What a goal is called in running text. */
export function goalKindLabel(goal: Pick<Goal, 'status' | 'archivedAt'>): string {
  return goalKindLabels[goalCategory(goal) ?? 'goal'];
}

/** The status of a goal as a word after its name; empty while it is active. */
export function goalStatusWord({ status }: Pick<Goal, 'status'>): string {
  if (status === 'active') return '';
  return status === 'dormant' ? 'someday' : status;
}

/** Whether a goal is pursued now. An archived one is not, whatever its status. */
export const isActiveGoal = ({ status, archivedAt }: Pick<Goal, 'status' | 'archivedAt'>): boolean =>
  status === 'active' && !archivedAt;

/** Whether a goal is kept for someday. */
export function isSomedayGoal(goal: Pick<Goal, 'status' | 'archivedAt'>): boolean {
  return goalCategory(goal) === 'dream';
}

/** The goals of every category, the active ones first, each category in its own order. */
export function sortedGoals(plan: PlanDocument): Goal[] {
  return goalCategoryOrder.flatMap((category) => goalsOfCategory(plan, category));
}

/** The goals of a category in the current space, in the person's order. Achieved ones have the last reached on top. */
export function goalsInSpace(plan: PlanDocument, category: GoalCategory): Goal[] {
  const goals = goalsOfCategory(plan, category).filter(({ spaceId }) => inCurrentSpace(plan, spaceId));
  if (category !== 'achieved') return goals;
  const dayOf = ({ achievedAt, updatedAt }: Goal) => achievedAt ?? updatedAt ?? '';
  return goals.sort((a, b) => compareKeys(dayOf(b), dayOf(a)));
}

/** The goals that are worked on, in order, whatever space is chosen. */
export function activeGoals(plan: PlanDocument): Goal[] {
  return goalsOfCategory(plan, 'goal');
}

function goalsOfCategory(plan: PlanDocument, category: GoalCategory): Goal[] {
  return plan.goals
    .filter((goal) => goalCategory(goal) === category)
    .sort((a, b) => (a.order ?? 0) - (b.order ?? 0));
}
