/*
 * Opens the widest list of the plan and drags its first card about, with one dragover per frame.
 */
import { widestList } from './large-plan.ts';
import type { Scene } from './scene.ts';

/** The board of 40 columns and 2,000 tasks. */
export const boardScene: Scene = {
  open: (visitor) => visitor.open(`list?q=${widestList}`),
  pointer: 'mouse',
  gestures: {
    'Dragging a card over a board of 40 columns': {
      on: '.bcol .task',
      step: ({ drag }, frame) => {
        if (frame === 0) drag('dragstart', 480, 300);
        // Over 60 frames, x runs from 480 to 1,188 while y swings between 200 and 600.
        drag('dragover', 480 + frame * 12, 400 + 200 * Math.sin(frame / 8));
        if (!document.querySelector('.drop-gap')) throw new Error('No column accepts the card.');
        if (frame === 59) drag('dragend', 480, 300);
      },
    },
  },
};
