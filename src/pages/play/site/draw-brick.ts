import type { ScenePoint } from '#pages/play/canvas.ts';
import { type PlayPalette, playHueColor } from '#pages/play/play-colours.ts';
import type { PlayItem } from '#plan/play/play-items.ts';
import { heightOf, widthOf } from './brick-physics.ts';
import { siteColours } from './site-colours.ts';
import type { PlayBrick } from './site-state.ts';

/** The canvas on which a site is painted. */
export interface Paint {
  readonly context: CanvasRenderingContext2D;
  readonly palette: PlayPalette;
}

const squashLasts = 260;

/** Spots of rust on overdue bricks, as shares of the width and height. */
const specks = [
  [0.1, 0.25],
  [0.55, 0],
  [0.4, 0.6],
  [0.95, 0.5],
  [0.15, 1],
] as const;

const faceAlpha: Readonly<Record<PlayPalette, readonly [plain: number, important: number]>> = {
  light: [0.14, 0.62],
  blue: [0.33, 0.7],
  dark: [0.2, 0.7],
};

const edgeOf = (palette: PlayPalette, hue: number) =>
  palette === 'blue' ? siteColours.blue.line : playHueColor(palette, hue);

/** Draws bricks in their places. Those of the same colour are drawn together, because a site can have hundreds. */
export function drawBricks({ context, palette }: Paint, bricks: readonly PlayBrick[], now: number): void {
  const alike = new Map<string, PlayBrick[]>();
  for (const brick of bricks) {
    const { hue, important } = brick.item;
    const look = playHueColor(palette, hue, faceAlpha[palette][important ? 1 : 0]);
    const others = alike.get(look);
    if (others) others.push(brick);
    else alike.set(look, [brick]);
  }
  const line = 1.5;
  context.lineWidth = line;
  for (const [look, some] of alike) {
    const faces = new Path2D();
    const edges = new Path2D();
    for (const brick of some) {
      // After a bounce, the brick is flattened for a moment.
      const squash = brick.squash ? Math.max(0, 1 - (now - brick.squash) / squashLasts) : 0;
      const width = widthOf(brick) * (1 + 0.12 * squash);
      const height = heightOf(brick) * (1 - 0.16 * squash);
      const x = brick.x + (widthOf(brick) - width) / 2;
      const y = brick.y + heightOf(brick) - height;
      faces.rect(x, y, width, height);
      edges.rect(x + line / 2, y + line / 2, width - line, height - line);
    }
    context.fillStyle = siteColours[palette].backing;
    context.fill(faces);
    context.fillStyle = look;
    context.fill(faces);
    context.strokeStyle = edgeOf(palette, some[0]?.item.hue ?? 0);
    context.stroke(edges);
  }
}

/** Draws a brick with its upper left corner at a position. `glow` fades from 1 to 0 after the brick has arrived. */
export function drawBrick(
  paint: Paint,
  brick: PlayBrick,
  { x, y }: ScenePoint,
  glow: number,
  now: number,
): void {
  const { context, palette } = paint;
  context.save();
  context.translate(x - brick.x, y - brick.y);
  if (glow > 0) {
    context.shadowColor = playHueColor(palette, brick.item.hue);
    context.shadowBlur = 14 * glow;
  }
  drawBricks(paint, [brick], now);
  context.restore();
}

/** Draws the outline of a task that waits on the belt. */
export function drawYardItem(
  { context, palette }: Paint,
  { hue, overdue }: PlayItem,
  x: number,
  y: number,
  width: number,
  height: number,
  lifted: boolean,
): void {
  const colours = siteColours[palette];
  const edge = overdue ? colours.overdue : playHueColor(palette, hue);
  const line = 1.3;
  context.save();
  context.translate(x, lifted ? y - 2 : y);
  if (lifted) Object.assign(context, { shadowColor: 'rgba(0,0,0,.3)', shadowBlur: 8, shadowOffsetY: 3 });
  context.fillStyle = overdue ? colours.overdueFill : playHueColor(palette, hue, 0.08);
  context.fillRect(0, 0, width, height);
  context.shadowColor = 'transparent';
  if (overdue) {
    context.fillStyle = colours.overdue;
    for (const [across, down] of specks) {
      context.fillRect(3 + across * (width - 7.6), 3 + down * (height - 7.6), 1.6, 1.6);
    }
  }
  context.strokeStyle = edge;
  context.lineWidth = line;
  context.setLineDash([3, 2.5]);
  context.strokeRect(line / 2, line / 2, width - line, height - line);
  context.restore();
}
