import type { PlayItem } from '#plan/play/play-items.ts';
import type { SiteContents } from '#plan/play/site-contents.ts';
import type { SiteGround } from './site-ground.ts';

/** Where the hook hangs while the crane has nothing to do. */
export const restingHook = 54;

/** How long a puff of dust is seen, in ms. */
export const dustLasts = 420;

export interface Point {
  x: number;
  y: number;
}

/** Something finished, as it stands on the site. It keeps the size that it was made with. */
export interface PlayBrick {
  readonly id: string;
  item: PlayItem;
  /** Its upper left corner. */
  x: number;
  y: number;
  /** How fast it falls, per step. */
  vy: number;
  /** Its size in cells. */
  readonly w: number;
  readonly h: number;
  /** When the crane let go of it; 0 when no crane brought it. */
  born: number;
  fall: boolean;
  /** When it last bounced. */
  squash: number;
  /** It hangs on the side of a neighbour. */
  latched: boolean;
}

/**
 * What the crane is at: a brick rolls off the belt and tips over its end, the hook goes there, down and up with it, and
 * carries it to its place, where it is lowered. One that was not on the belt comes on the hook.
 */
export type CranePhase = 'roll' | 'tip' | 'go' | 'down' | 'up' | 'carry' | 'lower';

export interface CraneJob {
  readonly brick: PlayBrick;
  phase: CranePhase;
  /** Where on the site it goes. */
  tx: number;
  /** Where the brick is while it is not on the hook. */
  at: Point | undefined;
  /** How fast it falls while it tips. */
  vy: number;
}

/** What waits for the crane. */
interface QueuedBrick {
  readonly brick: PlayBrick;
  /** As what it lay on the belt, where it stays until its turn. */
  readonly fromYard: PlayItem | undefined;
}

/** Where every brick belongs when each group has a building of its own. */
export interface SiteLayout {
  readonly places: ReadonlyMap<string, Point>;
  readonly buildings: readonly Building[];
}

/** A building and its middle. */
export interface Building {
  readonly name: string;
  readonly cx: number;
}

/** What lies on the belt, by its id and left edge, and what that is in a few words. */
export interface BeltLayout {
  readonly places: ReadonlyMap<string, number>;
  readonly label: string;
}

/** Something worked out, and what it was worked out from. */
export interface WorkedOut<Value> {
  readonly from: readonly unknown[];
  readonly value: Value;
}

/** Works something out, unless that was done from the same before. */
export function workedOut<Value>(
  last: WorkedOut<Value> | undefined,
  from: readonly unknown[],
  workOut: () => Value,
): WorkedOut<Value> {
  return last?.from.every((part, at) => part === from[at]) ? last : { from, value: workOut() };
}

/**
 * A building site from frame to frame, and while the page is drawn anew. Lengths are those of the scene: pixels, unless
 * the site has grown so full that it is seen from further away.
 */
export interface SkylineState {
  readonly kind: 'skyline';
  readonly siteKey: string;
  /** Later ones are drawn over earlier ones. */
  bricks: PlayBrick[];
  /** Each brick goes to its place in the building of its group; otherwise bricks lie where they fall. */
  organized: boolean;
  /** What was finished before the site was first drawn stands on it. */
  ready: boolean;
  /** What was cleared away. */
  readonly hidden: Set<string>;
  /** Until when a second press clears it. */
  asksUntil: number;
  queue: QueuedBrick[];
  job: CraneJob | undefined;
  trolley: number;
  hook: number;
  /** The brick under the pointer's press, and where it was taken hold of. */
  drag: { readonly id: string; readonly ox: number; readonly oy: number } | undefined;
  /** The brick under the pointer, or "y:" and the id of a task on the belt. */
  hover: string | undefined;
  /** The middle of each building. */
  buildings: Building[];
  /** What is in the yard, by its id. */
  yardItems: Map<string, PlayItem>;
  /** Where on the belt things are drawn. */
  readonly yardAt: Map<string, Point>;
  puffs: { x: number; y: number; t: number }[];
  /** What the site was last brought up to date with. */
  contents: SiteContents | undefined;
  ground: SiteGround | undefined;
  /** What is worked out only when something of it has changed: how close the site is seen, its buildings, its belt. */
  zoom: WorkedOut<number> | undefined;
  layout: WorkedOut<SiteLayout> | undefined;
  belt: WorkedOut<BeltLayout> | undefined;
  /** The time of the last frame, and how much of it was not long enough for a step. */
  now: number;
  unspent: number;
}

/** A site on which nothing stands yet. */
export function newSite(siteKey: string): SkylineState {
  return {
    kind: 'skyline',
    siteKey,
    bricks: [],
    organized: true,
    ready: false,
    hidden: new Set(),
    asksUntil: 0,
    queue: [],
    job: undefined,
    trolley: 0,
    hook: restingHook,
    drag: undefined,
    hover: undefined,
    buildings: [],
    yardItems: new Map(),
    yardAt: new Map(),
    puffs: [],
    contents: undefined,
    ground: undefined,
    zoom: undefined,
    layout: undefined,
    belt: undefined,
    now: 0,
    unspent: 0,
  };
}

/** How large the brick of an item is, in cells: what matters more is larger. */
export function brickSize({ important, impact }: PlayItem): { w: number; h: number } {
  return { w: important || impact === 'medium' ? 2 : 1, h: important ? 2 : 1 };
}

export function makeBrick(item: PlayItem): PlayBrick {
  return {
    id: item.id,
    item,
    x: 0,
    y: 0,
    vy: 0,
    ...brickSize(item),
    born: 0,
    fall: false,
    squash: 0,
    latched: false,
  };
}

/** The bricks that were not cleared away. */
export function shownBricks({ bricks, hidden }: SkylineState): PlayBrick[] {
  return hidden.size > 0 ? bricks.filter(({ id }) => !hidden.has(id)) : bricks;
}
