import type { BoardRef } from '#foundation/basic-types.ts';
import { makeButton, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import {
  boardGroupOptions,
  boardSortOptions,
  isDefaultBoardView,
  normalizeBoardView,
  splitOf,
  splitOptions,
  swimlaneGroupOf,
} from '#plan/boards/board-view.ts';
import { laneWord, laneWordTitle } from '#plan/boards/lanes.ts';
import { visibleFieldOptions } from '#plan/settings/test-features.ts';
import { type ListShape, listShapeOf } from '#store/list-shape.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { boardColumnsModel } from './columns-model.ts';
import { groupSortLabel, openGroupSort } from './group-sort.ts';
import type { GroupSortChoice, GroupSortModel } from './group-sort-model.ts';

const ownColumns = 'column';
const ownLanes = 'custom';
const noSplit: GroupSortChoice = { id: 'none', label: 'None' };

/** The shapes in which a list can be shown. */
export const listShapeChoices: readonly { id: ListShape; label: string; icon: IconName }[] = [
  { id: 'list', label: 'List', icon: 'rows' },
  { id: 'kanban', label: 'Columns', icon: 'columns' },
];

const plainChoices = (options: readonly GroupSortChoice[]): GroupSortChoice[] =>
  options.map(({ id, label }) => ({ id, label }));

/** The order of groups that the person has chosen, by grouping. */
function sequences(stored: unknown): Record<string, unknown> {
  return typeof stored === 'object' && stored !== null ? { ...stored } : {};
}

const hasOrder = (stored: unknown, group: string): boolean => {
  const order = sequences(stored)[group];
  return Array.isArray(order) && order.length > 0;
};

function withoutOrder(stored: unknown, group: string): Record<string, unknown> {
  const { [group]: _given, ...others } = sequences(stored);
  return others;
}

/** Describes how the tasks of a board are grouped and sorted, with the functions that change it. */
export function buildGroupSortModel(store: PlanStore, { kind, id }: BoardRef): GroupSortModel {
  const stored = store.mainBlockView(kind, id);
  const { group, sort } = normalizeBoardView(stored);
  const change = (patch: Record<string, unknown>) => store.setMainBlockView(kind, id, patch);
  const setGroup = (picked: string) => change({ group: picked });
  const isList = kind === 'list';
  // The page of a goal has all its tasks in one column, so they can only be put under headings there.
  const hasColumns = kind !== 'goal';
  const groups = plainChoices(visibleFieldOptions(store.data, boardGroupOptions)).map((choice) =>
    choice.id === ownColumns && !hasColumns ? { id: ownColumns, label: 'None' } : choice,
  );
  const shape = isList ? listShapeOf(store, id) : undefined;
  const lane = isList ? swimlaneGroupOf(stored, group) : ownLanes;

  return {
    ...(isList && {
      shows: listShapeChoices.toReversed().map(({ id, label }) => ({ id, label })),
      show: shape,
      setShow: (picked: string) => store.setListShape(id, picked),
      lanes: [
        { id: ownLanes, label: 'Custom' },
        ...groups.filter((choice) => choice.id !== ownColumns && choice.id !== group),
      ],
      lane,
      setLane: (picked: string) => change({ laneGroup: picked === ownLanes ? undefined : picked }),
    }),
    groups,
    group,
    setGroup,
    ...(hasColumns && {
      columns: boardColumnsModel(store, kind, id, shape, groups, setGroup),
      splits: [
        noSplit,
        ...splitOptions.filter((option) => option.id !== group && !(isList && option.id === 'list')),
      ],
      split: splitOf(stored, group),
      setSplit: (picked: string) => change({ split: picked === noSplit.id ? undefined : picked }),
    }),
    sorts: plainChoices(visibleFieldOptions(store.data, boardSortOptions)),
    sort,
    setSort: (picked) => change({ sort: picked }),
    ordered: hasOrder(stored.groupSeqs, group) || (lane !== ownLanes && hasOrder(stored.laneSeqs, lane)),
    resetOrder: () =>
      change({
        groupSeqs: withoutOrder(stored.groupSeqs, group),
        laneSeqs: withoutOrder(stored.laneSeqs, lane),
      }),
    reset: () =>
      change({
        group: ownColumns,
        columns: 'custom',
        sort: 'manual',
        dir: 'asc',
        pinnedFirst: undefined,
        split: undefined,
        laneGroup: undefined,
        groupSeqs: undefined,
        laneSeqs: undefined,
      }),
  };
}

/** Opens the Group & Sort editor at the place where new columns are added. */
export function openAddLane(store: PlanStore, board: BoardRef, anchor: HTMLElement | undefined): void {
  openGroupSort(anchor, () => buildGroupSortModel(store, board), { add: 'custom' });
}

/** The button that adds a column to a list. */
export function addLaneButton(store: PlanStore, board: BoardRef): HTMLButtonElement {
  const shape = listShapeOf(store, board.id);
  const button = makeButton('text-btn', () => openAddLane(store, board, button), `+ ${laneWordTitle(shape)}`);
  button.title = `Add a ${laneWord(shape)} to this list`;
  return button;
}

/**
 * The button that opens the Group & Sort editor for a board. It is highlighted unless the board has the default
 * grouping and sorting.
 */
export function groupSortButton(store: PlanStore, board: BoardRef): HTMLElement {
  const view = normalizeBoardView(store.mainBlockView(board.kind, board.id));
  const isOn = !isDefaultBoardView(view);
  const grouping = boardGroupOptions.find(({ id }) => id === view.group)?.label ?? '';
  const mark = isOn ? ' on' : '';
  const button = makeButton(
    `text-btn${mark}`,
    () => openGroupSort(button, () => buildGroupSortModel(store, board)),
    buildIcon(iconPaths.sort, 13),
    groupSortLabel(),
  );
  button.title = isOn ? `Grouped by ${grouping.toLowerCase()}` : 'Group and sort';
  return makeSpan(`bar-group${mark}`, button, board.kind === 'list' && addLaneButton(store, board));
}

/** Two buttons that switch a list between rows and columns. */
export function shapeButtons(current: ListShape, pick: (shape: ListShape) => void): HTMLElement {
  const group = makeSpan(
    'bar-shapes',
    listShapeChoices.map(({ id, label, icon }) => {
      const isOn = id === current;
      const button = makeButton(
        isOn ? 'icon-btn on' : 'icon-btn',
        () => !isOn && pick(id),
        buildIcon(iconPaths[icon], 14),
      );
      button.title = `Show this list as ${label}`;
      button.ariaLabel = button.title;
      button.ariaPressed = String(isOn);
      return button;
    }),
  );
  group.role = 'group';
  group.ariaLabel = 'Shape';
  return group;
}

/** The buttons that change the shape of a list in the plan. */
export function listShapeSwitch(store: PlanStore, listId: string): HTMLElement {
  return shapeButtons(listShapeOf(store, listId), (shape) => store.setListShape(listId, shape));
}
