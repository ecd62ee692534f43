import './grid.css';
import { todayKey } from '#foundation/dates.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import { bindGroupOrderDrag } from '#pages/group-order-drag.ts';
import { columnDrop, groupingOn } from '#plan/boards/column-groupings.ts';
import {
  type GridColumn,
  type GridConfig,
  type GridItem,
  gridColumns,
  gridConfig,
  gridGroupingWord,
  gridObjects,
} from '#plan/pages/grid-query.ts';
import { tellLostGoals } from '#shell/move-to-list.ts';
import { openScreen } from '#shell/openers.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';
import { quietText } from './empty-block-text.ts';
import { gridSettingsRows } from './grid-settings.ts';

function itemCard({ store }: BlockContext, { kind, id, title, task }: GridItem): HTMLElement {
  if (task) return renderTaskRow(store, task, { showWhen: true });
  return makeButton(
    'dash-line',
    kind === 'habit' ? () => openScreen('openHabitWindow', store, id) : null,
    title,
  );
}

/** Lets tasks be dropped on a column, if there is a change that makes a task belong there. */
function bindGridColumnDrop(element: HTMLElement, by: string, key: string, context: BlockContext): void {
  const { store } = context;
  const move = columnDrop(groupingOn('tasks', by), key, { plan: store.data, today: todayKey() });
  if (!move) return;
  element.title = move.label;
  bindDropTarget(element, {
    kind: 'task',
    drop: ({ id }) => tellLostGoals(store, [id], 'Moved', () => store.applyMove(id, move)),
  });
}

const namedByTheirThing: readonly string[] = ['tag', 'status', 'goal', 'project', 'pillar'];

function columnHead({ empty, label }: GridColumn, by: string): HTMLElement {
  const head = buildElement('h3', { class: 'dash-grid-head' }, label || 'All');
  const thing = by === 'list' ? 'board' : namedByTheirThing.includes(by) ? by : 'thing';
  head.title = empty
    ? 'Everything with none.'
    : `Named after the ${thing} it stands for — rename that and this follows.`;
  return head;
}

function renderGridBlock(context: BlockContext): HTMLElement {
  const { store, block, saveConfig } = context;
  const config: GridConfig = gridConfig(block.config);
  const columns = gridColumns(store.data, config);
  if (columns.length === 0) return quietText('Nothing to lay out.');
  const order = columns.flatMap(({ id, empty }) => (empty ? [] : id));
  const saveOrder = (columnOrder: string[]) => saveConfig?.({ columnOrder });
  return makeDiv(
    'dash-columns',
    columns.map((column) => {
      const head = columnHead(column, config.columns);
      const element = makeDiv(
        'dash-column task-rows',
        head,
        column.sections.map(({ label, items }) => [
          label && buildElement('h4', { class: 'dash-list-head' }, label),
          items.map((item) => itemCard(context, item)),
        ]),
      );
      if (config.objects === 'task' && !column.empty) {
        bindGridColumnDrop(element, config.columns, column.id, context);
      }
      if (config.columnSort === 'manual' && saveConfig && !column.empty) {
        bindGroupOrderDrag(head, element, `grid:${block.id}`, column.id, order, saveOrder);
      }
      return element;
    }),
  );
}

registerBlockKinds({
  grid: {
    draw: renderGridBlock,
    settings: gridSettingsRows,
    followsBoard: true,
    title({ config }) {
      const { objects, columns } = gridConfig(config);
      const label = gridObjects[objects].label || 'Grid';
      const word = gridGroupingWord(columns);
      return word ? `${label} by ${word}` : label;
    },
  },
});
