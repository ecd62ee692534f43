/*
 * Builds the rows of the settings pane for a box from the config of its block and the board that
 * `boardOfBox` finds for it. A pick goes one of two ways: `write` gets just the changed fields of
 * the box's config, while the store gets changes that belong to the list or board behind it, such
 * as a list's shape or its done lane. Whether the box is the main box of a list decides which way
 * the shape goes and how an unset `holdsHabits` is read. Rows that don't apply leave an empty
 * array, `false` or `undefined` in the content.
 */
import { listShapeChoices } from '#boards/group-sort/board-group-sort.ts';
import type { BoardRef } from '#foundation/basic-types.ts';
import { configSectionHead, selectRow, switchRow } from '#foundation/ui/setting-rows.ts';
import type { BlockSettingsContext, BlockSettingsRows } from '#pages/block-kinds.ts';
import { cardFieldsPane } from '#pages/settings/card-rows.ts';
import { doneTasksFields } from '#pages/settings/done-task-rows.ts';
import {
  boardGroupOptions,
  boardSortOptions,
  columnOrderOptions,
  normalizeBoardView,
} from '#plan/boards/board-view.ts';
import { laneSlot, mainSlot } from '#plan/boards/lanes.ts';
import { itemBoxShapeOf, offeredItemBoxShapes } from '#plan/pages/item-box-shapes.ts';
import { visibleFieldOptions } from '#plan/settings/test-features.ts';
import { listShapeOf } from '#store/list-shape.ts';
import { boardOfBox, slotOf } from './box-place.ts';

/** The setting for the list that a box shows. Boxes that follow the board of their page don't have it. */
function listRows(context: BlockSettingsContext): HTMLElement[] {
  const { store, block, write } = context;
  const { board } = block.config;
  // A box without a `board` of its own still gets the picker if no board is found for it, since it
  // would otherwise have nothing to show.
  if (!board && boardOfBox(context)) return [];
  const lists = store
    .boards()
    .filter(({ kind, hidden }) => kind === 'list' && !hidden)
    .map(({ id, name }) => ({ id: `list:${id}`, label: name }));
  const current = typeof board === 'string' ? board : '';
  // The select needs an option for its current value. If the config names a list that was deleted
  // or is now hidden, that id stays selectable as "(gone)" instead of another list seeming to be
  // picked.
  if (!lists.some(({ id }) => id === current)) {
    lists.unshift({ id: current, label: current ? '(gone)' : 'Pick a list' });
  }
  // The first pick also sets the slot to the main one. A later change from one list to another
  // leaves `slot` out, so the box goes on showing the same part of the board.
  return [
    configSectionHead('List'),
    selectRow('Shows', current, lists, (picked) =>
      write(current ? { board: picked } : { board: picked, slot: mainSlot }),
    ),
  ];
}

/** The list, if this is the main box of one. The box can be on any page. */
function mainBoxList(context: BlockSettingsContext): BoardRef | undefined {
  const board = boardOfBox(context);
  return board?.kind === 'list' && slotOf(context.block.config) === mainSlot ? board : undefined;
}

/** The setting for the shape of the box. The main box of a list uses the shape of the list. */
function shapeRow(context: BlockSettingsContext): HTMLElement {
  const { store, block, write } = context;
  const list = mainBoxList(context);
  if (list) {
    // This goes to the store and not to `write`, so the shape is kept with the list and not in the
    // config of this box.
    return selectRow('Shape', listShapeOf(store, list.id), listShapeChoices, (shape) =>
      store.setListShape(list.id, shape),
    );
  }
  return selectRow('Shape', itemBoxShapeOf(block.config).id, offeredItemBoxShapes, (shape) =>
    write({ shape }),
  );
}

/**
 * Reads the config through `normalizeBoardView`, so the selects have a value to show even where
 * the config leaves one out. Direction is dropped only if tasks are sorted by hand and columns are
 * in custom order too. With `sort` "manual" and any other column order, it still shows.
 */
function viewRows({ store, block, write }: BlockSettingsContext): (HTMLElement | false)[] {
  const { group, columns, sort, dir, pinnedFirst } = normalizeBoardView(block.config);
  // Applied to the group and sort options, which depend on the plan's data. The column orders are
  // offered in full.
  const offered = <Option extends { id: string; label: string }>(options: readonly Option[]) =>
    visibleFieldOptions(store.data, options);
  const isPinnedFirst = pinnedFirst !== false;
  const directions = [
    { id: 'asc', label: 'Ascending' },
    { id: 'desc', label: 'Descending' },
  ];
  return [
    selectRow('Group by', group, offered(boardGroupOptions), (id) => write({ group: id })),
    selectRow('Column order', columns, columnOrderOptions, (id) => write({ columns: id })),
    selectRow('Sort by', sort, offered(boardSortOptions), (id) => write({ sort: id })),
    switchRow({
      label: 'Priority Pin first',
      on: isPinnedFirst,
      // Unset counts as on, so switching it on again clears the field, and only "off" is stored as
      // `false`.
      flip: () => write({ pinnedFirst: isPinnedFirst ? false : undefined }),
    }),
    (sort !== 'manual' || columns !== 'custom') &&
      selectRow('Direction', dir, directions, (id) => write({ dir: id })),
  ];
}

/** The setting for the column to which tasks move when they are done. Only on the page's own board. */
function doneLaneRow(context: BlockSettingsContext): HTMLElement | undefined {
  const { store, block } = context;
  // A box with a `board` in its config gets no such row, even if that is the same board as the
  // page's.
  const board = block.config.board ? undefined : boardOfBox(context);
  if (!board) return undefined;
  const slot = slotOf(block.config);
  const lanes = store.lanes(board.kind, board.id).filter((lane) => laneSlot(lane) === slot);
  // With a single lane in the slot, there is no other column to which a done task could move.
  if (lanes.length < 2) return undefined;
  const choices = [
    { id: '', label: 'Stay where they are' },
    ...lanes.map(({ id, name }) => ({ id, label: name })),
  ];
  return selectRow('Move to column', lanes.find(({ done }) => done)?.id ?? '', choices, (id) =>
    store.setDoneLane(board.kind, board.id, id || null),
  );
}

/** The settings of an Item Box. */
export function itemBoxSettingsRows(context: BlockSettingsContext): BlockSettingsRows {
  const { block, write } = context;
  const { holdsPictures } = block.config;
  const isList = mainBoxList(context) !== undefined;
  // Unset means yes in the main box of a list and no in any other box. So `undefined` gives `true`
  // in the first case and `false` in the second.
  const holdsHabits = isList ? block.config.holdsHabits !== false : block.config.holdsHabits === true;
  const hidesHabits = !isList && holdsHabits && normalizeBoardView(block.config).group !== 'column';
  return {
    content: [
      listRows(context),
      configSectionHead('Layout'),
      shapeRow(context),
      viewRows(context),
      configSectionHead('Can hold'),
      switchRow({
        label: 'Habits',
        on: holdsHabits,
        ...(hidesHabits && { title: 'Hidden while grouped.' }),
        // Writes an explicit `true` or `false`, because clearing the field would switch habits
        // back on in the main box of a list.
        flip: () => write({ holdsHabits: !holdsHabits }),
      }),
      switchRow({
        label: 'Pictures',
        on: holdsPictures === true,
        flip: () => write({ holdsPictures: holdsPictures !== true }),
      }),
      configSectionHead('Done tasks'),
      doneTasksFields(context),
      doneLaneRow(context),
    ],
    cards: cardFieldsPane(context, ['task', 'note', ...(holdsHabits ? ['habit'] : [])]),
  };
}
