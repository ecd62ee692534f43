import type { DayKey } from '#foundation/basic-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { FeedOwnColumn } from '#plan/feeds/feed-spec.ts';
import type { VisionCardField } from '#plan/pages/display-options.ts';
import type { CompletedDisplay } from '#plan/tasks/completed-display.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { FeedEditing } from './feed-editing.ts';

/** A Feed Box that is being drawn. */
export interface DrawnFeed extends FeedEditing {
  store: PlanStore;
  /** Its own columns, if it is grouped by them. Otherwise empty. */
  own: readonly FeedOwnColumn[];
  /** The filter of its page. */
  lens: TaskLens | undefined;
  /** Which done tasks it shows. */
  done: CompletedDisplay;
  /** The page, if lists can be excluded from it. */
  place: string | undefined;
  /** If the box only shows one day, that day. Its rows then don't repeat it. */
  day: DayKey | null;
  /** Which details the cards of goals show. */
  card: Record<VisionCardField, boolean>;
}
