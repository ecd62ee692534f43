import type { Page } from 'playwright';
import { beltScene } from './belt-scene.ts';
import { boardScene } from './board-scene.ts';
import { gridScene } from './grid-scene.ts';
import type { Line, Measured } from './line.ts';
import type { Hand, Scene } from './scene.ts';
import { siteScene } from './site-scene.ts';
import { sketchScene } from './sketch-scene.ts';
import type { LargePlanVisitor } from './visitor.ts';

/**
 * The most work that a frame may take, in multiples of drawing 1,000 simple rows. If this takes 24 milliseconds, it is
 * the duration of a frame on most screens.
 */
const mostForFrame = 0.7;

/** How many frames a gesture lasts. */
const gestureFrames = 60;

/** Performs a gesture with one event per frame, as for real pointers. */
function move(page: Page, { pointer, gestures }: Scene, name: string): Promise<void> {
  const { on = '', from, step } = gestures[name] ?? {};
  return page.evaluate(
    async ({ on, from, step, pointer, frames }) => {
      const moved = document.querySelector(on);
      if (!moved) throw new Error(`There is no ${on}.`);
      const { left, top, bottom } = moved.getBoundingClientRect();
      const at = (x: number, y: number) => ({
        clientX: left + x,
        clientY: (from === 'bottom' ? bottom : top) + y,
        bubbles: true,
        cancelable: true,
      });
      const dataTransfer = new DataTransfer();
      const hand: Hand = {
        drag: (type, clientX, clientY) => {
          const told = type === 'dragover' ? document.elementFromPoint(clientX, clientY) : moved;
          const event = { clientX, clientY, dataTransfer, bubbles: true, cancelable: true };
          told?.dispatchEvent(new DragEvent(type, event));
        },
        wheel: (more) => moved.dispatchEvent(new WheelEvent('wheel', { ...at(700, 400), ...more })),
        point: (type, x, y) =>
          moved.dispatchEvent(
            new PointerEvent(type, {
              ...at(x, y),
              pointerId: 9,
              pointerType: pointer,
              isPrimary: true,
              pressure: 0.5,
              buttons: 1,
              // A movement changes no button.
              button: type === 'pointermove' ? -1 : 0,
            }),
          ),
      };
      const go = new Function(`return ${step}`)() as (hand: Hand, frame: number) => void;
      for (let frame = 0; frame < frames; frame += 1) {
        go(hand, frame);
        await new Promise(requestAnimationFrame);
      }
    },
    { on, from, step: String(step), pointer, frames: gestureFrames },
  );
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  dur?: number;
  tdur?: number;
  args?: { name?: string };
}

/** The longest task on the page's main thread, in milliseconds of processor time. */
function longestTask(trace: Buffer): number {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: TraceEvent[] };
  const mains = new Set(
    traceEvents
      .filter(({ name, args }) => name === 'thread_name' && args?.name === 'CrRendererMain')
      .map(({ pid, tid }) => `${pid} ${tid}`),
  );
  const tasks = traceEvents.filter(({ name, pid, tid }) => name === 'RunTask' && mains.has(`${pid} ${tid}`));
  if (tasks.length < gestureFrames) throw new Error('The trace of the browser contains too few tasks.');
  // The clock for processor time can jump, so a task is never counted as longer than its duration.
  return Math.max(...tasks.map(({ dur = 0, tdur = 0 }) => Math.min(dur, tdur) / 1000));
}

/**
 * How often a gesture is repeated while its result is over the limit. The shortest result counts, because other work of
 * the machine can only make it longer.
 */
const rounds = 4;

async function longestFrame(visitor: LargePlanVisitor, scene: Scene, name: string): Promise<Measured> {
  const browser = visitor.page.context().browser();
  if (!browser) throw new Error('The browser was closed.');
  await scene.open(visitor);
  let [ms, drawing] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < rounds; round += 1) {
    if (!scene.isRestless) await visitor.quiet();
    await browser.startTracing(visitor.page, { categories: ['disabled-by-default-devtools.timeline'] });
    await move(visitor.page, scene, name);
    ms = Math.min(ms, longestTask(await browser.stopTracing()));
    drawing = Math.min(drawing, await visitor.drawing());
    if (ms / drawing <= mostForFrame) break;
  }
  return { value: ms / drawing, ms };
}

/** The longest task during each gesture on each screen. */
export const frames: readonly Line[] = [boardScene, gridScene, sketchScene, beltScene, siteScene].flatMap(
  (scene) =>
    Object.keys(scene.gestures).map((name) => ({
      name,
      atMost: mostForFrame,
      measure: (visitor: LargePlanVisitor) => longestFrame(visitor, scene, name),
    })),
);
