import type { ScenePoint } from '#pages/play/canvas.ts';
import type { PlayItem } from '#plan/play/play-items.ts';
import type { SiteContents } from '#plan/play/site-contents.ts';
import type { SiteGround } from './site-ground.ts';

/** The height of the hook while the crane has nothing to do. */
export const restingHook = 54;

/** How long a puff of dust is visible, in ms. */
export const dustLasts = 420;

/** A finished item as a brick on the site. It keeps its first size, even if the item changes. */
export interface PlayBrick {
  readonly id: string;
  item: PlayItem;
  /** The position of its upper left corner. */
  x: number;
  y: number;
  /** The falling speed, per step. */
  vy: number;
  /** The size in cells. */
  readonly w: number;
  readonly h: number;
  /** When the crane released the brick, or 0 if it came without the crane. */
  born: number;
  fall: boolean;
  /** When the brick last bounced. */
  squash: number;
  /** Whether the brick is fixed to the side of a neighbour. */
  latched: boolean;
}

/**
 * The phases of a job of the crane. A brick rolls to the end of the belt and tips over it. The hook goes there, moves
 * down, picks the brick up, carries it to its place and lowers it. A brick that was not on the belt starts on the hook.
 */
export type CranePhase = 'roll' | 'tip' | 'go' | 'down' | 'up' | 'carry' | 'lower';

export interface CraneJob {
  readonly brick: PlayBrick;
  phase: CranePhase;
  /** The x position where the brick will be put. */
  tx: number;
  /** The position of the brick while it is not on the hook. */
  at: ScenePoint | undefined;
  /** The falling speed while the brick tips over. */
  vy: number;
}

/** A brick that waits for the crane. */
interface QueuedBrick {
  readonly brick: PlayBrick;
  /** The item as it was on the belt, where it stays until its turn. */
  readonly fromYard: PlayItem | undefined;
}

/** The position of each brick when every group has a building of its own. */
export interface SiteLayout {
  readonly places: ReadonlyMap<string, ScenePoint>;
  readonly buildings: readonly Building[];
}

/** A building with its name and the x position of its middle. */
export interface Building {
  readonly name: string;
  readonly cx: number;
}

/** The left edge of each item on the belt by its id, and a label for what the belt shows. */
export interface BeltLayout {
  readonly places: ReadonlyMap<string, number>;
  readonly label: string;
}

/** A computed value, and the inputs that it was computed from. */
export interface WorkedOut<Value> {
  readonly from: readonly unknown[];
  readonly value: Value;
}

/** Computes a value, or returns the last one if the inputs are the same. */
export function workedOut<Value>(
  last: WorkedOut<Value> | undefined,
  from: readonly unknown[],
  workOut: () => Value,
): WorkedOut<Value> {
  return last?.from.every((part, at) => part === from[at]) ? last : { from, value: workOut() };
}

/** What a building site remembers between frames and through redraws of the page. Lengths are in pixels. */
export interface SkylineState {
  readonly kind: 'skyline';
  readonly siteKey: string;
  /** Later bricks are drawn above earlier ones. */
  bricks: PlayBrick[];
  /** If true, each brick moves to its place in the building of its group. Otherwise bricks stay where they fall. */
  organized: boolean;
  /** Whether the items that were finished before the site was first drawn have been added. */
  ready: boolean;
  /** The ids of bricks that the person has cleared away. */
  readonly hidden: Set<string>;
  /** Until when a second press on "Clear" clears the site. */
  asksUntil: number;
  queue: QueuedBrick[];
  job: CraneJob | undefined;
  trolley: number;
  hook: number;
  /** The brick that is being dragged, and the point on it where it is held. */
  drag: { readonly id: string; readonly ox: number; readonly oy: number } | undefined;
  /** The id of the brick under the pointer, or "y:" and the id of a task on the belt. */
  hover: string | undefined;
  buildings: Building[];
  /** The items on the belt, by their ids. */
  yardItems: Map<string, PlayItem>;
  /** The current positions of the items on the belt. */
  readonly yardAt: Map<string, ScenePoint>;
  puffs: { x: number; y: number; t: number }[];
  /** The contents that the site was last updated with. */
  contents: SiteContents | undefined;
  ground: SiteGround | undefined;
  /** Cached values that are only computed when their inputs have changed: the buildings and the belt. */
  layout: WorkedOut<SiteLayout> | undefined;
  belt: WorkedOut<BeltLayout> | undefined;
  /** The time of the last frame, and the time since then that was too short for a step. */
  now: number;
  unspent: number;
}

/** A new site without bricks. */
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
    layout: undefined,
    belt: undefined,
    now: 0,
    unspent: 0,
  };
}

/** The size of an item's brick in cells. Important items have larger bricks. */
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
