/*
 * Builds the controls that change the layout of a shared list: a Group & Sort button with a column
 * adder beside it, and a switch between rows and columns. What they show is derived from the
 * `look` in the share's meta, which is read through the engine whenever a control or editor model
 * is built. Choices of grouping, sorting and shape go back through `engine.setLook`, while columns
 * are read and written through the shared lane editor. The editor gets a function that builds its
 * model, not a finished model, so it can ask for the current state after a change.
 */
import { listShapeChoices, shapeButtons } from '#boards/group-sort/board-group-sort.ts';
import { groupSortLabel, openGroupSort } from '#boards/group-sort/group-sort.ts';
import type { ColumnRow, ColumnsSectionModel, GroupSortModel } from '#boards/group-sort/group-sort-model.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { recordById } from '#foundation/records.ts';
import { makeButton, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { boardGroupOptions, boardSortOptions, normalizeBoardView } from '#plan/boards/board-view.ts';
import { columnRuleLabel, columnRules, laneRuleOf } from '#plan/boards/column-rules.ts';
import { laneWord, laneWordTitle, mainSlot } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import { randomId } from '#plan/document/ids.ts';
import type { SharedLook } from '#plan/sharing/share-state.ts';
import { openSharedColumnSettings, sharedLaneEditor } from './shared-lanes.ts';

const refusalMs = 2_600;
/**
 * The group id for a list that shows its own columns, so no automatic grouping. The columns
 * section of the editor has an empty string for the same state, and `auto` and `setAuto` below
 * translate between the two.
 */
const ownColumns = 'column';
/** Without grouping by pillar, because pillars belong to the owner's plan. */
const sharedGroupOptions = boardGroupOptions.filter(({ id }) => id !== 'pillar');

/** The grouping and sorting of a shared list, with checked values and defaults. */
export function sharedBoardView({ group, sort, dir, pinnedFirst }: SharedLook = {}) {
  // A stored 'pillar' is read as the list's own columns, in keeping with `sharedGroupOptions`,
  // which doesn't offer it.
  return normalizeBoardView({ group: group === 'pillar' ? ownColumns : group, sort, dir, pinnedFirst });
}

/** Whether the columns of a shared list are side by side or one below the other. */
export function sharedShape({ shape }: SharedLook = {}): 'list' | 'kanban' {
  // Any value but 'list' counts as 'kanban', also a missing one, so a share without a look has its
  // columns side by side.
  return shape === 'list' ? 'list' : 'kanban';
}

/**
 * Undefined if the share is unknown or has no meta or look. The default parameters of
 * `sharedBoardView` and `sharedShape` then step in.
 */
const lookOf = (engine: ShareEngine, shareId: string) => engine.share(shareId)?.meta?.look;

function sharedColumnsModel(
  engine: ShareEngine,
  shareId: string,
  anchor: () => HTMLElement,
): ColumnsSectionModel {
  const { lanes: readLanes, set } = sharedLaneEditor(engine, shareId);
  const lanes = readLanes();
  const shape = sharedShape(lookOf(engine, shareId));
  const { group } = sharedBoardView(lookOf(engine, shareId));
  const isGrouped = group !== ownColumns;
  // While an automatic grouping is on, all of the list's own columns are marked as off. Only a
  // column with a rule gets a second line that tells the rule.
  const rowOf = (lane: Lane): ColumnRow => {
    const rule = laneRuleOf(lane);
    return { id: lane.id, name: lane.name, off: isGrouped, ...(rule && { sub: columnRuleLabel(rule) }) };
  };
  const add = (lane: Pick<Lane, 'name' | 'rule' | 'done'>) => {
    // The id is made here, so that the new column can be found in the document after the redraw.
    const id = randomId('ln');
    // The lanes are read again because others may have been added since this model was built. With
    // lanes numbered 0, 1 and 2, the new one gets order 3 and comes last.
    const known = readLanes();
    set([...known, { id, order: known.length, slot: mainSlot, ...lane }]);
    drawNow();
    // The redrawn columns first return to where they were scrolled to.
    queueMicrotask(() => {
      // This finds nothing if the new column isn't drawn. There is no scrolling then, and the
      // settings open at the anchor instead of the column's own gear.
      const column = document.querySelector(`.shared-strip [data-column="${CSS.escape(id)}"]`);
      column?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
      const gear = column?.querySelector<HTMLElement>('.bcol-gear') ?? anchor();
      // Columns with a rule and the Done column come with a fitting name. Only a plain one opens
      // its settings at once, with the name selected for typing over.
      if (lane.rule || lane.done) return;
      openSharedColumnSettings(engine, shareId, id, gear);
      const name = document.querySelector<HTMLInputElement>('.column-settings input');
      name?.focus();
      name?.select();
    });
  };
  const custom = lanes.filter((lane) => !laneRuleOf(lane)).map(rowOf);
  return {
    word: laneWordTitle(shape),
    custom,
    customNote:
      isGrouped && custom.length > 0 ? `Dimmed ${laneWord(shape)}s come back when you pick None.` : undefined,
    smart: lanes.filter(laneRuleOf).map(rowOf),
    autos: sharedGroupOptions.filter(({ id }) => id !== ownColumns),
    auto: isGrouped ? group : '',
    // An empty id means that no automatic grouping was picked, and is stored as 'column'.
    setAuto: (id) => void engine.setLook(shareId, { look: { group: id || ownColumns } }),
    addCustom: () => add({ name: `New ${laneWord(shape)}` }),
    addRule: (rule) => add({ name: recordById(columnRules, rule)?.name ?? 'Smart', rule }),
    addDone: lanes.some(({ done }) => done) ? undefined : () => add({ name: 'Done', done: true }),
    addFilter: () => showLightToast('Advanced columns are made by the owner.', refusalMs),
    defaultOk: !lanes.some(({ rule }) => rule === 'default'),
    habitsOk: false,
    // The anchor is looked up at the click, since the button may have been replaced since the
    // model was built.
    settings: (laneId) => openSharedColumnSettings(engine, shareId, laneId, anchor()),
  };
}

/** The layout of a shared list for the Group & Sort editor. Changes apply to everybody. */
function sharedGroupSortModel(
  engine: ShareEngine,
  shareId: string,
  anchor: () => HTMLElement,
): GroupSortModel {
  const look = lookOf(engine, shareId);
  const { group, sort } = sharedBoardView(look);
  const change = (changes: SharedLook) => void engine.setLook(shareId, { look: changes });
  const setGroup = (picked: string) => change({ group: picked });
  return {
    shows: listShapeChoices.toReversed(),
    show: sharedShape(look),
    setShow: (shape) => change({ shape }),
    groups: sharedGroupOptions,
    group,
    setGroup,
    columns: sharedColumnsModel(engine, shareId, anchor),
    sorts: boardSortOptions,
    sort,
    setSort: (picked) => change({ sort: picked }),
    // The shape isn't among these fields, so a reset doesn't ask for another one.
    reset: () => change({ group: ownColumns, sort: 'manual', dir: 'asc', pinnedFirst: true }),
  };
}

/** The button with which a co-owner groups, sorts and arranges a shared list. */
export function sharedGroupSortControl(engine: ShareEngine, shareId: string): HTMLElement {
  const look = lookOf(engine, shareId);
  const { group, sort } = sharedBoardView(look);
  // The mark shows that grouping or sorting differs from 'column' and 'manual'. Direction and
  // pinned tasks don't count: a list with its own columns in manual order has no mark, even if
  // `pinnedFirst` is off.
  const mark = group !== ownColumns || sort !== 'manual' ? ' on' : '';
  // Each change redraws the bar with this button while the editor stays open, so the button has to be looked up.
  const buttonNow = () => document.querySelector<HTMLElement>('.shared-sort') ?? button;
  const open = (anchor: HTMLElement, add?: 'custom') =>
    openGroupSort(anchor, () => sharedGroupSortModel(engine, shareId, buttonNow), add && { add });
  const button = makeButton(
    `text-btn shared-sort${mark}`,
    () => open(button),
    buildIcon(iconPaths.sort, 13),
    groupSortLabel(),
  );
  button.title = 'Group and sort';
  const shape = sharedShape(look);
  // This opens the same editor, but tells it to begin with adding a custom column.
  const adder = makeButton('text-btn', () => open(adder, 'custom'), `+ ${laneWordTitle(shape)}`);
  adder.title = `Add a ${laneWord(shape)} to this list`;
  return makeSpan(`bar-group${mark}`, button, adder);
}

/** The switch with which a co-owner shows a shared list as rows or as columns. */
export function sharedShapeSwitch(engine: ShareEngine, shareId: string): HTMLElement {
  const current = sharedShape(lookOf(engine, shareId));
  return shapeButtons(current, (shape) => void engine.setLook(shareId, { look: { shape } }));
}
