import { laneSettingsToOpen } from '#boards/board-state.ts';
import type {
  ColumnsSectionModel,
  GroupSortChoice,
  GroupSortModel,
} from '#boards/group-sort/group-sort-model.ts';
import { recordById } from '#foundation/records.ts';
import { columnRuleLabel, columnRules, filterRule } from '#plan/boards/column-rules.ts';
import { laneWordTitle } from '#plan/boards/lanes.ts';
import {
  canSplitColumns,
  cleanSequences,
  defaultFeedColumns,
  type FeedOwnColumn,
  type FeedShape,
  type FeedSpec,
  feedGroupsFor,
  feedSortsFor,
  offeredGroup,
  splitsAmong,
} from '#plan/feeds/feed-spec.ts';
import { newRuleGroup } from '#plan/rules/rule-nodes.ts';
import { visibleFieldOptions } from '#plan/settings/test-features.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { FeedEditing } from './feed-editing.ts';

/** The shapes of a Feed Box. */
export const feedShapes: readonly { id: FeedShape; label: string; blurb: string }[] = [
  { id: 'kanban', label: 'Columns', blurb: 'Each group a column, side by side.' },
  { id: 'list', label: 'List', blurb: 'Each group a section, one under another.' },
  { id: 'strip', label: 'Strip', blurb: 'Cards running left to right.' },
  { id: 'gallery', label: 'Rows', blurb: 'Each group a row of picture cards.' },
  {
    id: 'wall',
    label: 'Unorganized',
    blurb: 'One pile of cards, like Google Keep. Priority Pin first, no groups.',
  },
];

/** What the Group & Sort editor offers for Feed Boxes, in its order. */
const feedGroupSortChoices = {
  groups: [
    'columns',
    'boardOnly',
    'day',
    'deadline',
    'timeOfDay',
    'impact',
    'pillar',
    'starred',
    'type',
    'visionStage',
    'none',
  ],
  sorts: [
    'manual',
    'starred',
    'impact',
    'time',
    'timeOfDay',
    'deadline',
    'title',
    'added',
    'estimate',
    'target',
    'pillar',
  ],
  shows: ['kanban', 'list'],
};

/** The own columns of a Feed Box that is grouped by them. Empty for other groupings. */
export function ownFeedColumns({ group, cols = [] }: Pick<FeedSpec, 'group' | 'cols'>): FeedOwnColumn[] {
  if (group !== 'columns') return [];
  return cols.length > 0 ? cols : [...defaultFeedColumns];
}

/**
 * The key under which a column asks for its settings to open at the next redraw. The default columns have the same ids
 * in all boxes, so their key includes the block.
 */
export function ownColumnMark({ blockId }: Pick<FeedEditing, 'blockId'>, columnId: string): string {
  return recordById(defaultFeedColumns, columnId) ? `${blockId}:${columnId}` : columnId;
}

/** Describes the columns of a Feed Box for the Group & Sort editor, with the functions that create new ones. */
export function feedColumnsModel(
  editing: FeedEditing,
  groups: readonly GroupSortChoice[],
): ColumnsSectionModel {
  const { spec, change } = editing;
  const { group } = spec;
  const word = laneWordTitle(spec.shape);
  const isOwn = group === 'columns';
  const columnsOf = (stored: FeedSpec) => (stored.cols?.length ? stored.cols : ownFeedColumns(stored));
  const add = (column: FeedOwnColumn) =>
    change((stored) => ({ group: 'columns', cols: [...columnsOf(stored), column] }));
  const newId = () => `c${Date.now().toString(36)}`;
  const grouping = group === 'none' ? undefined : groups.find(({ id }) => id === group)?.label;
  const off = grouping ? `Off while ${grouping} makes the ${word.toLowerCase()}s.` : 'Off.';

  return {
    word,
    autos: groups.filter(({ id }) => id !== 'none' && id !== 'columns'),
    auto: isOwn || group === 'none' ? '' : group,
    setAuto: (id) => change({ group: id || 'none' }),
    // Only boxes that show nothing but tasks can have own columns.
    smart:
      recordById(groups, 'columns') &&
      columnsOf(spec).map(({ id, name, rule }) => ({
        id,
        name,
        sub: columnRuleLabel(rule),
        off: !isOwn,
      })),
    ...(!isOwn && {
      smartNote: `${off} Adding one turns them on.`,
      useSmart: () => change({ group: 'columns' }),
    }),
    defaultOk: true,
    habitsOk: false,
    addRule: (rule) =>
      add({ id: newId(), name: columnRules.find(({ id }) => id === rule)?.name ?? rule, rule }),
    addFilter: () => {
      const id = newId();
      add({ id, name: 'New column', rule: filterRule, filter: newRuleGroup() });
      laneSettingsToOpen.ask(id);
    },
    settings: (id) => laneSettingsToOpen.ask(ownColumnMark(editing, id)),
  };
}

/** Describes the layout of a Feed Box for the Group & Sort editor, with the functions that change it. */
export function feedGroupSortModel(store: PlanStore, editing: FeedEditing): GroupSortModel {
  const { spec, change } = editing;
  const { kinds, split = 'none', seqs = {} } = spec;
  const offered = (ids: readonly string[], options: readonly GroupSortChoice[]) => {
    const possible = visibleFieldOptions(store.data, options);
    return ids.flatMap((id) => recordById(possible, id) ?? []);
  };
  // A wall has no groups.
  const isWall = spec.shape === 'wall';
  const groups = isWall ? [] : offered(feedGroupSortChoices.groups, feedGroupsFor(kinds));
  const group = offeredGroup(spec.group);

  return {
    shows: offered(feedGroupSortChoices.shows, feedShapes),
    show: spec.shape,
    setShow: (id) => change({ shape: id as FeedShape }),
    groups,
    group,
    setGroup: (id) =>
      change((stored) => ({
        group: id,
        ...(id === 'columns' && { cols: ownFeedColumns({ ...stored, group: id }) }),
      })),
    columns: isWall ? undefined : feedColumnsModel({ ...editing, spec: { ...spec, group } }, groups),
    splits: canSplitColumns(spec)
      ? [...splitsAmong(groups, spec.group), ...groups.filter(({ id }) => id === 'none')]
      : [],
    split,
    setSplit: (id) => change({ split: id === 'none' ? undefined : id }),
    sorts: offered(feedGroupSortChoices.sorts, feedSortsFor(kinds)),
    sort: spec.sort,
    setSort: (id) => change({ sort: id }),
    ordered: spec.groupOrder !== undefined || seqs[spec.group] !== undefined,
    resetOrder: () =>
      change((stored) => ({
        groupOrder: undefined,
        seqs: cleanSequences({ ...stored.seqs, [spec.group]: undefined }),
      })),
    reset: () =>
      change({
        group: 'board',
        sort: 'starred',
        groupOrder: undefined,
        pinnedFirst: undefined,
        seqs: undefined,
      }),
  };
}
