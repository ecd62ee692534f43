import { dayNameShort, shortDateLabel } from '#foundation/dates.ts';
import { drawCapsLabel } from '#pages/play/labels.ts';
import { type PlayPalette, playHueColor } from '#pages/play/play-colours.ts';
import type { SiteContents } from '#plan/play/site-contents.ts';
import { siteColours } from './site-colours.ts';

/** Below the arm of the crane. */
const cardTop = 40;
const cardWidth = 58;
const cardHeight = 30;
const cardStep = 66;
const highestBar = 22;
const mostLeftOver = 6;

/**
 * Draws a small card for each earlier period, with what its groups finished and what was left over. The last card is at
 * the right edge.
 */
export function drawPastWindows(
  context: CanvasRenderingContext2D,
  palette: PlayPalette,
  { past, period }: SiteContents,
  width: number,
): void {
  const colours = siteColours[palette];
  past.forEach(({ from, groups, left }, at) => {
    const x = width - 4 - cardStep * (past.length - at);
    context.save();
    context.beginPath();
    context.roundRect(x, cardTop, cardWidth, cardHeight, 4);
    context.fillStyle = colours.pastFill;
    context.fill();
    context.lineWidth = 1;
    context.strokeStyle = colours.pastEdge;
    context.stroke();

    const most = Math.max(...groups.map(({ n }) => n));
    groups.forEach(({ n, hue }, bar) => {
      const height = Math.max(2, Math.round((highestBar * n) / most));
      context.fillStyle = playHueColor(palette, hue, 0.6);
      context.fillRect(x + 50 - 9 * (groups.length - bar), cardTop + 26 - height, 7, height);
    });

    context.setLineDash([1.5, 1.5]);
    left.slice(0, mostLeftOver).forEach(({ hue }, nth) => {
      context.strokeStyle = playHueColor(palette, hue);
      context.strokeRect(x + 4.5 + 6 * (nth % 3), cardTop + 20.5 - 6 * Math.floor(nth / 3), 4, 4);
    });
    context.restore();
    const label = period === 'day' ? dayNameShort(from) : shortDateLabel(from);
    drawCapsLabel(context, label, x + cardWidth / 2, cardTop + 34, colours.label);
  });
}
