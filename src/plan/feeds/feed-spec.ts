import { groupingOn } from '#plan/boards/column-groupings.ts';
import { columnRuleLabel, filterRule, isColumnRule } from '#plan/boards/column-rules.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import type { RuleGroup } from '#plan/document/rule-types.ts';
import type { VisionCardField } from '#plan/pages/display-options.ts';
import { type FeedKind, feedKindLabels } from './feed-item.ts';

/** A column that the person has made in a Feed Box; `filter` is used by the rule "filter" only. */
export interface FeedOwnColumn {
  id: string;
  name: string;
  rule: string;
  filter?: RuleGroup;
}

/** The automatic orders for the columns of a Feed Box. */
export type FeedGroupOrder = 'az' | 'stars' | 'time' | 'count';

/** The ways in which a Feed Box can be drawn. */
export type FeedShape = 'kanban' | 'strip' | 'gallery' | 'wall' | 'list';

/** Where the items of a Feed Box can come from. */
export type FeedSource = 'board' | 'pillar' | 'nowhere';

/** What a Feed Box pulls out of the whole plan, and how it shows it. */
export interface FeedSpec {
  kinds: FeedKind[];
  rules: RuleGroup;
  group: string;
  sort: string;
  desc: boolean;
  /** False: starred tasks and pinned habits do not go first. */
  pinnedFirst?: false;
  /** The most items shown; 0 or less means all. */
  limit: number;
  /** The box is meant to pull everything when its rules are empty. */
  all?: true;
  shape: FeedShape;
  /** The person's order of the columns, for each grouping. */
  seqs?: Record<string, string[]>;
  /** A second grouping that splits each column. */
  split?: string;
  splitStyle: 'sections';
  /** Absent: the person's own order. */
  groupOrder?: FeedGroupOrder;
  /** The box's own columns, for the grouping "columns". */
  cols?: FeedOwnColumn[];
  /** Items on closed boards, such as archived lists, are pulled too. */
  putAway?: true;
  /** Which parts the cards of goals show. */
  card?: Partial<Record<VisionCardField, boolean>>;
  /** False leaves a source out. */
  pullFrom?: Partial<Record<FeedSource, boolean>>;
}

/** One way of grouping a Feed Box. */
export interface FeedGroupOption {
  id: string;
  label: string;
  hint: string;
  /** The kinds of item for which it makes sense; absent: all. */
  kinds?: readonly FeedKind[];
}

/** Groupings by the names that they have in stored Feed Boxes. */
function offered(...ids: string[]): FeedGroupOption[] {
  return ids.flatMap((id) => {
    const { label, feed } = groupingOn('feed', id) ?? {};
    return label && feed ? { id, label, hint: feed.hint, ...(feed.kinds && { kinds: feed.kinds }) } : [];
  });
}

/** How a Feed Box can be grouped, and its columns split. */
export const feedGroupOptions: readonly FeedGroupOption[] = [
  ...offered('visionStage'),
  {
    id: 'columns',
    label: 'Custom',
    hint: 'Columns you make, each with a rule: Overdue, Due today, Due later, No date, Done tasks.',
    kinds: ['task'],
  },
  ...offered('boardOnly').map((option) => ({
    ...option,
    label: 'List',
    hint: 'One column per list. Things on no list share one column.',
  })),
  ...offered('board', 'pillar', 'day', 'deadline', 'timeOfDay', 'stage', 'starred', 'impact', 'type', 'tag'),
  { id: 'none', label: 'None', hint: 'One flat list.' },
];

/** What menus call a grouping. Stored Feed Boxes have two names for grouping by list. */
export const offeredGroup = (group: string): string => (group === 'board' ? 'boardOnly' : group);

/** Whether a Feed Box has columns that can be split into sections. */
export const canSplitColumns = ({ group, shape }: Pick<FeedSpec, 'group' | 'shape'>): boolean =>
  group !== 'none' && shape !== 'wall';

/** Whether a split would only repeat the name of each column. */
const repeatsColumns = (split: string, group: string): boolean =>
  split === group || split === offeredGroup(group);

/** Those groupings that split the columns of a Feed Box with the grouping `group`. */
export const splitsAmong = <Option extends { id: string }>(
  options: readonly Option[],
  group: string,
): Option[] => options.filter(({ id }) => id !== 'none' && id !== 'columns' && !repeatsColumns(id, group));

/** The groupings whose columns can be sorted automatically. */
export const feedOrderedGroups: readonly string[] = ['board', 'boardOnly', 'pillar', 'tag'];

/** One way of sorting a Feed Box. */
export interface FeedSortOption {
  id: string;
  label: string;
  /** The kinds of item for which it makes sense; absent: all. */
  kinds?: readonly FeedKind[];
}

/** How a Feed Box can be sorted. */
export const feedSortOptions: readonly FeedSortOption[] = [
  { id: 'starred', label: 'Priority Pin' },
  { id: 'impact', label: 'Impact' },
  { id: 'time', label: 'Date & Time' },
  { id: 'manual', label: 'Custom' },
  { id: 'day', label: 'Day', kinds: ['task'] },
  { id: 'timeOfDay', label: 'Time of day' },
  { id: 'deadline', label: 'Deadline', kinds: ['task'] },
  { id: 'target', label: 'Target date', kinds: ['vision'] },
  { id: 'pillar', label: 'Pillar', kinds: ['vision'] },
  { id: 'added', label: 'Newest first' },
  { id: 'title', label: 'Name' },
  { id: 'estimate', label: 'Duration', kinds: ['task'] },
];

/** The columns of the grouping "columns" while the box has none of its own. */
export const defaultFeedColumns: readonly FeedOwnColumn[] = [
  { id: 'c1', name: 'Overdue', rule: 'overdue' },
  { id: 'c2', name: 'Today', rule: 'today' },
  { id: 'c3', name: 'Upcoming', rule: 'later' },
  { id: 'c4', name: 'Unscheduled', rule: 'nodate' },
];

/** Where the items of a Feed Box can come from, as the person chooses it. */
export const pullFromOptions: readonly { id: FeedSource; label: string; hint: string }[] = [
  { id: 'board', label: 'Lists', hint: 'Things on a list, Inbox included.' },
  { id: 'pillar', label: 'Pillars', hint: 'Things on no list that carry a pillar.' },
  { id: 'nowhere', label: 'No list or pillar', hint: 'Things with no list and no pillar.' },
];

/** A Feed Box that nobody has set up yet. */
export function defaultFeedSpec(): FeedSpec {
  return {
    kinds: ['task'],
    rules: { id: 'root', match: 'all', rules: [] },
    group: 'board',
    sort: 'starred',
    desc: false,
    limit: 50,
    shape: 'kanban',
    splitStyle: 'sections',
  };
}

function askedKinds(kinds: readonly FeedKind[]): FeedKind[] {
  return kinds.length > 0 ? [...kinds] : ['task'];
}

function allows(option: { kinds?: readonly FeedKind[] }, kinds: readonly FeedKind[]): boolean {
  return !option.kinds || kinds.every((kind) => option.kinds?.includes(kind));
}

/** The groupings that make sense for these kinds of item. */
export function feedGroupsFor(kinds: readonly FeedKind[]): FeedGroupOption[] {
  const asked = askedKinds(kinds);
  return feedGroupOptions.filter((option) =>
    option.id === 'type' ? asked.length > 1 : allows(option, asked),
  );
}

/** The sorts that make sense for these kinds of item. */
export function feedSortsFor(kinds: readonly FeedKind[]): FeedSortOption[] {
  const asked = askedKinds(kinds);
  return feedSortOptions.filter((option) => allows(option, asked));
}

/** A spec whose choices suit its kinds of item, and a text for each choice that had to be changed. */
export function repairFeedSpec(spec: FeedSpec): { spec: FeedSpec; changed: string[] } {
  const changed: string[] = [];
  const { split, ...rest } = spec;
  const kinds = askedKinds(spec.kinds);
  const groups = new Set(feedGroupsFor(kinds).map((option) => option.id));
  const repaired: FeedSpec = { ...rest, kinds };
  if (!groups.has(spec.group)) {
    repaired.group = groups.has('board') ? 'board' : 'pillar';
    changed.push(`grouping is now by ${repaired.group === 'board' ? 'list' : 'pillar'}`);
  }
  if (spec.sort === 'day') repaired.sort = 'time';
  if (!feedSortsFor(kinds).some((option) => option.id === repaired.sort)) {
    repaired.sort = 'manual';
    changed.push('sorting is back to the order you set');
  }
  if (split === undefined) return { spec: repaired, changed };
  const isOther = !repeatsColumns(split, repaired.group);
  if (split !== 'none' && repaired.group !== 'none' && isOther && groups.has(split)) {
    repaired.split = split;
  } else {
    changed.push('the split was taken off');
  }
  return { spec: repaired, changed };
}

type Stored = Readonly<Record<string, unknown>>;

function isGroup(value: unknown): value is RuleGroup {
  return isPlainObject(value) && Array.isArray(value.rules);
}

function isFeedKind(value: unknown): value is FeedKind {
  return typeof value === 'string' && Object.hasOwn(feedKindLabels, value);
}

function oneOf<Choice extends string>(choices: readonly Choice[], value: unknown): Choice | undefined {
  return choices.find((choice) => choice === value);
}

/** Saved orders without invalid keys, and without orders that have no keys left. */
export function cleanSequences(stored: unknown): Record<string, string[]> | undefined {
  if (!isPlainObject(stored)) return undefined;
  const kept = Object.entries(stored).flatMap(([group, keys]): [string, string[]][] => {
    const texts = Array.isArray(keys) ? keys.filter((key) => typeof key === 'string') : [];
    return texts.length > 0 ? [[group, texts]] : [];
  });
  return kept.length > 0 ? Object.fromEntries(kept) : undefined;
}

function readColumn(stored: unknown): FeedOwnColumn[] {
  if (!isPlainObject(stored) || typeof stored.id !== 'string' || !isColumnRule(stored.rule)) return [];
  const { id, rule, filter } = stored;
  const name = typeof stored.name === 'string' && stored.name ? stored.name : columnRuleLabel(rule);
  return [rule === filterRule && isGroup(filter) ? { id, name, rule, filter } : { id, name, rule }];
}

function readFlags(stored: unknown): Record<string, boolean> | undefined {
  if (!isPlainObject(stored)) return undefined;
  const flags = Object.entries(stored).filter(
    (entry): entry is [string, boolean] => typeof entry[1] === 'boolean',
  );
  return Object.fromEntries(flags);
}

/** The choices of a stored spec that stay absent until the person makes them. */
function readChoices(stored: Stored): Partial<FeedSpec> {
  const choices: Partial<FeedSpec> = {};
  const seqs = cleanSequences(stored.seqs);
  const groupOrder = oneOf<FeedGroupOrder>(['az', 'stars', 'time', 'count'], stored.groupOrder);
  const card = readFlags(stored.card);
  const pullFrom = readFlags(stored.pullFrom);
  if (stored.pinnedFirst === false) choices.pinnedFirst = false;
  if (stored.all === true) choices.all = true;
  if (stored.putAway === true) choices.putAway = true;
  if (typeof stored.split === 'string' && stored.split && stored.split !== 'none')
    choices.split = stored.split;
  if (seqs) choices.seqs = seqs;
  if (groupOrder) choices.groupOrder = groupOrder;
  if (card) choices.card = card;
  if (pullFrom) choices.pullFrom = pullFrom;
  if (Array.isArray(stored.cols)) choices.cols = stored.cols.flatMap(readColumn);
  return choices;
}

/** The spec of a Feed Box, read from its block's settings. Choices that don't fit together are repaired. */
export function normalizeFeedSpec(config: { feed?: unknown } | null | undefined): FeedSpec {
  const stored = isPlainObject(config?.feed) ? config.feed : {};
  const fallback = defaultFeedSpec();
  const spec: FeedSpec = {
    ...readChoices(stored),
    kinds: Array.isArray(stored.kinds) ? stored.kinds.filter(isFeedKind) : fallback.kinds,
    rules: isGroup(stored.rules) ? stored.rules : fallback.rules,
    group: typeof stored.group === 'string' ? stored.group : fallback.group,
    sort: typeof stored.sort === 'string' ? stored.sort : fallback.sort,
    desc: !!stored.desc,
    limit: typeof stored.limit === 'number' ? stored.limit : fallback.limit,
    shape: oneOf<FeedShape>(['strip', 'gallery', 'wall', 'list'], stored.shape) ?? fallback.shape,
    splitStyle: 'sections',
  };
  return repairFeedSpec(spec).spec;
}
