import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { pillarOfList, userPillars } from '#plan/goals/pillars.ts';
import { groupedListOptions } from '#plan/lists/grouped-lists.ts';
import { listChoices } from '#plan/lists/list-choices.ts';
import { listLabel } from '#plan/lists/owned-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { listGlyphMark, openListPicker } from './list-picker.ts';

/** The current list of an item, and the function that is called when the person changes it. */
export interface WhereOptions {
  listId?: string | null | undefined;
  onChange?: ((listId: string) => void) | undefined;
  /** The CSS class of the controls. */
  cls?: string;
  /** Habits can be on no list, but not in the Inbox. */
  forHabit?: boolean;
}

/**
 * Controls for choosing a list, which can be used alternatively: menus for a pillar and one of its lists, or a button
 * that offers all lists.
 */
export interface WherePickers {
  pillar: HTMLSelectElement;
  board: HTMLSelectElement;
  where: HTMLButtonElement;
  /** The id of the chosen list, or an empty string for none. */
  value: () => string;
  /** Shows another list without calling `onChange`. */
  set: (listId: string) => void;
}

function option(value: string, label: string): HTMLOptionElement {
  return buildElement('option', { value }, label);
}

/** Creates the controls for the list of a task or habit. */
export function buildWherePickers(store: Pick<PlanStore, 'data'>, options: WhereOptions = {}): WherePickers {
  const { onChange, cls = 'cmp-input', forHabit = false } = options;
  const { data } = store;
  const inbox = data.lists.find(({ isInbox }) => isInbox);
  const usual = forHabit ? '' : (inbox?.id ?? '');
  let chosen = options.listId || usual;

  const pillar = buildElement(
    'select',
    // Otherwise, a menu with few options would turn into buttons, and here the number changes with the plan.
    { class: cls, 'aria-label': 'Pillar', dataset: { keepSelect: '' } },
    option('', 'None'),
    userPillars(data).map(({ id, name }) => option(id, name)),
  );
  const board = buildElement('select', { class: cls, 'aria-label': 'List', dataset: { keepSelect: '' } });
  const where = makeButton(`${cls} where-btn`, () => {
    openListPicker(where, store, chosen, (listId) => pick(listId), { forHabit });
  });
  where.ariaHasPopup = 'dialog';

  const fillBoard = () => {
    const choices = listChoices(data, pillar.value, { forHabit });
    if (!choices.length && !forHabit && inbox) choices.push({ id: inbox.id, label: inbox.name });
    setChildren(
      board,
      choices.map(({ id, label }) => option(id, label)),
    );
  };
  const showWhere = () => {
    const shown = groupedListOptions(data, { forHabit })
      .flatMap(({ lists }) => lists)
      .find(({ id }) => id === chosen);
    const list = recordById(data.lists, chosen);
    const label = shown?.label ?? (list && listLabel(data, list)) ?? (forHabit ? 'No list' : inbox?.name);
    setChildren(where, listGlyphMark(data, shown ?? {}), makeSpan('one-line', label ?? ''));
    where.ariaLabel = `List: ${label}`;
  };
  const set = (listId: string) => {
    chosen = listId || usual;
    pillar.value = pillarOfList(data, chosen) ?? '';
    fillBoard();
    const list = recordById(data.lists, chosen);
    if (list && ![...board.options].some(({ value }) => value === chosen)) {
      board.append(option(chosen, listLabel(data, list)));
    }
    board.value = chosen;
    if (board.selectedIndex < 0) board.selectedIndex = 0;
    showWhere();
  };
  const pick = (listId: string) => {
    set(listId);
    onChange?.(chosen);
  };

  pillar.addEventListener('change', () => {
    fillBoard();
    chosen = board.value;
    showWhere();
    onChange?.(chosen);
  });
  board.addEventListener('change', () => pick(board.value));
  set(chosen);
  return { pillar, board, where, value: () => chosen, set };
}
