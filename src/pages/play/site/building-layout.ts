import { groupBy } from '#foundation/grouping.ts';
import { compareKeys } from '#foundation/ordering.ts';
import type { ScenePoint } from '#pages/play/canvas.ts';
import { type PlayGrouping, playGroupName } from '#plan/play/play-groups.ts';
import { cell, type SiteGround } from './site-ground.ts';
import type { PlayBrick, SiteLayout } from './site-state.ts';

const narrowest = 2;
const widest = 6;
/** The number of columns between two buildings. */
const between = 2;

const areaOf = ({ w, h }: PlayBrick) => w * h;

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
  const groups = [...groupBy(bricks, ({ item }) => playGroupName(item, by))].sort(([a], [b]) =>
    compareKeys(a, b),
  );
  const gaps = between * (groups.length - 1);
  const share = Math.floor((ground.columns - gaps) / groups.length);
  const columns = Math.floor(Math.max(narrowest, Math.min(widest, share)) / 2) * 2;
  const margin = Math.max(0, Math.floor((ground.columns - groups.length * columns - gaps) / 2));
  const places = new Map<string, ScenePoint>();
  const buildings = groups.map(([name, group], at) => {
    const left = ground.left + cell * (margin + at * (columns + between));
    const sorted = group.toSorted((a, b) => areaOf(b) - areaOf(a));
    packBuilding(sorted, left, columns, ground.ground).forEach((place, nth) => {
      const brick = sorted[nth];
      if (brick) places.set(brick.id, place);
    });
    return { name, cx: left + (cell * columns) / 2 };
  });
  return { places, buildings };
}
