import type { Scene } from './scene.ts';

/** A week of the calendar. Each gesture is cancelled at its end, so that the next one starts with the same state. */
export const gridScene: Scene = {
  async open(visitor) {
    await visitor.open('calendar');
    await visitor.page.locator('.tg-day').first().waitFor();
  },
  pointer: 'mouse',
  gestures: {
    'Drawing a stretch on the calendar': {
      on: '.tg-day:nth-child(3)',
      step: ({ point }, frame) => {
        const type = { 0: 'pointerdown', 59: 'pointercancel' }[frame] ?? 'pointermove';
        point(type, 40, 300 + frame * 3);
      },
    },
    'Carrying an event over it': {
      on: '.tg-event.is-mine .tg-open',
      step: ({ point }, frame) => {
        const type = { 0: 'pointerdown', 59: 'pointercancel' }[frame] ?? 'pointermove';
        point(type, 10 + frame * 8, 8 + 60 * Math.sin(frame / 8));
      },
    },
    'Making it longer': {
      on: '.tg-event.is-mine',
      from: 'bottom',
      step: ({ point }, frame) => {
        const type = { 0: 'pointerdown', 59: 'pointercancel' }[frame] ?? 'pointermove';
        point(type, 10, frame * 2 - 3);
      },
    },
  },
};
