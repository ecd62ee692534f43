import type { Paint } from './draw-brick.ts';
import { siteColours } from './site-colours.ts';
import type { SiteGround } from './site-ground.ts';
import type { SkylineState } from './site-state.ts';

const jibTop = 24;
const jibHeight = 5;
const mastTop = 28;
const mastWidth = 8;
const footWidth = 22;

/** Draws the zigzag struts of a long frame, from a corner along its length, between its two sides. */
function brace(
  context: CanvasRenderingContext2D,
  [x, y]: readonly [number, number],
  [right, down]: readonly [number, number],
  [across, along]: readonly [number, number],
): void {
  const bays = Math.round((right + down) / (2 * (across + along)));
  context.moveTo(x, y);
  for (let bay = 1; bay <= bays; bay++) {
    const side = bay % 2;
    context.lineTo(x + (right * bay) / bays + side * across, y + (down * bay) / bays + side * along);
  }
}

/** Draws the crane with its trolley and hook. */
export function drawCrane({ context, palette }: Paint, state: SkylineState, at: SiteGround): void {
  const { line } = siteColours[palette];
  context.save();
  context.strokeStyle = line;
  context.fillStyle = line;
  context.lineWidth = 1.5;
  context.globalAlpha = 0.75;
  context.strokeRect(at.mast - mastWidth / 2, mastTop, mastWidth, at.ground - mastTop);
  context.strokeRect(10, jibTop, at.width - 20, jibHeight);
  context.lineWidth = 0.75;
  context.globalAlpha = 0.45;
  context.beginPath();
  brace(context, [at.mast - mastWidth / 2, mastTop], [0, at.ground - mastTop], [mastWidth, 0]);
  brace(context, [10, jibTop], [at.width - 20, 0], [0, jibHeight]);
  context.stroke();
  context.globalAlpha = 1;
  context.fillRect(at.mast - footWidth / 2, at.ground - 4, footWidth, 4);
  context.fillRect(state.trolley - 8, 22, 16, 9);
  context.fillRect(state.trolley - 0.75, 31, 1.5, state.hook - 31);
  context.fillRect(state.trolley - 5, state.hook - 3, 10, 3);
  context.restore();
}

/** Draws the belt of the yard, which moves towards the crane. */
export function drawBelt({ context, palette }: Paint, at: SiteGround, run: number): void {
  const colours = siteColours[palette];
  const { beltLeft, beltRight, beltTop } = at;
  context.save();
  context.fillStyle = colours.beltFrame;
  for (const x of [beltLeft + 6, (beltLeft + beltRight) / 2, beltRight - 10]) {
    context.fillRect(x, beltTop + 8, 4, at.ground - beltTop - 8);
  }
  context.fillStyle = colours.belt;
  context.beginPath();
  context.roundRect(beltLeft - 6, beltTop, beltRight - beltLeft + 12, 8, 4);
  context.fill();
  context.fillStyle = colours.beltTicks;
  for (let x = beltLeft - 2 + (run % 9); x < beltRight; x += 9) context.fillRect(x, beltTop + 3.25, 5, 1.5);
  context.fillStyle = colours.beltFrame;
  for (const x of [beltLeft - 2, beltRight + 2]) {
    context.beginPath();
    context.arc(x, beltTop + 4, 3, 0, 2 * Math.PI);
    context.fill();
  }
  context.restore();
}
