import { makeSketch, makeStroke } from '#kit/sketches.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { Scene } from './scene.ts';

const on = '.sk-live';

/** A sketch with almost the maximum number of points, in lines across its page. */
function fullSketch() {
  const lines = Array.from({ length: 285 }, (_, line) =>
    makeStroke(
      Array.from({ length: 48 }, (_, at) => [
        (line % 5) * 310 + 20 + at * 6,
        20 + Math.floor(line / 5) * 19 + 9 * Math.sin(at / 2 + line),
      ]),
    ),
  );
  return makeSketch({ strokes: lines, o: 'l', w: 1600, h: 1200, pw: 1600, ph: 1200 });
}

/** A full sketch that is open in the editor. */
export const sketchScene: Scene = {
  /** Adds the sketch to a note, and opens it from the wall of notes as a person would. */
  async open(visitor) {
    const { page } = visitor;
    await visitor.open('today');
    await page.evaluate((sketch) => {
      const { orvane } = globalThis as unknown as { orvane: { store: PlanStore } };
      orvane.store.addNote({ title: 'Full', pinned: true, sketches: [sketch] });
    }, fullSketch());
    await visitor.quiet();
    await visitor.open('notes');
    await page.locator('.sk-cover').first().click();
    await page.getByRole('button', { name: 'Sketch 1: open to keep drawing' }).click();
    await page.locator(on).waitFor();
  },
  pointer: 'pen',
  gestures: {
    'Moving a full sketch': {
      on,
      step: ({ wheel }, frame) => wheel({ deltaX: frame % 30 < 15 ? 9 : -9, deltaY: 7 }),
    },
    'Zooming it': {
      on,
      step: ({ wheel }, frame) => wheel({ deltaY: frame < 30 ? -12 : 12, ctrlKey: true }),
    },
    'Drawing on it': {
      on,
      step: ({ point }, frame) => {
        const type = { 0: 'pointerdown', 19: 'pointerup' }[frame % 20] ?? 'pointermove';
        point(type, 300 + frame * 5, 300 + 40 * Math.sin(frame / 5));
      },
    },
  },
};
