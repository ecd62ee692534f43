import type { Browser, Page } from 'playwright';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { LargePlanVisitor } from './visitor.ts';

/** What a screen gives the page for one frame, in milliseconds. */
export const frameMs = 16.7;

const frames = 60;

/** What a hand does in each frame, told by its number; it runs in the page, over the open sketch. */
interface Hand {
  point(type: string, x: number, y: number): void;
  wheel(more: WheelEventInit): void;
}

const gestures = {
  'Moving a full sketch': ({ wheel }: Hand, frame: number) =>
    wheel({ deltaX: frame % 30 < 15 ? 9 : -9, deltaY: 7 }),
  'Zooming it': ({ wheel }: Hand, frame: number) => wheel({ deltaY: frame < 30 ? -12 : 12, ctrlKey: true }),
  'Drawing on it': ({ point }: Hand, frame: number) => {
    const type = { 0: 'pointerdown', 19: 'pointerup' }[frame % 20] ?? 'pointermove';
    point(type, 300 + frame * 5, 300 + 40 * Math.sin(frame / 5));
  },
} as const;

/** A sketch with about as many points as it can have, in lines across its page. */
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

/** Puts the sketch on a note, and opens it from the wall of notes as a person does. */
async function openSketch(visitor: LargePlanVisitor): Promise<void> {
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
  await page.locator('.sk-live').waitFor();
}

/** Makes a gesture with one event in each frame, as a pointer tells them. */
function move(page: Page, gesture: keyof typeof gestures): Promise<void> {
  return page.evaluate(
    async ({ step, frames }) => {
      const canvas = document.querySelector('.sk-live');
      if (!canvas) throw new Error('No sketch is open.');
      const { left, top } = canvas.getBoundingClientRect();
      const at = (x: number, y: number) => ({
        clientX: left + x,
        clientY: top + y,
        bubbles: true,
        cancelable: true,
      });
      const hand: Hand = {
        wheel: (more) => canvas.dispatchEvent(new WheelEvent('wheel', { ...at(700, 400), ...more })),
        point: (type, x, y) =>
          canvas.dispatchEvent(
            new PointerEvent(type, {
              ...at(x, y),
              pointerId: 9,
              pointerType: 'pen',
              pressure: 0.5,
              buttons: 1,
            }),
          ),
      };
      const go = new Function(`return ${step}`)() as (hand: Hand, frame: number) => void;
      for (let frame = 0; frame < frames; frame += 1) {
        go(hand, frame);
        await new Promise(requestAnimationFrame);
      }
    },
    { step: gestures[gesture].toString(), frames },
  );
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  tdur?: number;
  args?: { name?: string };
}

/** The longest that the page's own thread worked without a pause, in milliseconds of processor time. */
function longestTask(trace: Buffer): number {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: TraceEvent[] };
  const mains = new Set(
    traceEvents
      .filter(({ name, args }) => name === 'thread_name' && args?.name === 'CrRendererMain')
      .map(({ pid, tid }) => `${pid} ${tid}`),
  );
  const tasks = traceEvents.filter(({ name, pid, tid }) => name === 'RunTask' && mains.has(`${pid} ${tid}`));
  if (tasks.length < frames) throw new Error('The browser has told too little of what it did.');
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur / 1000));
}

/** Opens a full sketch, and gives how long its longest frame takes in each gesture. */
export async function measureSketchFrames(
  browser: Browser,
  visitor: LargePlanVisitor,
  isWanted: (line: { name: string }) => boolean,
  rounds: number,
): Promise<{ name: string; longest: number }[]> {
  const names = (Object.keys(gestures) as (keyof typeof gestures)[]).filter((name) => isWanted({ name }));
  if (names.length === 0) return [];
  await openSketch(visitor);
  const lines: { name: string; longest: number }[] = [];
  for (const name of names) {
    const taken: number[] = [];
    for (let round = 0; round < rounds; round += 1) {
      await visitor.quiet();
      await browser.startTracing(visitor.page, { categories: ['disabled-by-default-devtools.timeline'] });
      await move(visitor.page, name);
      taken.push(longestTask(await browser.stopTracing()));
    }
    lines.push({ name, longest: Math.min(...taken) });
  }
  return lines;
}
