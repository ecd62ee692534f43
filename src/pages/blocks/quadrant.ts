/*
 * Sorts the open tasks into quadrants, each a section with a heading, a count and the first few
 * tasks as buttons. The block's lens filters the tasks before they are grouped, so counts cover
 * matching tasks only.
 */
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { limitField } from '#foundation/ui/setting-rows.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { isEmptyFilter, taskFilterTest } from '#plan/rules/task-filter.ts';
import { groupByQuadrant, quadrantBlurbs, quadrantLabels } from '#plan/tasks/quadrants.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';
import { openScreen } from '#shell/openers.ts';
import { quietText } from './empty-block-text.ts';
import { limitOf } from './limit.ts';

function renderQuadrantBlock({ store, block }: BlockContext): HTMLElement {
  const { data } = store;
  const { lens, limit } = block.config;
  // Five tasks if no limit is stored, and never fewer than one, so a quadrant that holds tasks
  // always shows one of them.
  const most = Math.max(1, Number(limit ?? 5) || 0);
  const wanted = lens as TaskLens | undefined;
  const open = openTasks(data);
  const tasks = wanted && !isEmptyFilter(wanted) ? open.filter(taskFilterTest(data, wanted)) : open;
  // Checked after the filter, so this line also appears if there are open tasks but none of them
  // match.
  if (tasks.length === 0) return quietText('Nothing open to place.');
  // With a limit of 5, a quadrant of 8 tasks has 8 in its heading, five buttons and the line `+3
  // more`. An empty one has a dash as its count.
  return makeDiv(
    'dash-quadrants',
    groupByQuadrant(data, tasks).map(({ quadrant, tasks: held }) =>
      buildElement(
        'section',
        { class: 'dash-quadrant', title: quadrantBlurbs[quadrant], dataset: { quadrant } },
        buildElement(
          'h3',
          { class: 'dash-list-head' },
          quadrantLabels[quadrant],
          makeSpan('dash-count', held.length || '—'),
        ),
        held
          .slice(0, most)
          .map(({ id, title }) =>
            makeButton('dash-line', () => openScreen('openTaskWindow', store, id), title),
          ),
        held.length > most && makeDiv('dash-more', `+${held.length - most} more`),
      ),
    ),
  );
}

registerBlockKinds({
  quadrant: {
    draw: renderQuadrantBlock,
    followsBoard: true,
    // The field starts at 5 for a block without a stored limit, the same number that drawing uses.
    settings: ({ block, write }) => ({
      content: limitField(limitOf(block.config.limit, 5), (limit) => write({ limit })),
    }),
  },
});
