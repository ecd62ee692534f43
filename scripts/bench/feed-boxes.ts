/*
 * Measures a full redraw of one page that holds ten feed blocks. Each partial spec is laid over
 * the defaults and becomes the only block of its own row. The layout built from them replaces the
 * plan's dashboards in a new store, and each measured run marks that store as touched before it
 * draws. The first import is there only for its side effects.
 */
import '#boards/feeds/feed-box.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { renderDashboard } from '#pages/engine/page.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { defaultFeedSpec, type FeedSpec } from '#plan/feeds/feed-spec.ts';
import { allOf, ruleCondition } from '#plan/feeds/ready-feeds.ts';
import { PlanStore } from '#store/plan-store.ts';
import type { HotPath } from './hot-paths.ts';

const day = (value: string) => allOf(ruleCondition('day', 'within', value));

/** What people gather: what is next, late, waiting or forgotten, by date, list and pillar. */
const specs: readonly Partial<FeedSpec>[] = [
  { kinds: ['task', 'habit'], rules: day('today'), group: 'type' },
  { rules: day('past'), group: 'none', sort: 'time' },
  { rules: day('week'), group: 'day' },
  { rules: day('next7'), group: 'columns' },
  { all: true, group: 'board' },
  { all: true, group: 'pillar', sort: 'impact' },
  { rules: allOf(ruleCondition('pinned', 'yes')), group: 'none' },
  { rules: allOf(ruleCondition('day', 'undated')), group: 'boardOnly', split: 'starred' },
  { kinds: ['note'], all: true, shape: 'wall', sort: 'added' },
  { kinds: ['habit'], all: true, group: 'timeOfDay' },
];

/** A page with a row for each of them. */
const layout: Dashboard = {
  id: 'feeds',
  name: '',
  order: 0,
  rows: specs.map((spec, index) => ({
    id: `row-${index}`,
    height: 0,
    columns: [
      {
        id: `column-${index}`,
        blocks: [{ id: `feed-${index}`, kind: 'feed', config: { feed: { ...defaultFeedSpec(), ...spec } } }],
      },
    ],
  })),
};

/**
 * Without an `against`, the limit counts in times of one `JSON.stringify` of the plan.
 */
export const feedBoxes: readonly HotPath[] = [
  {
    name: 'Drawing ten Feed Boxes on one page',
    atMost: 0.6,
    prepare(plan: PlanDocument) {
      // The spread leaves the given plan's own dashboards as they were, but tasks and other
      // contents are shared with it.
      const store = new PlanStore({ ...plan, dashboards: [layout] }, { save: async () => {} });
      const root = makeDiv('');
      document.body.append(root);
      return () => {
        // As after a change, when nothing that was worked out before holds.
        store.touched();
        // Replacing the children drops the previous drawing, so the page does not grow from run to
        // run.
        root.replaceChildren(renderDashboard(store, layout, () => {}));
      };
    },
  },
];
