import type { ScenePoint } from '#pages/play/canvas.ts';
import { heightOf, raiseDust, topUnder, widthOf } from './brick-physics.ts';
import { cell, type SiteGround } from './site-ground.ts';
import {
  type CraneJob,
  type CranePhase,
  restingHook,
  type SiteLayout,
  type SkylineState,
  shownBricks,
} from './site-state.ts';

interface Scene {
  readonly state: SkylineState;
  readonly ground: SiteGround;
  readonly layout: SiteLayout;
}

const arrivedWithin = 0.5;
const tippingGravity = 0.6;
const dustyFall = 3;
const lowestDrop = 70;
/** How far a brick jumps over others on the belt. This is more than the height of the largest brick. */
const hop = 44;

const toward = (value: number, target: number, speed: number) =>
  value + Math.max(-speed, Math.min(speed, target - value));
const isAt = (value: number, target: number) => Math.abs(value - target) <= arrivedWithin;

function moveTrolley(state: SkylineState, target: number, speed: number): boolean {
  state.trolley = toward(state.trolley, target, speed);
  return isAt(state.trolley, target);
}

function moveHook(state: SkylineState, target: number, speed: number): boolean {
  state.hook = toward(state.hook, target, speed);
  return isAt(state.hook, target);
}

/** One step of a phase in which the brick is not on the hook. Returns the next phase when this one has ended. */
type PhaseOffHook = (scene: Scene, job: CraneJob, at: ScenePoint) => CranePhase | undefined;
type PhaseOnHook = (scene: Scene, job: CraneJob) => CranePhase | 'done' | undefined;

const offHook: Readonly<Record<'roll' | 'tip' | 'go' | 'down', PhaseOffHook>> = {
  roll({ state, ground }, { brick }, at) {
    const end = ground.beltRight - widthOf(brick);
    // The brick jumps over others that are between it and the end of the belt.
    const isBlocked = [...state.yardAt.values()].some(({ x }) => x > at.x);
    at.x = toward(at.x, end, 4);
    at.y = toward(at.y, ground.beltTop - heightOf(brick) - (isBlocked ? hop : 0), 9);
    moveTrolley(state, ground.beltRight + 20, 6);
    return isAt(at.x, end) ? 'tip' : undefined;
  },
  tip({ state, ground }, job, at) {
    const floor = ground.ground - heightOf(job.brick);
    at.x = toward(at.x, ground.beltRight + 6, 2.5);
    job.vy += tippingGravity;
    at.y = Math.min(floor, at.y + job.vy);
    if (at.y < floor) return undefined;
    at.x = ground.beltRight + 6;
    if (job.vy > dustyFall) raiseDust(state, at.x + widthOf(job.brick) / 2, ground.ground);
    return 'go';
  },
  go({ state }, { brick }, at) {
    const isThere = moveTrolley(state, at.x + widthOf(brick) / 2, 10);
    return moveHook(state, restingHook, 8) && isThere ? 'down' : undefined;
  },
  down({ state }, job, at) {
    if (!moveHook(state, at.y, 9)) return undefined;
    job.at = undefined;
    return 'up';
  },
};

const onHook: Readonly<Record<'up' | 'carry' | 'lower', PhaseOnHook>> = {
  up: ({ state }) => (moveHook(state, restingHook, 9) ? 'carry' : undefined),
  carry: ({ state }, { brick, tx }) =>
    moveTrolley(state, tx + widthOf(brick) / 2, 10) ? 'lower' : undefined,
  lower({ state, ground, layout }, { brick, tx }) {
    const free = topUnder(tx, widthOf(brick), shownBricks(state), ground.ground) - heightOf(brick);
    const top = state.organized ? (layout.places.get(brick.id)?.y ?? free) : free;
    return moveHook(state, Math.max(restingHook, top - lowestDrop), 8) ? 'done' : undefined;
  },
};

function startJob(state: SkylineState, ground: SiteGround): void {
  const next = state.queue.shift();
  if (!next) return;
  const { brick, fromYard } = next;
  const at = fromYard && state.yardAt.get(brick.id);
  const columns = Math.max(0, ground.columns - brick.w);
  state.job = {
    brick,
    phase: at ? 'roll' : 'carry',
    tx: ground.left + 2 * cell * Math.round((Math.random() * columns) / 2),
    at: at && { ...at },
    vy: 0,
  };
  state.yardItems.delete(brick.id);
  if (!at) state.hook = restingHook;
}

function letGo(state: SkylineState, { brick, tx }: CraneJob): void {
  Object.assign(brick, { x: tx, y: state.hook, vy: 0, fall: true, born: state.now });
  state.bricks.push(brick);
  state.hidden.delete(brick.id);
  state.job = undefined;
}

/** Moves the crane on by one step. Without a job, it returns to its mast and waits there. */
export function moveCrane(scene: Scene): void {
  const { state, ground, layout } = scene;
  state.trolley ||= ground.mast;
  if (!state.job) startJob(state, ground);
  const { job } = state;
  if (!job) {
    state.trolley += (ground.mast - state.trolley) * 0.03;
    state.hook += (restingHook - state.hook) * 0.05;
    return;
  }
  const home = layout.places.get(job.brick.id);
  if (state.organized && home) job.tx = home.x;

  const { phase, at } = job;
  const next =
    phase === 'up' || phase === 'carry' || phase === 'lower'
      ? onHook[phase](scene, job)
      : at && offHook[phase](scene, job, at);
  if (next === 'done') letGo(state, job);
  else if (next) job.phase = next;
}
