import { type ColumnLaneControls, feedColumnId, renderBoardColumn } from '#boards/board-column.ts';
import { openColumnSettings } from '#boards/open-column-settings.ts';
import { bindBoardKeys, takeByKeys } from '#boards/strip/keys.ts';
import { columnsInSight, inBands, placeOfColumn, renderStripBox } from '#boards/strip/strip-box.ts';
import { latest } from '#foundation/records.ts';
import type { DragItem } from '#foundation/ui/drag.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { nearPart, settledPart, standingDiv } from '#foundation/ui/parts.ts';
import { bindGroupOrderDrag } from '#pages/group-order-drag.ts';
import { columnRuleLabel, filterRule, otherMatchingColumns } from '#plan/boards/column-rules.ts';
import { laneWordTitle } from '#plan/boards/lanes.ts';
import { applySequence } from '#plan/boards/saved-order.ts';
import { type FeedColumn, groupFeedItems, nofitKey } from '#plan/feeds/feed-columns.ts';
import type { FeedItem } from '#plan/feeds/feed-item.ts';
import { type FeedOwnColumn, type FeedSpec, feedGroupOptions } from '#plan/feeds/feed-spec.ts';
import { newRuleGroup } from '#plan/rules/rule-nodes.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import type { DrawnFeed } from './drawn-feed.ts';
import { feedAdds, sectionAddButton } from './feed-adds.ts';
import { dropInPlace, type FeedPlace, takesGroupDrop } from './feed-drops.ts';
import { ownColumnMark, ownFeedColumns } from './feed-group-sort.ts';
import { renderFeedItem } from './feed-item-view.ts';

/**
 * The box's own columns as they are now. Meanwhile another device, or an undo, may have grouped the box differently,
 * and they must not be lost by that.
 */
const ownColumnsOf = (spec: FeedSpec) => ownFeedColumns({ ...spec, group: 'columns' });

const isAmong = (items: readonly FeedItem[], item: DragItem) =>
  items.some(({ kind, id }) => kind === item.kind && id === item.id);

/** Lets items be dropped on a column or section. They are changed so that they belong there. */
export function bindFeedDrop(
  { store, own }: DrawnFeed,
  element: HTMLElement,
  place: FeedPlace,
  held: () => readonly FeedItem[],
): void {
  const accepts = (item: DragItem) =>
    place.some(({ group }) => takesGroupDrop(group, item.kind)) && !isAmong(held(), item);
  const take = (item: DragItem) => dropInPlace(store, place, item, own);
  bindDropTarget(element, { accepts, drop: take });
  takeByKeys(element, (item) => {
    if (!accepts(item)) return false;
    const { revision } = store;
    take(item);
    // What already fits here, but stands in an earlier column, goes on to the next one.
    return store.revision !== revision;
  });
}

/** The controls in the head of a custom column of the box. */
function ownColumnControls(feed: DrawnFeed, column: FeedOwnColumn): ColumnLaneControls {
  const { store, spec, own, change } = feed;
  const { id, rule } = column;
  const rewrite = (edit: (columns: FeedOwnColumn[]) => FeedOwnColumn[]) =>
    change((stored) => ({ cols: edit(ownColumnsOf(stored)) }));
  const set = (changes: Partial<FeedOwnColumn>) =>
    rewrite((columns) => columns.map((each) => (each.id === id ? { ...each, ...changes } : each)));
  const remove = () => rewrite((columns) => columns.filter((each) => each.id !== id));
  const rename = (to: string) => set({ name: to });
  const canDelete = own.length > 1;
  return {
    id: ownColumnMark(feed, id),
    rename,
    move: (step) =>
      rewrite((columns) => {
        const at = columns.findIndex((each) => each.id === id);
        const [moved, other] = [columns[at], columns[at + step]];
        return moved && other ? columns.with(at, other).with(at + step, moved) : columns;
      }),
    remove,
    canDelete,
    rule: columnRuleLabel(rule),
    settings: (anchor) =>
      openColumnSettings(anchor, {
        ...latest(ownColumnsOf(feed.spec), column),
        word: laneWordTitle(spec.shape),
        data: store.data,
        smartOnly: true,
        rename,
        setFilter: (next) => set({ rule: filterRule, filter: next }),
        setRule: (next, filter = newRuleGroup()) =>
          set(next === filterRule ? { rule: next, filter } : { rule: next ?? rule }),
        remove: canDelete ? remove : undefined,
      }),
  };
}

/**
 * Returns a function that draws items of a column. In a custom column, each task also shows which other columns it
 * fits.
 */
function drawItems(feed: DrawnFeed, { key }: FeedColumn) {
  const { own } = feed;
  const ownColumn = own.find(({ id }) => id === key);
  const noteFor = (item: FeedItem) => {
    const others = ownColumn && item.kind === 'task' ? otherMatchingColumns(own, item.task, ownColumn) : [];
    return others.length > 0
      ? makeDiv('bcol-fits', `Also fits ${others.map(({ name }) => name).join(', ')}`)
      : [];
  };
  return (items: readonly FeedItem[]): HTMLElement[] =>
    items.flatMap((item) => [renderFeedItem(feed, item) ?? [], noteFor(item)].flat());
}

/** The items of a column, divided into sections. */
function sections(
  feed: DrawnFeed,
  column: FeedColumn,
  split: string,
  sectionKeys: readonly string[],
): HTMLElement[] {
  const { store, spec } = feed;
  const inColumn = { group: spec.group, key: column.key };
  const drawn = groupFeedItems(store.data, column.items, split, spec.groupOrder).map((section) => {
    const { key, label, items, droppable } = section;
    const inSection = { group: split, key };
    const element = buildElement(
      'section',
      { class: items.length ? 'bcol-split' : 'bcol-split is-empty', 'aria-label': label },
      makeDiv(
        'bcol-split-head',
        buildElement('h3', { class: 'bcol-split-h' }, label || '—'),
        sectionAddButton(feed, [inColumn, inSection], label),
      ),
      drawItems(feed, column)(items),
    );
    if (droppable) {
      bindFeedDrop(feed, element, column.droppable ? [inSection, inColumn] : [inSection], () => items);
    }
    return { element, band: sectionKeys.indexOf(key) };
  });
  return inBands([], drawn, []);
}

/** Draws a column around the element with its items. The items change more often than the column. */
function renderFrame(
  feed: DrawnFeed,
  column: FeedColumn,
  zone: HTMLElement,
  held: () => readonly FeedItem[],
): HTMLElement {
  const { blockId, spec, own } = feed;
  const { group } = spec;
  const { key, label, items, droppable } = column;
  const place = [{ group, key }];
  const ownColumn = own.find((each) => each.id === key);
  const element = renderBoardColumn(
    {
      id: feedColumnId(key),
      label: label || '—',
      zone,
      adds: feedAdds(feed, place),
      lane: ownColumn && ownColumnControls(feed, ownColumn),
    },
    `feed:${blockId}:${key}`,
  );
  element.classList.toggle('is-empty', items.length === 0);
  if (droppable) {
    bindFeedDrop(feed, element, place, held);
    element.title = `Drop something here to put it in ${label}`;
  } else {
    element.classList.add('is-closed');
    element.title = feedGroupOptions.find(({ id }) => id === group)?.hint ?? '';
    // The description explains the grouping, and the place where the grouping is chosen says so already.
    element.ariaDescription = '';
  }
  element.classList.toggle('is-loose', key === nofitKey);
  element.classList.toggle('is-not-fitting', key === nofitKey);
  element.classList.toggle('is-priority', group === 'starred' && key === 'yes');
  return element;
}

function emptyHint(feed: DrawnFeed, column: FeedColumn): HTMLElement[] {
  const { group } = feed.spec;
  const [add] = feedAdds(feed, [{ group, key: column.key }]);
  if (column.items.length > 0 || !add || !(column.droppable || group === 'type')) return [];
  const orDrag = column.droppable ? ', or drag one here' : '';
  return [makeDiv('bcol-hint', `Add a ${add.label.toLowerCase()}${orDrag}.`)];
}

// The current items by the element that contains them. The frame around this element can be older than the items.
const heldItems = new WeakMap<HTMLElement, readonly FeedItem[]>();

/** Draws a column. `bind` is called with its frame whenever the frame has been redrawn. */
function renderColumn(
  feed: DrawnFeed,
  column: FeedColumn,
  sectionKeys: readonly string[],
  columnKeys: readonly string[],
  bind: (element: HTMLElement) => void,
): HTMLElement {
  const { spec, own, lens, done, place, blockId } = feed;
  const { split, shape } = spec;
  const { items, ...about } = column;
  const draw = drawItems(feed, column);
  const flat = () => (shape === 'strip' ? draw(items) : drawStretches('rows', items, draw));
  const rows = split ? sections(feed, column, split, sectionKeys) : flat();
  const zone = standingDiv('bcol-rows task-rows', [...rows, ...emptyHint(feed, column)]);
  heldItems.set(zone, items);
  const facts = [blockId, spec, own, lens, done, place, about, items.length === 0, columnKeys];
  return settledPart('frame', facts, () => {
    const element = renderFrame(feed, column, zone, () => heldItems.get(zone) ?? []);
    bind(element);
    return element;
  });
}

/** The columns of a Feed Box: side by side, as sections below one another, or as bands. */
export function renderFeedStrip(feed: DrawnFeed, columns: readonly FeedColumn[]): HTMLElement {
  const { store, blockId, spec, own, change } = feed;
  const { group, split = '', shape, groupOrder } = spec;
  const all = columns.flatMap(({ items }) => items);
  const total = all.length;
  const sectionKeys = split ? groupFeedItems(store.data, all, split, groupOrder).map(({ key }) => key) : [];
  const keys = columns.map(({ key }) => key).filter((key) => key !== nofitKey);
  const reorder = (order: string[]) => {
    change((stored) =>
      own.length > 0
        ? { cols: applySequence(ownColumnsOf(stored), order, ({ id }) => id) }
        : { seqs: { ...stored.seqs, [group]: order }, groupOrder: undefined },
    );
  };
  const isDroppable = spec.kinds.some((kind) => takesGroupDrop(group, kind));
  const drawColumn = ({ droppable, ...column }: FeedColumn) =>
    renderColumn(feed, { ...column, droppable: droppable && isDroppable }, sectionKeys, keys, (element) => {
      const head = element.querySelector<HTMLElement>('.bcol-head');
      if (!head || keys.length < 2 || column.key === nofitKey) return;
      const scope = `feed:${blockId}:${group}:${split}`;
      bindGroupOrderDrag(head, element, scope, column.key, keys, reorder, shape === 'list' ? 'y' : 'x');
    });
  const elements = columns.map((column, at) =>
    nearPart(
      column.key,
      at < columnsInSight(),
      () => drawColumn(column),
      () => placeOfColumn(feedColumnId(column.key), column.label || '—'),
    ),
  );
  const box = renderStripBox(elements, sectionKeys.length, total);
  const strip = standingDiv(`strip is-${shape}`, [box], bindBoardKeys);
  strip.dataset.flow = shape === 'strip' ? 'across' : 'down';
  return strip;
}
