import { cutGraphemes, cutText } from '#foundation/text.ts';
import type { PlayPalette } from './play-colours.ts';

/** The font of the small capitals in a scene. */
export const capsFont = '500 10px "JetBrains Mono", ui-monospace, monospace';
const titleFont = '600 12px "Inter Tight", system-ui, sans-serif';
const detailFont = '400 11px "Inter Tight", system-ui, sans-serif';

/** Writes a label in small capitals, cut to `limit` characters. `y` is its upper edge. */
export function drawCapsLabel(
  context: CanvasRenderingContext2D,
  text: string,
  x: number,
  y: number,
  colour: string,
  align: CanvasTextAlign = 'center',
  limit = 22,
): void {
  context.font = capsFont;
  context.fillStyle = colour;
  context.textAlign = align;
  context.textBaseline = 'top';
  context.fillText(cutText(text.toUpperCase(), limit), x, y);
}

/** As much of a text as fits into `room` pixels with the current font. */
function fitText(context: CanvasRenderingContext2D, text: string, room: number): string {
  const width = context.measureText(text).width;
  if (width <= room) return text;
  // The estimate may be too long, because letters differ in width.
  for (let length = Math.ceil((text.length * room) / width); length > 0; length--) {
    const shown = `${cutGraphemes(text, length).trimEnd()}…`;
    if (context.measureText(shown).width <= room) return shown;
  }
  return '';
}

/** Draws a tooltip for the item at a position, within the bounds of the scene. */
export function drawTip(
  context: CanvasRenderingContext2D,
  palette: PlayPalette,
  x: number,
  y: number,
  canvasWidth: number,
  title: string,
  detail: string,
): void {
  const isLight = palette === 'light';
  const room = canvasWidth - 32;
  context.save();
  context.font = titleFont;
  const shownTitle = fitText(context, title, room);
  const titleWidth = context.measureText(shownTitle).width;
  context.font = detailFont;
  const shownDetail = fitText(context, detail, room);
  const width = Math.max(titleWidth, context.measureText(shownDetail).width) + 20;
  const isBeside = x + 14 + width <= canvasWidth - 6;
  const left = isBeside ? Math.max(6, x + 14) : Math.max(6, canvasWidth - width - 6);
  // If there is no room beside the item, the tooltip is above it.
  const top = Math.max(6, isBeside ? y - 16 : y - 54);
  context.beginPath();
  context.roundRect(left, top, width, 40, 8);
  context.fillStyle = isLight ? 'rgba(255,255,255,.96)' : 'rgba(10,18,40,.94)';
  context.fill();
  context.lineWidth = 1;
  context.strokeStyle = isLight ? '#dfe5ee' : 'rgba(201,215,255,.25)';
  context.stroke();
  context.fillStyle = isLight ? '#0f1b2d' : '#fff';
  context.textAlign = 'left';
  context.textBaseline = 'top';
  context.font = titleFont;
  context.fillText(shownTitle, left + 10, top + 7);
  context.font = detailFont;
  context.globalAlpha = 0.75;
  context.fillText(shownDetail, left + 10, top + 22);
  context.restore();
}
