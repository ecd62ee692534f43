import { Signal } from '#foundation/signals.ts';
import type { BlockActions } from '#pages/block-kinds.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import { type FeedSpec, normalizeFeedSpec, repairFeedSpec } from '#plan/feeds/feed-spec.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Changes to a spec. Undefined removes a setting. */
type SpecChanges = Changes<FeedSpec>;

/** The spec of a Feed Box, and the function that changes it. */
export interface FeedEditing {
  blockId: string;
  /** The spec, including the changes that were made through this object. */
  readonly spec: FeedSpec;
  /** Stores changes. If `changes` is a function, it is called with the settings as they are stored now. */
  change: (changes: SpecChanges | ((stored: FeedSpec) => SpecChanges)) => void;
}

/** Makes the settings of a Feed Box editable for the screens that show them. */
export function editFeed(
  store: PlanStore,
  { id, config }: Block,
  saveConfig?: BlockActions['saveConfig'],
): FeedEditing {
  const latest = new Signal(normalizeFeedSpec(config));
  return {
    blockId: id,
    get spec() {
      return latest.value;
    },
    change(changes) {
      const changed = (stored: BlockConfig): BlockConfig => {
        const spec = normalizeFeedSpec(stored);
        assignChanges(spec, typeof changes === 'function' ? changes(spec) : changes);
        latest.value = repairFeedSpec(spec).spec;
        return { feed: latest.value };
      };
      if (saveConfig) saveConfig(changed);
      else store.setBlockConfig(id, changed({ feed: latest.value }));
    },
  };
}
