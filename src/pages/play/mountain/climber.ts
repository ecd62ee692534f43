import type { MountainColours } from './mountain-colours.ts';

export type ClimberPose = 'standing' | 'walking' | 'cheering';

const stride = 110;
const cheer = 180;

/** How high off the ground the climber is, and how far the legs swing. */
function motionOf(pose: ClimberPose, time: number): { hop: number; swing: number } {
  if (pose === 'walking') {
    return { hop: Math.abs(Math.sin(time / stride)) * 1.5, swing: 0.55 * Math.sin(time / stride) };
  }
  return { hop: pose === 'cheering' ? Math.abs(Math.sin(time / cheer)) * 6 : 0, swing: 0.2 };
}

/**
 * Draws the climber with the feet at a position. `time` moves the limbs, and at 0 they are still. The figure is 28 wide
 * and 44 high, and its feet are at the middle of the lower edge.
 */
export function drawClimber(
  context: CanvasRenderingContext2D,
  colours: MountainColours,
  place: { x: number; y: number; facing: 1 | -1 },
  size: number,
  pose: ClimberPose,
  time: number,
): void {
  const { hop, swing } = motionOf(pose, time);
  const line = (width: number, ...points: (readonly [number, number])[]) => {
    context.lineWidth = width;
    context.beginPath();
    for (const point of points) context.lineTo(...point);
    context.stroke();
  };
  const limb = (x: number, y: number, length: number, angle: number) =>
    [
      [x, y],
      [x + length * Math.sin(angle), y + length * Math.cos(angle)],
    ] as const;

  context.save();
  context.translate(place.x, place.y - hop * size);
  context.scale(place.facing * size, size);
  if (pose === 'walking') context.rotate(0.1);
  context.translate(-14, -44);
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.strokeStyle = colours.figure;

  context.fillStyle = colours.warm;
  context.fillRect(8, 12, 6, 9);
  line(2.2, [14, 10.5], [14, 26]);
  line(2.2, ...limb(14, 26, 17, swing));
  line(2.2, ...limb(14, 26, 17, -swing));
  if (pose === 'cheering') line(2, [6, 4], [14, 15], [22, 4]);
  else {
    line(2, ...limb(14, 15, 11, 0.3 - 0.8 * swing));
    line(2, ...limb(14, 15, 11, 0.8 * swing - 0.3));
  }
  context.fillStyle = colours.head;
  context.beginPath();
  context.arc(14, 6, 4.5, 0, 2 * Math.PI);
  context.fill();
  context.stroke();
  context.restore();
}
