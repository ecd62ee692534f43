import { renderColumnAdders } from '#boards/column-adders.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { renderNoteWall } from '#notes/cards/note-wall.ts';
import type { FeedColumn } from '#plan/feeds/feed-columns.ts';
import type { FeedItem } from '#plan/feeds/feed-item.ts';
import type { DrawnFeed } from './drawn-feed.ts';
import { feedAdds } from './feed-adds.ts';
import { renderFeedItem } from './feed-item-view.ts';
import { bindFeedDrop } from './feed-strip.ts';

/** The text of an empty section. */
export const nothingHere = () => makeDiv('dash-quiet', 'None');

const cardsOf = (feed: DrawnFeed, items: readonly FeedItem[]) =>
  items.flatMap((item) => renderFeedItem(feed, item) ?? []);

/** The columns of a Feed Box as rows of cards, each with a heading. */
export function renderFeedGallery(feed: DrawnFeed, columns: readonly FeedColumn[]): HTMLElement {
  const { blockId, spec } = feed;
  const { group } = spec;
  return makeDiv(
    'feed-gallery',
    columns.map((column) => {
      const { key, label, items, droppable } = column;
      const place = [{ group, key }];
      const section = buildElement(
        'section',
        { class: 'feed-gallery-row', 'aria-label': label },
        makeDiv(
          'feed-gallery-head',
          group !== 'none' && buildElement('h2', { class: 'bcol-label' }, label || '—'),
          renderColumnAdders(`feed:${blockId}`, key, feedAdds(feed, place), label),
        ),
        items.length > 0 ? makeDiv('feed-gallery-cards', cardsOf(feed, items)) : nothingHere(),
      );
      section.classList.toggle('is-priority', group === 'starred' && key === 'yes');
      if (droppable) bindFeedDrop(feed, section, place, () => items);
      return section;
    }),
  );
}

const isPinned = (item: FeedItem) =>
  (item.kind === 'note' && item.note.pinned) || (item.kind === 'task' && item.task.starred);

/** All items of a Feed Box as one wall of cards. Those with the Priority Pin come first. */
export function renderFeedWall(feed: DrawnFeed, columns: readonly FeedColumn[]): HTMLElement {
  // An item can be in several columns, but is shown only once here.
  const items = [
    ...new Map(columns.flatMap((column) => column.items).map((item) => [item.id, item])).values(),
  ];
  if (items.length === 0) return nothingHere();
  const pinned = items.filter(isPinned);
  const others = items.filter((item) => !isPinned(item));
  const wall = (part: string, some: readonly FeedItem[]) =>
    renderNoteWall(`feed:${feed.blockId}:${part}`, some, (item) => renderFeedItem(feed, item));
  const head = (text: string) => buildElement('h2', { class: 'bcol-label' }, text);
  return makeDiv(
    'feed-wall',
    pinned.length > 0 && [head('Priority Pin'), wall('pinned', pinned)],
    others.length > 0 && [pinned.length > 0 && head('Others'), wall('others', others)],
  );
}
