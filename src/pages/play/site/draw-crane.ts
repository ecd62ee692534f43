import type { Paint } from './draw-brick.ts';
import { siteColours } from './site-colours.ts';
import type { SiteGround } from './site-ground.ts';
import type { SkylineState } from './site-state.ts';

const jibTop = 24;
const jibHeight = 5;
const mastTop = 28;
const mastWidth = 8;

/** Draws the crane with its trolley and hook. */
export function drawCrane({ context, palette, hairline }: Paint, state: SkylineState, at: SiteGround): void {
  const { line } = siteColours[palette];
  context.save();
  context.strokeStyle = line;
  context.fillStyle = line;
  context.lineWidth = 1.5 * hairline;
  context.globalAlpha = 0.75;
  context.strokeRect(at.mast - mastWidth / 2, mastTop, mastWidth, at.ground - mastTop);
  context.strokeRect(10, jibTop, at.width - 20, jibHeight);
  context.globalAlpha = 1;
  context.fillRect(state.trolley - 8, 22, 16, 9);
  context.fillRect(state.trolley - 0.75 * hairline, 31, 1.5 * hairline, state.hook - 31);
  context.fillRect(state.trolley - 5, state.hook - 3, 10, 3);
  context.restore();
}

/** Draws the belt of the yard, which runs toward the crane. */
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
