import { compareKeys } from '#foundation/ordering.ts';
import type { ScenePoint } from '#pages/play/canvas.ts';
import { type PlayGrouping, playGroupName } from '#plan/play/play-groups.ts';
import { cell, type SiteGround, type SiteScreen, siteGround } from './site-ground.ts';
import type { PlayBrick, SiteLayout } from './site-state.ts';

interface Group {
  readonly name: string;
  readonly bricks: PlayBrick[];
  /** The total size of its bricks, in cells. */
  area: number;
}

const narrowest = 2;
const usualWidest = 6;
const furthestZoom = 0.25;
const closestZoom = 1.6;
/** In a scene that is larger than this, the site can be enlarged. */
const usualScreen = { width: 760, height: 440 };
const zoomStep = 0.05;

const areaOf = ({ w, h }: PlayBrick) => w * h;

function groupsOf(bricks: readonly PlayBrick[], by: PlayGrouping): Group[] {
  const groups = new Map<string, Group>();
  for (const brick of bricks) {
    const name = playGroupName(brick.item, by);
    const group = groups.get(name) ?? { name, bricks: [], area: 0 };
    groups.set(name, group);
    group.bricks.push(brick);
    group.area += areaOf(brick);
  }
  return [...groups.values()].sort((a, b) => compareKeys(a.name, b.name));
}

// One row more, because the top row of a building may not be full.
const isTooHigh = (area: number, columns: number, rows: number) => area / columns + 1 > rows;

/**
 * How many columns of its plot a building takes: enough to stay below the crane, otherwise as many as make it about as
 * high as wide.
 */
function buildingWidth(area: number, plot: number, rows: number): number {
  const square = 2 * Math.round(Math.sqrt(area) / 2);
  const low = 2 * Math.ceil(area / Math.max(1, rows - 1) / 2);
  return Math.min(plot, Math.max(narrowest, square, low));
}

/** The number of columns between two plots. They move closer together before a full site is zoomed out further. */
const cellsBetween = ({ zoom }: SiteGround) => (zoom < 1 ? 1 : 2);

/**
 * The number of columns in the plot of each building. Buildings that would reach the crane get the remaining ground.
 */
function plotWidths(groups: readonly Group[], ground: SiteGround): number[] {
  const { columns, rows } = ground;
  const between = cellsBetween(ground) * (groups.length - 1);
  const share = Math.floor((columns - between) / groups.length / 2) * 2;
  const usual = Math.max(narrowest, Math.min(usualWidest, share));
  const widths = groups.map(() => usual);
  let free = columns - between - usual * groups.length;
  const heightOf = (at: number) => (groups[at]?.area ?? 0) / (widths[at] ?? 1);
  while (free >= 2) {
    const highest = widths.reduce((best, _, at) => (heightOf(at) > heightOf(best) ? at : best), 0);
    const width = widths[highest] ?? usual;
    if (!isTooHigh(groups[highest]?.area ?? 0, width, rows)) break;
    widths[highest] = width + 2;
    free -= 2;
  }
  return widths;
}

const rowLength = (widths: readonly number[], ground: SiteGround) =>
  widths.reduce((sum, width) => sum + width, cellsBetween(ground) * (widths.length - 1));

/**
 * The zoom at which a site fits its screen. It is 1 on most pages, less for a site that is too full, and more on a
 * large screen that the site wouldn't fill.
 */
export function zoomToFit(bricks: readonly PlayBrick[], by: PlayGrouping, screen: SiteScreen): number {
  const groups = groupsOf(bricks, by);
  const fits = (zoom: number) => {
    const ground = siteGround(screen, zoom);
    const widths = plotWidths(groups, ground);
    // The site is only enlarged if the buildings don't become narrow towers.
    const rows = zoom > 1 ? ground.rows / 2 : ground.rows;
    const isWide = zoom <= 1 || widths.every((width) => width > narrowest);
    const isLow = groups.every(({ area }, at) => !isTooHigh(area, widths[at] ?? 1, rows));
    return isWide && isLow && rowLength(widths, ground) <= ground.columns;
  };
  const closest = Math.min(closestZoom, screen.width / usualScreen.width, screen.height / usualScreen.height);
  // The steps are counted from 1, so that 1 is among the possible values.
  for (let step = Math.max(0, Math.floor((closest - 1) / zoomStep)); ; step--) {
    const zoom = 1 + step * zoomStep;
    if (zoom <= furthestZoom || fits(zoom)) return zoom;
  }
}

/** Stacks bricks one by one where the building is lowest, and returns their positions. */
export function packBuilding(
  bricks: readonly PlayBrick[],
  left: number,
  columns: number,
  ground: number,
): ScenePoint[] {
  const heights = Array.from({ length: columns }, () => 0);
  return bricks.map(({ w, h }) => {
    const span = Math.min(w, columns);
    let [first, lowest] = [0, Number.POSITIVE_INFINITY];
    for (let column = 0; column + span <= columns; column += span) {
      const height = Math.max(...heights.slice(column, column + span));
      if (height < lowest) [first, lowest] = [column, height];
    }
    heights.fill(lowest + h, first, first + span);
    return { x: left + cell * first, y: ground - cell * (lowest + h) };
  });
}

/**
 * Gives each group a building, in the order of their names, and each brick its position there. Large bricks are at the
 * bottom.
 */
export function organisedLayout(
  bricks: readonly PlayBrick[],
  by: PlayGrouping,
  ground: SiteGround,
): SiteLayout {
  const groups = groupsOf(bricks, by);
  const places = new Map<string, ScenePoint>();
  if (groups.length === 0) return { places, buildings: [] };
  const widths = plotWidths(groups, ground);
  const margin = Math.max(0, Math.floor((ground.columns - rowLength(widths, ground)) / 2));
  let left = ground.left + cell * margin;
  const buildings = groups.map((group, at) => {
    const plot = widths[at] ?? narrowest;
    const columns = buildingWidth(group.area, plot, ground.rows);
    const sorted = [...group.bricks].sort((a, b) => areaOf(b) - areaOf(a));
    packBuilding(sorted, left + (cell * (plot - columns)) / 2, columns, ground.ground).forEach(
      (place, nth) => {
        const brick = sorted[nth];
        if (brick) places.set(brick.id, place);
      },
    );
    const building = { name: group.name, cx: left + (cell * plot) / 2 };
    left += cell * (plot + cellsBetween(ground));
    return building;
  });
  return { places, buildings };
}
