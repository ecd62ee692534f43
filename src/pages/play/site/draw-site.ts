import { shortDateLabel } from '#foundation/dates.ts';
import { drawCapsLabel, drawTip } from '#pages/play/labels.ts';
import type { PlayPalette } from '#pages/play/palette.ts';
import { drawSky } from '#pages/play/sky.ts';
import { playGroupName } from '#plan/play/play-groups.ts';
import type { PlayItem } from '#plan/play/play-items.ts';
import type { SiteContents } from '#plan/play/site-contents.ts';
import { impactLevels } from '#plan/tasks/impact.ts';
import { heightOf, isSupported, sideNeighbour, widthOf } from './brick-physics.ts';
import { drawBrick, drawYardItem, type Paint } from './draw-brick.ts';
import { drawBelt, drawCrane } from './draw-crane.ts';
import { drawPastWindows } from './draw-past.ts';
import { siteColours } from './site-colours.ts';
import type { SiteGround } from './site-ground.ts';
import { brickSize, cell, type PlayBrick, type SkylineState, shownBricks } from './site-state.ts';

/** What the picture of a site is made from, beside its state. */
export interface SitePicture {
  readonly palette: PlayPalette;
  readonly contents: SiteContents;
  /** The size of the scene on the screen. */
  readonly width: number;
  readonly height: number;
  /** It has room to itself: what a small scene leaves out is shown at any size. */
  readonly popped: boolean;
  readonly isQuiet: boolean;
}

const glowLasts = 900;
const dustLasts = 420;
const emptyFont = '400 13px "Inter Tight", system-ui, sans-serif';

const hasRoom = ({ popped, width, height }: SitePicture) => popped || (width >= 760 && height >= 440);

function drawYard(paint: Paint, state: SkylineState): void {
  const finished = new Map(state.queue.map(({ brick }) => [brick.id, brick]));
  for (const [id, item] of state.yardItems) {
    const at = state.yardAt.get(id);
    if (!at) continue;
    const brick = finished.get(id);
    const { w, h } = brickSize(item);
    if (brick) drawBrick(paint, brick, at.x, at.y, 0.6, state.now);
    else drawYardItem(paint, item, at.x, at.y, w * cell, h * cell, state.hover === `y:${id}`);
  }
}

function drawJob(paint: Paint, { job, trolley, hook, now }: SkylineState): void {
  if (!job) return;
  if (job.at) drawBrick(paint, job.brick, job.at.x, job.at.y, 0.6, now);
  else drawBrick(paint, job.brick, trolley - widthOf(job.brick) / 2, hook, 0, now);
}

/** The pin by which a brick hangs on its neighbour. */
function drawPin({ context, palette }: Paint, brick: PlayBrick, neighbour: PlayBrick): void {
  const x = neighbour.x < brick.x ? brick.x : brick.x + widthOf(brick);
  const top = Math.max(brick.y, neighbour.y);
  const bottom = Math.min(brick.y + heightOf(brick), neighbour.y + heightOf(neighbour));
  context.fillStyle = siteColours[palette].line;
  context.fillRect(x - 2.5, (top + bottom) / 2 - 4, 5, 8);
}

function drawBricks(paint: Paint, state: SkylineState, ground: SiteGround): void {
  const { context } = paint;
  const shown = shownBricks(state);
  for (const brick of shown) {
    const glow = brick.born ? Math.max(0, 1 - (state.now - brick.born) / glowLasts) : 0;
    context.save();
    if (brick.id === state.drag?.id) {
      context.shadowColor = 'rgba(0,0,0,.35)';
      context.shadowBlur = 12;
      context.shadowOffsetY = 6;
    }
    drawBrick(paint, brick, brick.x, brick.y, glow, state.now);
    context.restore();
  }
  for (const brick of shown.filter(({ latched }) => latched)) {
    const neighbour = sideNeighbour(brick, shown);
    if (neighbour && !isSupported(brick, shown, ground.ground)) drawPin(paint, brick, neighbour);
  }
}

function drawDust({ context, palette, hairline }: Paint, { puffs, now }: SkylineState): void {
  context.save();
  context.strokeStyle = siteColours[palette].line;
  context.lineWidth = hairline;
  for (const { x, y, t } of puffs) {
    const age = (now - t) / dustLasts;
    context.globalAlpha = 0.5 * (1 - age);
    for (const side of [-1, 1]) {
      context.beginPath();
      context.arc(x + side * (8 + 16 * age), y - 3, 2 + 3 * age, 0, 2 * Math.PI);
      context.stroke();
    }
  }
  context.restore();
}

/** Names the buildings and the yard below the ground. Their letters keep their size from whatever distance. */
function drawNames(
  context: CanvasRenderingContext2D,
  picture: SitePicture,
  state: SkylineState,
  ground: SiteGround,
): void {
  const { label } = siteColours[picture.palette];
  const { zoom } = ground;
  const top = ground.ground * zoom + 9;
  if (state.yardItems.size > 0) {
    drawCapsLabel(context, state.yardLabel, (ground.beltLeft - 4) * zoom, top, label, 'left', 26);
  }
  if (!state.organized || !hasRoom(picture)) return;
  for (const { name, cx } of state.buildings) drawCapsLabel(context, name, cx * zoom, top, label);
}

function impactText({ important, impact }: PlayItem): string {
  if (important && impact !== 'high') return 'Priority Pin';
  const level = impactLevels.find(({ id }) => id === impact);
  return level ? `${level.label.toLowerCase()} impact` : 'no impact set';
}

/** Tells what lies under the pointer. */
function drawHovered(
  context: CanvasRenderingContext2D,
  { palette, contents, width }: SitePicture,
  state: SkylineState,
  { zoom }: SiteGround,
): void {
  if (!state.hover || state.drag) return;
  const tell = (item: PlayItem, x: number, y: number, detail: string) => {
    const group = playGroupName(item, contents.by);
    drawTip(context, palette, x * zoom, y * zoom, width, item.title, `${group} · ${detail}`);
  };
  const id = state.hover.replace(/^y:/, '');
  const waiting = state.hover === id ? undefined : state.yardItems.get(id);
  const at = waiting && state.yardAt.get(id);
  if (at) {
    tell(waiting, at.x + 20, at.y + 8, waiting.overdue ? 'overdue' : shortDateLabel(waiting.when ?? ''));
  }
  const brick = shownBricks(state).find((each) => each.id === state.hover);
  if (!brick) return;
  const { item } = brick;
  tell(item, brick.x + widthOf(brick) - 8, brick.y + 8, (item.habit ? 'habit · ' : '') + impactText(item));
}

function drawInvitation(context: CanvasRenderingContext2D, picture: SitePicture, ground: SiteGround): void {
  context.font = emptyFont;
  context.fillStyle = siteColours[picture.palette].label;
  context.textAlign = 'center';
  context.textBaseline = 'alphabetic';
  const middle = (ground.left * ground.zoom + picture.width) / 2;
  context.fillText('Finish a task and the crane brings in a block.', middle, picture.height / 2 - 20);
}

/** Draws a site as it stands. */
export function drawSite(
  context: CanvasRenderingContext2D,
  picture: SitePicture,
  state: SkylineState,
  ground: SiteGround,
): void {
  const { palette, width, height, contents, isQuiet } = picture;
  drawSky(context, width, height, palette);
  if (hasRoom(picture)) drawPastWindows(context, palette, contents, width);

  const { zoom } = ground;
  const paint: Paint = { context, palette, hairline: Math.max(1, 0.7 / zoom) };
  context.save();
  context.scale(zoom, zoom);
  drawCrane(paint, state, ground);
  drawYard(paint, state);
  drawBelt(paint, ground, isQuiet ? 0 : state.now / 70);
  drawJob(paint, state);
  context.strokeStyle = siteColours[palette].line;
  context.lineWidth = 1.5 * paint.hairline;
  context.beginPath();
  context.moveTo(0, ground.ground + 0.5);
  context.lineTo(ground.width, ground.ground + 0.5);
  context.stroke();
  drawBricks(paint, state, ground);
  drawDust(paint, state);
  context.restore();

  drawNames(context, picture, state, ground);
  const isEmpty = shownBricks(state).length === 0 && !state.job && state.yardItems.size === 0;
  if (isEmpty) drawInvitation(context, picture, ground);
  drawHovered(context, picture, state, ground);
}
