import type { PlanStore } from '#store/plan-store.ts';
import type { Scene } from './scene.ts';

const on = '.play-canvas';

/** The building site on its own page, with 500 tasks completed today. */
export const siteScene: Scene = {
  open: async (visitor) => {
    await visitor.open('today');
    await visitor.page.evaluate(() => {
      const { orvane } = globalThis as unknown as { orvane: { store: PlanStore } };
      const impacts = ['high', 'medium', 'low', 'low'] as const;
      const doneAt = new Date().toISOString();
      orvane.store.data.tasks.slice(0, 500).forEach((task, n) => {
        Object.assign(orvane.store.edit(task), {
          status: 'done',
          doneAt,
          impact: impacts[n % 4],
          listId: `l-${n % 8}`,
        });
      });
      orvane.store.commit();
      location.hash = '#blocks';
    });
    await visitor.page.locator(on).waitFor();
  },
  pointer: 'mouse',
  isRestless: true,
  gestures: {
    'Shaking a building site of 500 blocks': {
      on,
      step: (_hand, frame) => {
        if (frame % 30 > 0) return;
        const mixUp = document.querySelector<HTMLElement>('.play-btn[title^="Shake"]');
        if (!mixUp) throw new Error('The site has no shaking gesture.');
        mixUp.click();
      },
    },
  },
};
