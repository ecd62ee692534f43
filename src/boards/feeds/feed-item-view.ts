import { columnKeys } from '#boards/strip/keys.ts';
import { todayKey } from '#foundation/dates.ts';
import { renderNoteCard } from '#notes/cards/note-card.ts';
import type { FeedItem } from '#plan/feeds/feed-item.ts';
import { renderHabitCard } from '#tasks/habits/habit-card.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';
import type { DrawnFeed } from './drawn-feed.ts';
import { renderGoalVisionCard } from './vision-card.ts';

/** Draws an item of a Feed Box as other pages do. Undefined if no room has registered a view for its kind. */
export function renderFeedItem({ store, day, card }: DrawnFeed, item: FeedItem): HTMLElement | undefined {
  switch (item.kind) {
    case 'task':
      return renderTaskRow(store, item.task, {
        showWhen: true,
        pageDay: day ?? undefined,
        keys: columnKeys,
      });
    case 'habit':
      return renderHabitCard(store, item.habit, todayKey());
    case 'note':
      return renderNoteCard(store, item.note);
    case 'vision':
      return renderGoalVisionCard(store, item.vision, card);
  }
}
