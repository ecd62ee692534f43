import type { MountainColours } from './mountain-colours.ts';
import { type MountainLayout, type MountainPoint, mountainPath } from './mountain-layout.ts';

/** Draws the part of the path that the climber has walked. */
export function drawWalkedPath(
  context: CanvasRenderingContext2D,
  colours: MountainColours,
  layout: MountainLayout,
  share: number,
): void {
  const here = layout.step(share);
  context.save();
  context.beginPath();
  for (const { x, y } of [...mountainPath.slice(0, here.corners).map(layout.place), here])
    context.lineTo(x, y);
  context.lineWidth = 2.5 * layout.scale;
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.strokeStyle = colours.warm;
  context.stroke();
  context.restore();
}

/** The position of the flag. It is beside the summit, to leave the summit to the climber. */
export const flagFoot: MountainPoint = [542, 75];

/** Draws the flag on the summit. It waves with `time`, and is still at 0. */
export function drawFlag(
  context: CanvasRenderingContext2D,
  colours: MountainColours,
  layout: MountainLayout,
  isReached: boolean,
  time: number,
): void {
  const { x, y } = layout.place(flagFoot);
  const wave = 2 * Math.sin(time / 300);
  context.save();
  context.translate(x, y);
  context.scale(layout.scale, layout.scale);
  context.beginPath();
  context.moveTo(2, -48);
  context.lineTo(26, -41 + wave);
  context.lineTo(2, -33);
  context.closePath();
  context.fillStyle = isReached ? colours.warm : colours.path;
  context.fill();
  // The white flag needs an outline on a bright sky.
  context.strokeStyle = colours.figure;
  context.lineWidth = 1;
  context.lineJoin = 'round';
  if (!isReached) context.stroke();
  context.fillStyle = colours.figure;
  context.fillRect(0, -48, 2, 48);
  context.restore();
}
