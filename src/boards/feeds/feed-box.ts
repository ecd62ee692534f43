import './feed-box.css';
import { renderColumnAdders } from '#boards/column-adders.ts';
import { groupSortLabel, openGroupSort } from '#boards/group-sort/group-sort.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
import { type BlockActions, type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import { unsetPrompt } from '#pages/blocks/empty-block-text.ts';
import { moreLine } from '#pages/blocks/limit.ts';
import { isArranging } from '#pages/page-state.ts';
import { laneWordTitle } from '#plan/boards/lanes.ts';
import type { Block } from '#plan/document/layout-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { evaluateFeed, type FeedResult } from '#plan/feeds/feed.ts';
import { feedDayOf } from '#plan/feeds/feed-defaults.ts';
import type { FeedItem } from '#plan/feeds/feed-item.ts';
import { shownFeedColumns } from '#plan/feeds/feed-order.ts';
import { placeOfPage } from '#plan/lists/lists-on-pages.ts';
import { blockCatalog } from '#plan/pages/block-catalog.ts';
import { visionCardDefaults } from '#plan/pages/display-options.ts';
import { describeRule, ruleWarnings } from '#plan/rules/rule-sentences.ts';
import { isEmptyRule } from '#plan/rules/rules.ts';
import { completedDisplayFor } from '#plan/tasks/completed-display.ts';
import { keepStandingScrolls } from '#shell/layers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import type { DrawnFeed } from './drawn-feed.ts';
import { feedAdds } from './feed-adds.ts';
import { nothingHere, renderFeedGallery, renderFeedWall } from './feed-cards.ts';
import { editFeed } from './feed-editing.ts';
import { feedGroupSortModel, ownFeedColumns } from './feed-group-sort.ts';
import { renderFeedItem } from './feed-item-view.ts';
import { feedNotice } from './feed-notices.ts';
import { feedSettingsRows } from './feed-settings.ts';
import { renderFeedStrip } from './feed-strip.ts';

/** What a Feed Box needs to know about its page. */
export interface FeedSurroundings extends BlockActions {
  /** The filter of the page. */
  lens?: TaskLens | undefined;
  /** The page, if lists can be excluded from it. */
  place?: string | undefined;
}

/** The buttons that open the layout editor of the box and add a column. */
function feedBar(feed: DrawnFeed): HTMLElement {
  const { store, spec } = feed;
  const open = (anchor: HTMLElement, options?: { add: 'smart' }) =>
    openGroupSort(anchor, () => feedGroupSortModel(store, feed), options);
  const { group, columns } = feedGroupSortModel(store, feed);
  const isUsual = group === 'boardOnly' && spec.sort === 'starred';
  const sort = makeButton(
    isUsual ? 'feed-tool' : 'feed-tool on',
    () => open(sort),
    buildIcon(iconPaths.sort, 13),
    groupSortLabel(),
  );
  sort.title = 'Group and sort';
  if (!columns?.smart) return standingDiv('feed-bar', [sort]);
  const word = laneWordTitle(spec.shape);
  const add = makeButton('feed-tool is-add', () => open(add, { add: 'smart' }), `+ ${word}`);
  add.title = `Add a ${word.toLowerCase()}`;
  return standingDiv('feed-bar', [sort, add]);
}

function ruleLine(
  { store, spec }: DrawnFeed,
  { openOnly }: FeedResult,
  openFilters?: () => void,
): HTMLElement {
  const { rules, kinds } = spec;
  const asked = isEmptyRule(rules) ? `every ${kinds.join(' and ')}` : describeRule(store.data, rules);
  const line = makeButton(
    'feed-rule',
    openFilters,
    asked + (openOnly && kinds.includes('task') ? ' · open only' : ''),
  );
  line.title = 'Change what this feed asks for';
  return line;
}

function goneText(names: readonly string[]): string {
  return names.length === 1
    ? `This feed's filter names something that was deleted (${names[0]}). Change it in Block Settings.`
    : `This feed's filter names things that were deleted: ${names.join('; ')}. Change them in Block Settings.`;
}

const note = (text: string | undefined) =>
  text ? buildElement('div', { class: 'feed-note', role: 'status' }, text) : undefined;

/** The content of the box in its chosen shape. */
function contents(feed: DrawnFeed, { columns: found, total, shown }: FeedResult): HTMLElement[] {
  const { blockId, spec } = feed;
  const { group, shape } = spec;
  const columns = shownFeedColumns(found, spec);
  const adders = () => renderColumnAdders(`feed:${blockId}`, 'all', feedAdds(feed));
  const more = moreLine(total - shown);
  const withMore = (...elements: HTMLElement[]) => (more ? [...elements, more] : elements);
  if (shape === 'wall') return withMore(renderFeedWall(feed, columns), adders());
  if (shape === 'gallery') return withMore(renderFeedGallery(feed, columns));
  if (group !== 'none') return withMore(renderFeedStrip(feed, columns));
  const items = columns.flatMap((column) => column.items);
  const draw = (some: readonly FeedItem[]) => some.flatMap((item) => renderFeedItem(feed, item) ?? []);
  const flat =
    shape === 'strip'
      ? makeDiv('feed-flat is-band', draw(items))
      : standingDiv('feed-flat task-rows', drawStretches(`feed:${blockId}`, items, draw));
  return withMore(flat, adders());
}

/** The elements of a Feed Box: its rule, messages and content. */
function partsOfFeed(
  store: PlanStore,
  { id, config }: Block,
  feed: DrawnFeed,
  { openFilters }: FeedSurroundings,
): (HTMLElement | false | undefined)[] {
  const { spec, lens, done, place } = feed;
  // A wall has no groups, so only the sorting decides about the order of its cards.
  const asked = spec.shape === 'wall' ? { ...spec, group: 'none' as const } : spec;
  const result = evaluateFeed(store.data, asked, { wrap: lens, done, place });
  const gone = ruleWarnings(store.data, spec.rules);
  const hasStandingColumns = spec.group === 'type' || spec.group === 'visionStage';
  const nothing = () => [
    gone.length > 0
      ? makeDiv('dash-quiet', 'Nothing can match while a rule points at something that has gone.')
      : nothingHere(),
    renderColumnAdders(`feed:${id}`, 'all', feedAdds(feed)),
  ];
  return [
    feedBar(feed),
    config.showRule === true && ruleLine(feed, result, openFilters),
    gone.length > 0 && makeDiv('feed-note is-warning', goneText(gone)),
    ...(result.total > 0 || hasStandingColumns ? contents(feed, result) : nothing()),
    note(feedNotice(id)),
  ];
}

/** A list of all items in the plan that match its rules. It is always up to date. */
export function renderFeedBox(
  store: PlanStore,
  block: Block,
  surroundings: FeedSurroundings = {},
): HTMLElement {
  const { lens, place, openFilters, saveConfig } = surroundings;
  const editing = editFeed(store, block, saveConfig);
  const { spec } = editing;
  const feed: DrawnFeed = Object.assign(editing, {
    store,
    own: ownFeedColumns(spec),
    lens,
    done: completedDisplayFor(store.data, block.config),
    place,
    day: feedDayOf(spec),
    card: { ...visionCardDefaults, ...spec.card },
  });
  const parts =
    isEmptyRule(spec.rules) && !spec.all
      ? [unsetPrompt('Say what this should pull in', openFilters)]
      : partsOfFeed(store, block, feed, surroundings);
  const box = standingDiv(
    'feed-box',
    parts.flatMap((part) => part || []),
  );
  // A calendar event that is dropped here becomes a task on this list.
  if (spec.kinds.includes('task')) box.dataset.eventDrop = `list:${store.taskHome().id}`;
  else delete box.dataset.eventDrop;
  return box;
}

function drawFeedBlock({ store, block, host, pageLens, openFilters, saveConfig }: BlockContext): HTMLElement {
  const place = host && placeOfPage(host.page.view, host.page.query);
  return renderFeedBox(store, block, { lens: pageLens, place, openFilters, saveConfig });
}

registerBlockKinds({
  feed: {
    draw: drawFeedBlock,
    settings: feedSettingsRows,
    holdsCards: true,
    title: ({ kind }) => (isArranging() ? (blockCatalog.get(kind)?.label ?? '') : ''),
    partsOf(frame) {
      const columns = [...frame.querySelectorAll<HTMLElement>('.is-kanban > .strip-box > .bcol')];
      return columns.map((element) => ({ label: element.ariaLabel ?? '', element }));
    },
  },
});

// Long lists scroll by themselves.
keepStandingScrolls('.feed-flat');
