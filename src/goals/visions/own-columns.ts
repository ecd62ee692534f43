import './own-columns.css';
import { focusDrawnField, focusFieldOpener, opensAddField } from '#boards/add-field.ts';
import { placeOfId } from '#foundation/records.ts';
import type { DragItem } from '#foundation/ui/drag.ts';
import { bindSortableDrop, sortableMove } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel, textInput } from '#foundation/ui/fields.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import {
  areVisionsShown,
  boardGoals,
  type OwnColumn,
  ownBoard,
  pillarForGoal,
} from '#plan/goals/vision-board.ts';
import { passedItems } from '#plan/pages/reorder.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addNewGoal } from '#tasks/capture/add-new-item.ts';
import { addColumn, placeOnColumn, renameColumn } from './board-changes.ts';
import { boardField } from './board-state.ts';
import { renderVisionCard } from './vision-card.ts';
import { addCardButton, cardList, renderBoardGoal } from './vision-cells.ts';
import { openVisionEditor } from './vision-editor.ts';

const goalCardFields = { photo: true, title: true, date: true, outcome: false, pillar: true, stage: true };

/** Moves a vision or a goal into a column, before the card at `index`. */
function drop(store: PlanStore, { id, goals, visions }: OwnColumn, item: DragItem, index: number): void {
  const isGoal = item.kind === 'vision';
  const ids = (isGoal ? goals : visions).map((each) => each.id);
  store.batch(isGoal ? 'Moved the goal' : 'Moved a vision', () => {
    if (!ids.includes(item.id)) {
      placeOnColumn(store, item.id, id, isGoal);
      ids.push(item.id);
    }
    if (isGoal) store.reorderGoal(ids, item.id, index);
    else store.reorderPillarVision(ids, item.id, index);
  });
}

function goalBox(store: PlanStore, column: OwnColumn): HTMLElement {
  const { id, name, goals, visions } = column;
  const pillarId = pillarForGoal(store.data, visions);
  const add = () => {
    if (!pillarId) return;
    const goal = store.batch('Added a goal', () => {
      const added = addNewGoal(store, 'New goal', { pillarId, stage: 'goal' });
      placeOnColumn(store, added.id, id, true);
      return added;
    });
    openScreen('openGoalPopover', store, goal.id);
  };
  const box = cardList(
    goals.map((goal) => renderBoardGoal(store, goal, goalCardFields)),
    pillarId ? addCardButton(name ? `A new goal in ${name}` : 'A new goal', add) : undefined,
  );
  bindSortableDrop(box, '.vcard', {
    kind: 'vision',
    // The goals of a column are grouped by their category.
    moves(item, index) {
      const from = placeOfId(goals, item.id);
      const category = goals[from] && goalCategory(goals[from]);
      return from < 0 || passedItems(goals, from, index).some((goal) => goalCategory(goal) === category);
    },
    drop(item, index) {
      drop(store, column, item, index);
    },
  });
  return box;
}

function visionBox(store: PlanStore, { id, name, visions }: OwnColumn): HTMLElement {
  const [first] = userPillars(store.data);
  const add = () => {
    if (!first) return;
    const vision = store.batch('Added a vision', () => {
      const added = store.addPillarVision(first.id);
      if (id) placeOnColumn(store, added.id, id);
      return added;
    });
    openVisionEditor(store, vision.id, { isNew: true, focusTitle: true });
  };
  return cardList(
    visions.length > 0
      ? visions.map((vision) => renderVisionCard(store, vision))
      : [makeDiv('vb-empty', 'Empty')],
    first && addCardButton(name ? `A new vision in ${name}` : 'A new vision', add),
  );
}

function columnName(store: PlanStore, { id, name = '' }: OwnColumn): HTMLElement {
  const rename = (typed: string) => renameColumn(store, id, typed);
  return buildElement('h2', { class: 'vb-own-name' }, id ? renameableLabel(name, '', rename) : 'Unsorted');
}

/** The button that adds a column, or the open form for its name. */
function columnAdder(store: PlanStore, hasColumns: boolean): HTMLElement {
  const place = 'column';
  const show = (field: typeof boardField.value) => {
    boardField.value = field;
  };
  const open = boardField.value;
  if (open?.place !== place) {
    const start = () => show({ place, text: '' });
    const opener = hasColumns
      ? addCardButton('Add column', start)
      : makeButton('vb-first-column', start, '+ Add column');
    return opensAddField(opener, place);
  }
  const close = () => {
    show(undefined);
    focusFieldOpener(place);
  };
  const add = () => {
    const name = field.value.trim();
    if (!name) {
      field.focus();
      return;
    }
    addColumn(store, name);
    close();
  };
  const field = textInput('Column name', open.text);
  field.ariaLabel = 'New column name';
  field.addEventListener('input', () => {
    open.text = field.value;
  });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    add();
  });
  takeEscape(field, () => {
    close();
    return true;
  });
  focusDrawnField(field);
  return makeDiv(
    'vb-new-column',
    field,
    makeButton('mini-btn is-main', add, 'Add column'),
    makeButton('mini-btn', close, 'Cancel'),
  );
}

/** Moves the focused card by keys: up or down in its column, or into the previous or next column. */
function bindCardKeys(board: HTMLElement, move: (item: DragItem, column: number) => void): void {
  board.addEventListener('keydown', (event) => {
    const card = event.target instanceof Element && event.target.closest<HTMLElement>('.vcard, .vision-card');
    if (!event.altKey || !card) return;
    const [kind = '', id = ''] = card.dataset.record?.split(':') ?? [];
    const columns = [...board.querySelectorAll('.vb-own')];
    const at = columns.findIndex((column) => column.contains(card));
    const moveAside = (to: number) => {
      move({ kind, id }, to);
      sayAloud(() => document.activeElement?.closest('.vb-own')?.ariaLabel);
    };
    const steps: Record<string, () => void> = {
      ArrowUp: () => sortableMove(card, { kind, id }, 'up')?.(),
      ArrowDown: () => sortableMove(card, { kind, id }, 'down')?.(),
      ArrowLeft: () => moveAside(at - 1),
      ArrowRight: () => moveAside(at + 1),
    };
    const step = !event.defaultPrevented && steps[event.key];
    if (!step) return;
    event.preventDefault();
    step();
  });
}

/** The Vision board with custom columns. */
export function renderOwnColumns(store: PlanStore): HTMLElement {
  const columns = ownBoard(store.data);
  const hasGoals = boardGoals(store.data).length > 0;
  const hasVisions = areVisionsShown(store.data);
  const hasOwn = columns.some(({ id }) => id);
  const elements = columns.map((column) => {
    const element = buildElement(
      'section',
      { class: 'vb-own', 'aria-label': column.name ?? 'Unsorted' },
      columnName(store, column),
      hasGoals && goalBox(store, column),
      hasVisions && visionBox(store, column),
    );
    bindSortableDrop(element, '.vision-card', {
      kind: 'pvision',
      drop(item, index) {
        drop(store, column, item, index);
      },
    });
    return element;
  });
  const board = makeDiv('vb-scroll vb-owns', elements, columnAdder(store, hasOwn));
  bindCardKeys(board, (item, to) => {
    const column = columns[to];
    if (!column) return;
    drop(store, column, item, (item.kind === 'vision' ? column.goals : column.visions).length);
  });
  return board;
}
