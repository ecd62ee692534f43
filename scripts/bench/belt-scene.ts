/*
 * Prepares 300 tasks in the page's own store, then drags the last block for 60 frames. Each step
 * is rebuilt from its source text inside the page, so it can use nothing from this module's scope.
 */
import type { PlanStore } from '#store/plan-store.ts';
import type { Scene } from './scene.ts';

/** The Priority Belt with about 300 blocks. Each of them has a Priority Pin, so none are grouped. */
export const beltScene: Scene = {
  open: async (visitor) => {
    await visitor.open('today');
    await visitor.page.evaluate(() => {
      const { orvane } = globalThis as unknown as { orvane: { store: PlanStore } };
      const impacts = ['high', 'medium', 'low', null] as const;
      // Task 5 gets impacts[1], 'medium', because 5 % 4 = 1.
      orvane.store.data.tasks.slice(0, 300).forEach((task, n) => {
        Object.assign(orvane.store.edit(task), {
          starred: true,
          impact: impacts[n % 4],
          priority: impacts[n % 4],
        });
      });
      orvane.store.commit();
      location.hash = '#belt';
    });
    await visitor.page.locator('.pb-block').first().waitFor();
  },
  pointer: 'mouse',
  gestures: {
    'Dragging one of 300 blocks along the belt': {
      on: '.pb-block:last-child .pb-box',
      step: ({ point }, frame) => {
        if (frame === 0) point('pointerdown', 20, 20);
        // The move follows the press within frame 0, so the check below needs the drag to have
        // begun at once.
        point('pointermove', 12 - frame * 8, 16 - frame * 4);
        if (!document.querySelector('.pb-block.is-dragging')) throw new Error('No block is being dragged.');
        if (frame === 59) point('pointercancel', 20, 20);
      },
    },
  },
};
