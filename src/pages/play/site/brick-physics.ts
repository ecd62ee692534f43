import type { ScenePoint } from '#pages/play/canvas.ts';
import { cell, type SiteGround } from './site-ground.ts';
import { type PlayBrick, type SiteLayout, type SkylineState, shownBricks } from './site-state.ts';

const gravity = 0.55;
const glide = 0.12;
const slowestBounce = 1.6;
const bounce = -0.38;
const dustyBounce = -2.5;

export const widthOf = ({ w }: PlayBrick) => w * cell;
export const heightOf = ({ h }: PlayBrick) => h * cell;
const bottomOf = (brick: PlayBrick) => brick.y + heightOf(brick);

const overlap = (start: number, length: number, otherStart: number, otherLength: number) =>
  Math.min(start + length, otherStart + otherLength) - Math.max(start, otherStart);

const overlapAcross = (a: PlayBrick, b: PlayBrick) => overlap(a.x, widthOf(a), b.x, widthOf(b));
const overlapDown = (a: PlayBrick, b: PlayBrick) => overlap(a.y, heightOf(a), b.y, heightOf(b));

/** Whether two bricks overlap horizontally, so that one could lie on the other. */
const couldStack = (a: PlayBrick, b: PlayBrick) => a !== b && overlapAcross(a, b) > 1;

/** The brick that touches the left or right side of another one. */
export function sideNeighbour(brick: PlayBrick, shown: readonly PlayBrick[]): PlayBrick | undefined {
  return shown.find((other) => {
    const gap = Math.min(
      Math.abs(other.x + widthOf(other) - brick.x),
      Math.abs(brick.x + widthOf(brick) - other.x),
    );
    return other !== brick && gap <= 2 && overlapDown(brick, other) > 2;
  });
}

/** Whether a brick lies on the ground or on another brick. */
export function isSupported(brick: PlayBrick, shown: readonly PlayBrick[], ground: number): boolean {
  const bottom = bottomOf(brick);
  return (
    Math.abs(bottom - ground) <= 1 ||
    shown.some((other) => couldStack(brick, other) && Math.abs(bottom - other.y) <= 2)
  );
}

/** The y position of the surface on which a brick of this width would land. */
export function topUnder(x: number, width: number, shown: readonly PlayBrick[], ground: number): number {
  let top = ground;
  // A plain loop, because each falling brick calls this in every step.
  for (const other of shown) {
    if (other.y < top && other.x < x + width - 1 && other.x + other.w * cell > x + 1) top = other.y;
  }
  return top;
}

/** Adds a puff of dust where something hits the ground. */
export function raiseDust({ puffs, now }: SkylineState, x: number, y: number): void {
  // When bricks are mixed up, many fly from the same spot. They share one puff.
  if (!puffs.some((puff) => puff.x === x && puff.y === y && puff.t === now)) puffs.push({ x, y, t: now });
}

function land(state: SkylineState, brick: PlayBrick, y: number): void {
  brick.y = y;
  if (brick.vy <= slowestBounce) {
    brick.vy = 0;
    brick.fall = false;
    return;
  }
  brick.vy *= bounce;
  brick.squash = state.now;
  if (brick.vy < dustyBounce) raiseDust(state, brick.x + widthOf(brick) / 2, bottomOf(brick));
}

function glideHome(state: SkylineState, brick: PlayBrick, home: ScenePoint): void {
  brick.x += (home.x - brick.x) * glide;
  if (!brick.fall) {
    brick.y += (home.y - brick.y) * glide;
    brick.vy = 0;
    return;
  }
  brick.vy += gravity;
  brick.y += brick.vy;
  if (brick.y >= home.y) land(state, brick, home.y);
}

/** Moves a brick up until it overlaps no other. */
function riseClear(brick: PlayBrick, others: readonly PlayBrick[]): void {
  for (let tries = 0; tries < 80; tries++) {
    const inTheWay = others.find(
      (other) => other !== brick && overlapAcross(brick, other) > 1 && overlapDown(brick, other) > 1,
    );
    if (!inTheWay) return;
    brick.y = inTheWay.y - heightOf(brick);
  }
}

/** Limits the left edge of a brick to the area for bricks. */
export function heldOnSite({ left, columns }: SiteGround, brick: PlayBrick, x: number): number {
  return Math.max(left, Math.min(left + (columns - brick.w) * cell, x));
}

function dropFreely(state: SkylineState, ground: SiteGround): void {
  const shown = shownBricks(state).filter(({ id }) => id !== state.drag?.id);
  // The bricks that were handled already, by the columns they cover. A falling brick is then compared only with those
  // in its own columns, which matters with hundreds of bricks.
  const lower = Array.from({ length: ground.columns }, (): PlayBrick[] => []);
  for (const brick of shown.sort((a, b) => bottomOf(b) - bottomOf(a))) {
    if (brick.latched && isSupported(brick, shown, ground.ground)) brick.latched = false;
    const x = heldOnSite(ground, brick, brick.x);
    if (x !== brick.x) {
      brick.x = x;
      brick.latched = false;
    }
    if (brick.latched) {
      const neighbour = sideNeighbour(brick, shown);
      brick.latched = neighbour !== undefined && !neighbour.fall && neighbour.vy === 0;
    }
    const [first, last] = [1, widthOf(brick) - 1].map((at) => Math.floor((x + at - ground.left) / cell));
    const under = lower.slice(first, (last ?? 0) + 1);
    if (brick.latched) brick.vy = 0;
    else {
      const tops = under.map((column) => topUnder(x, widthOf(brick), column, ground.ground));
      fallOnto(state, brick, Math.min(...tops));
    }
    for (const column of under) column.push(brick);
  }
}

function fallOnto(state: SkylineState, brick: PlayBrick, top: number): void {
  const y = top - heightOf(brick);
  if (y - brick.y > 0.01 || brick.vy < 0) {
    brick.vy += gravity;
    brick.y += brick.vy;
    if (brick.y >= y) land(state, brick, y);
    return;
  }
  // A flying brick that meets another one in the air stays on top of it.
  brick.y = y;
  brick.vy = 0;
  brick.fall = false;
}

/** Moves all bricks on by one step: to their buildings if they are organized, else down until they lie on something. */
export function moveBricks(state: SkylineState, ground: SiteGround, layout: SiteLayout): void {
  if (!state.organized) {
    dropFreely(state, ground);
    return;
  }
  for (const brick of shownBricks(state)) {
    const home = layout.places.get(brick.id);
    if (home && brick.id !== state.drag?.id) glideHome(state, brick, home);
  }
}

/**
 * Releases the dragged brick. It snaps to the grid, lines up with a brick that it only half covers, and is moved up
 * until it is free. With nothing below but a neighbour beside it, it sticks to the neighbour.
 */
export function dropBrick(state: SkylineState, ground: SiteGround): void {
  const shown = shownBricks(state);
  const brick = shown.find(({ id }) => id === state.drag?.id);
  state.drag = undefined;
  if (!brick) return;
  brick.x = heldOnSite(ground, brick, ground.left + Math.round((brick.x - ground.left) / cell) * cell);
  brick.y = ground.ground - Math.max(brick.h, Math.round((ground.ground - brick.y) / cell)) * cell;

  const highest = shown
    .filter((other) => couldStack(brick, other) && bottomOf(other) > brick.y + 1)
    .reduce<PlayBrick | undefined>((best, other) => (best && best.y <= other.y ? best : other), undefined);
  if (highest && overlapAcross(brick, highest) < Math.min(widthOf(brick), widthOf(highest)) - 1) {
    const atRight = highest.x + widthOf(highest) - widthOf(brick);
    const isNearerLeft = Math.abs(highest.x - brick.x) <= Math.abs(atRight - brick.x);
    brick.x = heldOnSite(ground, brick, isNearerLeft ? highest.x : atRight);
  }
  riseClear(brick, shown);

  const neighbour = sideNeighbour(brick, shown);
  brick.latched =
    neighbour !== undefined &&
    !neighbour.fall &&
    neighbour.vy <= 0 &&
    !isSupported(brick, shown, ground.ground);
}

/** Throws all bricks into the air. They stay where they land. */
export function mixUp(state: SkylineState, ground: SiteGround): void {
  state.organized = false;
  for (const brick of shownBricks(state)) {
    const columns = Math.max(1, ground.columns - brick.w + 1);
    brick.x = ground.left + Math.floor(Math.random() * columns) * cell;
    const highest = ground.ground - heightOf(brick) - 40;
    brick.y = Math.max(10, highest - Math.random() * Math.max(40, 0.6 * ground.ground));
    brick.vy = -(2 + 5 * Math.random());
    brick.fall = true;
    brick.latched = false;
    raiseDust(state, brick.x + widthOf(brick) / 2, ground.ground);
  }
}
