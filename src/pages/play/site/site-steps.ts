import type { SiteContents } from '#plan/play/site-contents.ts';
import { heightOf, moveBricks } from './brick-physics.ts';
import { organisedLayout } from './building-layout.ts';
import { moveCrane } from './crane.ts';
import { type SiteGround, type SiteScreen, siteGround } from './site-ground.ts';
import {
  dustLasts,
  makeBrick,
  type PlayBrick,
  type SiteLayout,
  type SkylineState,
  shownBricks,
  workedOut,
} from './site-state.ts';
import { moveBelt } from './yard.ts';

/** What a site needs for its next steps. */
export interface SiteSurroundings {
  readonly contents: SiteContents;
  readonly screen: SiteScreen;
  /** With reduced motion, everything jumps to its place. */
  readonly isQuiet: boolean;
}

const stepLength = 1000 / 60;
// In ms. Frames may come a little early or late.
const tolerance = 4;
const mostSteps = 4;
const glide = 0.12;

/** The number of steps for this frame. The site moves at the same speed on screens with different frame rates. */
function stepsDue(state: SkylineState, time: number): number {
  const passed = time - state.now + state.unspent;
  const steps = Math.max(0, Math.floor((passed + tolerance) / stepLength));
  const isAfterPause = steps > mostSteps;
  state.now = time;
  state.unspent = isAfterPause ? 0 : passed - steps * stepLength;
  return isAfterPause ? 1 : steps;
}

/** All bricks on the site, including the one that the crane is bringing. */
function placedBricks(state: SkylineState): PlayBrick[] {
  const shown = shownBricks(state);
  return state.job ? [...shown, state.job.brick] : shown;
}

/** The positions of the bricks in their buildings. Empty while bricks lie where they fall. */
function layoutOf(state: SkylineState, contents: SiteContents, ground: SiteGround): SiteLayout {
  const placed = state.organized ? placedBricks(state) : [];
  state.layout = workedOut(state.layout, [contents, placed.length, ground], () =>
    organisedLayout(placed, contents.by, ground),
  );
  return state.layout.value;
}

/**
 * Updates the site to the finished and planned items. Newly finished items are queued for the crane. Without the crane,
 * they are added at once and returned, so that the caller can place them.
 */
function takeContents(state: SkylineState, contents: SiteContents, isQuiet: boolean): PlayBrick[] {
  if (state.contents === contents) return [];
  state.contents = contents;
  const added = new Map(contents.finished.map((item) => [item.id, item]));
  const isFinished = (brick: PlayBrick) => {
    const item = added.get(brick.id);
    if (item) brick.item = item;
    added.delete(brick.id);
    return item !== undefined;
  };
  state.bricks = state.bricks.filter(isFinished);
  state.queue = state.queue.filter(({ brick }) => isFinished(brick));
  if (state.job && !isFinished(state.job.brick)) state.job = undefined;

  const made = [...added.values()].map(makeBrick);
  const isAtOnce = isQuiet || !state.ready;
  if (isAtOnce) state.bricks.push(...made);
  else {
    for (const brick of made) {
      const fromYard = state.yardAt.has(brick.id) ? state.yardItems.get(brick.id) : undefined;
      state.queue.push({ brick, fromYard });
    }
  }
  // Finished items stay on the belt until the crane has time for them.
  const waiting = state.queue.flatMap(({ fromYard }) => fromYard ?? []);
  state.yardItems = new Map([...contents.planned, ...waiting].map((item) => [item.id, item]));
  state.ready = true;
  return isAtOnce ? made : [];
}

/** The ground on a screen. While the screen is the same, so is the object, and nothing on it is computed again. */
function groundFor({ ground }: SkylineState, { screen }: SiteSurroundings): SiteGround {
  const isSame =
    ground?.width === screen.width && ground.height === screen.height && ground.screen.foot === screen.foot;
  return isSame ? ground : siteGround(screen);
}

/** Moves everything along when the ground has a new layout, so that it stays where it was relative to the ground. */
function followGround(state: SkylineState, ground: SiteGround): void {
  const before = state.ground;
  state.ground = ground;
  if (!before || before === ground) return;
  const right = ground.left - before.left;
  const down = ground.ground - before.ground;
  if (right === 0 && down === 0) return;
  for (const each of [...state.bricks, ...state.puffs, ...(state.job?.at ? [state.job.at] : [])]) {
    each.x += right;
    each.y += down;
  }
  for (const at of state.yardAt.values()) at.y += down;
  state.buildings = state.buildings.map(({ name, cx }) => ({ name, cx: cx + right }));
  if (state.job) state.job.tx += right;
  if (state.trolley) state.trolley += right;
}

function moveNames(state: SkylineState, { buildings }: SiteLayout): void {
  const before = new Map(state.buildings.map(({ name, cx }) => [name, cx]));
  state.buildings = buildings.map(({ name, cx }) => {
    const from = before.get(name) ?? cx;
    return { name, cx: from + (cx - from) * glide };
  });
}

/** Moves a site on to the time of a frame, and returns its ground. */
export function stepSite(state: SkylineState, surroundings: SiteSurroundings, time: number): SiteGround {
  const { contents, isQuiet } = surroundings;
  const steps = stepsDue(state, time);
  const placed = takeContents(state, contents, isQuiet);
  const ground = groundFor(state, surroundings);
  followGround(state, ground);
  if (placed.length > 0) {
    const { places } = layoutOf(state, contents, ground);
    for (const brick of placed) {
      Object.assign(brick, places.get(brick.id) ?? { x: ground.left, y: ground.ground - heightOf(brick) });
    }
  }
  for (let step = 0; step < steps; step++) {
    const layout = layoutOf(state, contents, ground);
    moveCrane({ state, ground, layout });
    moveBricks(state, ground, layout);
    moveNames(state, layout);
    moveBelt(state, ground, contents.period);
  }
  state.puffs = state.puffs.filter(({ t }) => time - t < dustLasts);
  return ground;
}
