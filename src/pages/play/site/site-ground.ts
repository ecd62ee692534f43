/** The side of the smallest brick. */
export const cell = 20;

/** The part of the screen that a site is drawn on. */
export interface SiteScreen {
  readonly width: number;
  readonly height: number;
  /** How much of it lies below the ground, for names and controls. */
  readonly foot: number;
}

/** The parts of a site and where they are: the yard with its belt, the crane, and the ground that is built on. */
export interface SiteGround {
  readonly screen: SiteScreen;
  readonly width: number;
  readonly height: number;
  /** How large the scene is drawn. */
  readonly zoom: number;
  /** The line on which everything stands. */
  readonly ground: number;
  /** How many cells the belt holds, and its ends. While the distance changes, the belt grows by less than a cell. */
  readonly yardCells: number;
  readonly beltLeft: number;
  readonly beltRight: number;
  readonly beltTop: number;
  /** The middle of the crane's mast. */
  readonly mast: number;
  /** Where the ground for bricks begins, and how many cells it holds side by side. */
  readonly left: number;
  readonly columns: number;
  /** How many cells a building can be high without being in the way of the crane. */
  readonly rows: number;
}

// Earlier periods and what hangs on the hook. From far away they take as much of the screen as from close by.
const aboveBuildings = 96;

/** The widest scene for which the belt has so many cells. */
const yardSizes: readonly (readonly [below: number, cells: number])[] = [
  [520, 5],
  [900, 8],
  [1300, 11],
];
const largestYard = 15;

/** From far away there is room for a longer belt, but on a small screen the buildings need that more. */
function yardCellsIn(screen: SiteScreen, zoom: number): number {
  const width = screen.width / Math.max(zoom, 0.7);
  return yardSizes.find(([below]) => width < below)?.[1] ?? largestYard;
}

/** Lays out a site on a part of the screen. */
export function siteGround(screen: SiteScreen, zoom = 1, yardCells = yardCellsIn(screen, zoom)): SiteGround {
  const width = screen.width / zoom;
  const ground = (screen.height - screen.foot) / zoom;
  const beltLeft = 14;
  const beltRight = beltLeft + yardCells * cell;
  const mast = beltRight + 56;
  const left = mast + 22;
  return {
    screen,
    width,
    height: screen.height / zoom,
    zoom,
    ground,
    yardCells,
    beltLeft,
    beltRight,
    beltTop: ground - 14,
    mast,
    left,
    columns: Math.max(1, Math.floor((width - left - 8) / cell)),
    rows: Math.floor((ground - aboveBuildings * Math.max(1, 1 / zoom)) / cell),
  };
}
