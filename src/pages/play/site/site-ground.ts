/** The side length of the smallest brick. */
export const cell = 20;

/** The part of the screen on which a site is drawn, in pixels. */
export interface SiteScreen {
  readonly width: number;
  readonly height: number;
  /** The height of the area below the ground, for names and controls. */
  readonly foot: number;
}

/** The parts of a site and their positions: the yard with its belt, the crane, and the area for bricks. */
export interface SiteGround {
  readonly screen: SiteScreen;
  readonly width: number;
  readonly height: number;
  /** The y position of the ground. */
  readonly ground: number;
  /** The length of the belt in cells, and its ends. */
  readonly yardCells: number;
  readonly beltLeft: number;
  readonly beltRight: number;
  readonly beltTop: number;
  /** The x position of the middle of the crane's mast. */
  readonly mast: number;
  /** The left edge of the area for bricks, and its width in cells. */
  readonly left: number;
  readonly columns: number;
}

/** The length of the belt in cells, for scenes that are narrower than `below`. */
const yardSizes: readonly (readonly [below: number, cells: number])[] = [
  [520, 5],
  [900, 8],
  [1300, 11],
];
const largestYard = 15;

/** Computes the layout of a site for a part of the screen. */
export function siteGround(screen: SiteScreen): SiteGround {
  const { width, height, foot } = screen;
  const yardCells = yardSizes.find(([below]) => width < below)?.[1] ?? largestYard;
  const ground = height - foot;
  const beltLeft = 14;
  const beltRight = beltLeft + yardCells * cell;
  const mast = beltRight + 56;
  const left = mast + 22;
  return {
    screen,
    width,
    height,
    ground,
    yardCells,
    beltLeft,
    beltRight,
    beltTop: ground - 14,
    mast,
    left,
    columns: Math.max(1, Math.floor((width - left - 8) / cell)),
  };
}
