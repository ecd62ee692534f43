import { todayKey } from '#foundation/dates.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import { routeText } from '#shell/hooks.ts';
import { assignedTasks } from '#shell/shared-rows.ts';
import { limitOf } from './limit.ts';

registerBlockKinds({
  assigned: {
    // The list that it shows has a heading of its own.
    isBare: true,
    draw({ store, block, host }) {
      const { when, limit } = block.config;
      return assignedTasks(
        { store, go: (page, query) => host?.go(routeText(page, query)) },
        { limit: limitOf(limit, 5), day: when === 'all' ? undefined : todayKey() },
      );
    },
  },
});
