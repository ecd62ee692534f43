import { focusFieldOpener, opensAddField, renderAddField } from '#boards/add-field.ts';
import type { DragItem } from '#foundation/ui/drag.ts';
import { bindDropTarget, bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import { type GoalCategory, goalCategory, goalCategoryLabels } from '#plan/goals/goal-categories.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import {
  type BoardStage,
  boardVisions,
  type PillarBoardColumn,
  pillarBoard,
  shownStages,
} from '#plan/goals/vision-board.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addNewGoal } from '#tasks/capture/add-new-item.ts';
import { moveBoardColumn, moveToCell } from './board-changes.ts';
import { boardField } from './board-state.ts';
import { renderBoardStart, renderNoColumns } from './empty-board.ts';
import { bindSidewaysDrag } from './sideways-drag.ts';
import { renderVisionCard } from './vision-card.ts';
import { addCardButton, cardList, emptyFrame, renderBoardGoal } from './vision-cells.ts';
import { addVisionAndEdit } from './vision-editor.ts';

type Navigation = Pick<ShellHooks, 'go'>;

const goalCardFields = { photo: true, title: true, date: true, outcome: false, pillar: false, stage: false };

/** With more columns than this, each one is narrow. */
const mostWideColumns = 4;

const stageLabel = (stage: BoardStage) => (stage === 'vision' ? 'Vision' : goalCategoryLabels[stage]);

/** The visions of a pillar, which can be reordered. */
function visionCell(store: PlanStore, { pillar, visions }: PillarBoardColumn): HTMLElement {
  const cards = visions.map((vision) => renderVisionCard(store, vision));
  if (!pillar) return cardList(cards, undefined);
  const label = `A new vision for ${pillar.name}`;
  const add = () => addVisionAndEdit(store, pillar.id);
  const cell = cardList(cards, cards.length > 0 ? addCardButton(label, add) : emptyFrame(label, add));
  cell.style.setProperty('--tint', pillarColor(store.data, pillar));
  const ids = visions.map(({ id }) => id);
  bindSortableDrop(cell, '.vision-card', {
    kind: 'pvision',
    accepts: ({ id }) => ids.includes(id),
    drop({ id }, index) {
      store.batch('Moved a vision', () => store.reorderPillarVision(ids, id, index));
    },
  });
  return cell;
}

/** The button that adds a goal, or the open field for its title. */
function goalAdder(store: PlanStore, { id, name }: Pillar, stage: GoalCategory): HTMLElement {
  const word = goalCategoryLabels[stage].toLowerCase();
  const place = `${id}:${stage}`;
  const open = boardField.value;
  if (open?.place !== place) {
    const start = () => {
      boardField.value = { place, text: '' };
    };
    return opensAddField(addCardButton(`A new ${word} under ${name}`, start), place);
  }
  const field = renderAddField({
    place,
    placeholder: `${stage === 'dream' ? 'A' : 'An'} ${word}…`,
    text: open.text,
    onType: (text) => {
      open.text = text;
    },
    onFinish(title) {
      const hasFocus = adder.contains(document.activeElement);
      boardField.value = undefined;
      if (title) addNewGoal(store, title, { pillarId: id, stage });
      if (hasFocus) focusFieldOpener(place);
    },
  });
  // A field is saved when it is left, so the button "Add" only has to leave it.
  const adder = makeDiv(
    'vb-adder',
    field,
    makeButton('mini-btn', () => field.blur(), 'Add'),
  );
  return adder;
}

/** The goals of a pillar at one stage. A goal that is dropped there gets this stage and pillar. */
function goalCell(store: PlanStore, { pillar, goals }: PillarBoardColumn, stage: GoalCategory): HTMLElement {
  const cards = goals
    .filter((goal) => goalCategory(goal) === stage)
    .map((goal) => renderBoardGoal(store, goal, goalCardFields));
  const cell = cardList(cards, pillar && goalAdder(store, pillar, stage));
  if (pillar) {
    const moveOf = ({ id }: DragItem) => moveToCell(store, id, stage, pillar.id);
    bindDropTarget(cell, {
      kind: 'vision',
      accepts: (goal) => moveOf(goal) !== undefined,
      drop: (goal) => moveOf(goal)?.(),
    });
  }
  return cell;
}

function renderCell(store: PlanStore, column: PillarBoardColumn, stage: BoardStage): HTMLElement {
  return stage === 'vision' ? visionCell(store, column) : goalCell(store, column, stage);
}

/** The head of a column, which opens the page of its pillar. */
function columnHead({ data }: PlanStore, pillar: Pillar | undefined, { go }: Navigation): HTMLElement {
  if (!pillar) return makeSpan('vb-head is-none', makeSpan('glyph', '·'), 'No pillar');
  const { id, name, glyph } = pillar;
  const colour = pillarColor(data, pillar);
  const head = makeButton(
    'vb-head',
    () => go('pillar', id),
    glyph ? renderGlyph(glyph, colour, 17) : makeSpan('glyph', '•'),
    makeSpan('vb-name', name),
  );
  head.style.setProperty('--tint', colour);
  head.dataset.record = `pillar:${id}`;
  return head;
}

/** The columns one below the other, for a phone. */
function stack(
  columns: readonly PillarBoardColumn[],
  stages: readonly BoardStage[],
  head: (column: PillarBoardColumn) => HTMLElement,
  cell: (column: PillarBoardColumn, stage: BoardStage) => HTMLElement,
): HTMLElement {
  return makeDiv(
    'vb-stack',
    columns.map((column) =>
      buildElement(
        'section',
        { class: 'vb-column' },
        buildElement('h2', null, head(column)),
        stages.map((stage) => [
          buildElement('h3', { class: 'vb-row-name' }, stageLabel(stage)),
          cell(column, stage),
        ]),
      ),
    ),
  );
}

/** The columns side by side, as a table with a row for each stage. */
function table(
  columns: readonly PillarBoardColumn[],
  stages: readonly BoardStage[],
  head: (column: PillarBoardColumn) => HTMLElement,
  cell: (column: PillarBoardColumn, stage: BoardStage) => HTMLElement,
): HTMLElement {
  return makeDiv(
    'vb-scroll',
    buildElement(
      'table',
      {
        class: columns.length > mostWideColumns ? 'vb-table is-dense' : 'vb-table',
        style: { '--columns': columns.length },
      },
      buildElement(
        'thead',
        null,
        buildElement(
          'tr',
          null,
          buildElement('td', { class: 'vb-corner' }),
          columns.map((column) => buildElement('th', { scope: 'col' }, head(column))),
        ),
      ),
      buildElement(
        'tbody',
        null,
        stages.map((stage) =>
          buildElement(
            'tr',
            null,
            buildElement('th', { class: 'vb-row-name', scope: 'row' }, makeSpan('', stageLabel(stage))),
            columns.map((column) => buildElement('td', null, cell(column, stage))),
          ),
        ),
      ),
    ),
  );
}

/** Returns a function that draws the head of a column. The heads can be dragged sideways to reorder the columns. */
function movableHeads(store: PlanStore, navigation: Navigation): (column: PillarBoardColumn) => HTMLElement {
  const heads = new Map<HTMLElement, string>();
  return ({ pillar }) => {
    const head = columnHead(store, pillar, navigation);
    if (!pillar) return head;
    const { id, name } = pillar;
    heads.set(head, id);
    head.title = `${name}. Drag sideways to move this column.`;
    bindSidewaysDrag(head, {
      elements: () => [...heads.keys()],
      drop(before) {
        moveBoardColumn(store, id, before && heads.get(before));
      },
    });
    return head;
  };
}

/** The Vision board with a column for each pillar. */
export function renderPillarView(store: PlanStore, navigation: Navigation): HTMLElement {
  const { data } = store;
  const { columns } = pillarBoard(data);
  if (columns.length === 0) return renderNoColumns(store, navigation);
  const stages = shownStages(data);
  const isBare = stages.includes('vision') && boardVisions(data).length === 0;
  const cell = (column: PillarBoardColumn, stage: BoardStage) => renderCell(store, column, stage);
  const board = isPhoneWidth()
    ? stack(columns, stages, ({ pillar }) => columnHead(store, pillar, navigation), cell)
    : table(columns, stages, movableHeads(store, navigation), cell);
  return makeDiv('', isBare && renderBoardStart(), board);
}
