import type { DayKey } from '#foundation/basic-types.ts';
import type { VisionCardField } from '#plan/boards/display-options.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { FeedOwnColumn } from '#plan/feeds/feed-spec.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { FeedEditing } from './feed-editing.ts';

/** A Feed Box while it is drawn. */
export interface DrawnFeed extends FeedEditing {
  store: PlanStore;
  /** The columns that it has of its own, while it is grouped by them. */
  own: readonly FeedOwnColumn[];
  /** What its page narrows it to. */
  lens: TaskLens | undefined;
  /** Whether tasks stay where they are when they are done. */
  showsDone: boolean;
  /** The one day that it is about, which its rows then need not say. */
  day: DayKey | null;
  /** Which parts the cards of goals show. */
  card: Record<VisionCardField, boolean>;
}
