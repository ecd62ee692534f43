import { recordById } from '#foundation/records.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import { groupLensTasks } from '#plan/boards/item-groups.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskBlockItems, taskBlockScopes } from '#plan/pages/task-block.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';
import { quietText, unsetPrompt } from './empty-block-text.ts';
import { limitOf, moreLine } from './limit.ts';
import { tasksSettingsRows } from './tasks-settings.ts';

function renderTasksBlock(context: BlockContext): HTMLElement {
  const { store, block, pageLens, openSettings } = context;
  const { scope, filterId, group, limit } = block.config;
  if (scope === 'filter' && !recordById(store.data.filters, String(filterId))) {
    return filterId
      ? quietText('That saved filter was deleted. Pick another.')
      : unsetPrompt('Pick what to show', openSettings);
  }
  const tasks = taskBlockItems(store.data, block.config, pageLens);
  const shown = tasks.slice(0, limitOf(limit, 8));
  const rows = (some: readonly Task[]) => some.map((task) => renderTaskRow(store, task, { showWhen: true }));
  const isGrouped = scope === 'lens' && typeof group === 'string' && group !== 'none';
  return makeDiv(
    'dash-list task-rows',
    isGrouped
      ? groupLensTasks(store.data, shown, group).map((each) => [
          buildElement('h3', { class: 'dash-list-head' }, each.label || '—'),
          rows(each.tasks),
        ])
      : rows(shown),
    moreLine(tasks.length - shown.length),
  );
}

registerBlockKinds({
  tasks: {
    draw: renderTasksBlock,
    settings: tasksSettingsRows,
    followsBoard: true,
    title({ config }, { store }) {
      const { scope = 'today', filterId } = config;
      if (scope === 'lens' || scope === 'filter') {
        return recordById(store.data.filters, String(filterId))?.name ?? 'Tasks';
      }
      return taskBlockScopes.get(String(scope))?.label ?? 'Tasks';
    },
  },
});
