import { groupBy } from '#foundation/grouping.ts';
import { recordById } from '#foundation/records.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { limitField } from '#foundation/ui/setting-rows.ts';
import {
  type BlockContext,
  type BlockSettingsContext,
  type BlockSettingsRows,
  registerBlockKinds,
} from '#pages/block-kinds.ts';
import { lensRows } from '#pages/settings/filter-rows.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { isActiveGoal } from '#plan/goals/goal-categories.ts';
import { pillarGoals } from '#plan/goals/goal-queries.ts';
import { containerInSpace } from '#plan/lists/spaces.ts';
import {
  type FilterFacet,
  goalFacets,
  goalMatchesFilter,
  isEmptyFilter,
  projectMatchesFilter,
} from '#plan/rules/task-filter.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';
import { pagePieces } from '#shell/page-builders.ts';
import { quietText } from './empty-block-text.ts';
import { limitOf } from './limit.ts';

/** The active goals in the current space, or those of one pillar, as far as they pass the filter. */
function goalsOf({ store, block }: BlockContext): Goal[] {
  const { data } = store;
  const { pillarId } = block.config;
  const lens = block.config.lens as TaskLens | undefined;
  const active =
    typeof pillarId === 'string' && pillarId
      ? pillarGoals(data, pillarId)
      : data.goals.filter((goal) => isActiveGoal(goal) && containerInSpace(data, goal.id));
  return lens ? active.filter((goal) => goalMatchesFilter(data, goal, lens)) : active;
}

function renderGoalsBlock(context: BlockContext): HTMLElement {
  const goals = goalsOf(context).slice(0, limitOf(context.block.config.limit, 4));
  if (goals.length === 0) return quietText('No active goals here.');
  const { store } = context;
  return makeDiv(
    'dash-list',
    // Until the code for goal cards has loaded, only the title shows.
    goals.map((goal) => pagePieces.renderGoalCard?.(store, goal) ?? makeDiv('dash-line', goal.title)),
  );
}

function renderProjectsBlock({ store, block }: BlockContext): HTMLElement {
  const { data } = store;
  const lens = block.config.lens as TaskLens | undefined;
  const projects = data.projects
    .filter((project) =>
      lens && !isEmptyFilter(lens) ? projectMatchesFilter(data, project, lens) : project.status === 'active',
    )
    .slice(0, limitOf(block.config.limit, 4));
  const open = groupBy(openTasks(data), (task) => recordById(data.lists, task.listId)?.projectId);
  return makeDiv(
    'dash-list',
    projects.map(({ id, title }) => {
      const count = open.get(id)?.length ?? 0;
      return makeDiv(
        'dash-line',
        makeSpan('dash-line-name', title),
        makeSpan('dash-line-note', count ? `${count} open` : 'nothing open — is it finished?'),
      );
    }),
  );
}

const settings =
  (facets?: readonly FilterFacet[]) =>
  (context: BlockSettingsContext): BlockSettingsRows => ({
    content: limitField(limitOf(context.block.config.limit, 4), (limit) => context.write({ limit })),
    filters: lensRows(context, facets),
  });

registerBlockKinds({
  goals: { draw: renderGoalsBlock, settings: settings(goalFacets) },
  projects: { draw: renderProjectsBlock, settings: settings() },
});
