import { monthDayOrYear } from '#foundation/dates.ts';
import { cutGraphemes } from '#foundation/text.ts';
import { capsFont, drawCapsLabel, drawTip } from '#pages/play/labels.ts';
import type { PlayPalette } from '#pages/play/play-colours.ts';
import { drawSky } from '#pages/play/sky.ts';
import { playGroupName } from '#plan/play/play-groups.ts';
import type { PlayItem } from '#plan/play/play-items.ts';
import type { SiteContents } from '#plan/play/site-contents.ts';
import { impactLevels } from '#plan/tasks/impact.ts';
import { heightOf, isSupported, sideNeighbour, widthOf } from './brick-physics.ts';
import { drawBrick, drawBricks, drawYardItem, type Paint } from './draw-brick.ts';
import { drawBelt, drawCrane } from './draw-crane.ts';
import { drawPastWindows } from './draw-past.ts';
import { siteColours } from './site-colours.ts';
import { cell, type SiteGround, type SiteScreen } from './site-ground.ts';
import { brickSize, dustLasts, type PlayBrick, type SkylineState, shownBricks } from './site-state.ts';

/** What a site is drawn from, in addition to its state. */
export interface SitePicture {
  readonly palette: PlayPalette;
  readonly contents: SiteContents;
  readonly screen: SiteScreen;
  /** Whether there is room for earlier periods and the names of the buildings. */
  readonly isRoomy: boolean;
  readonly isQuiet: boolean;
}

const glowLasts = 900;
const emptyFont = '400 13px "Inter Tight", system-ui, sans-serif';

function drawYard(paint: Paint, state: SkylineState): void {
  const finished = new Map(state.queue.map(({ brick }) => [brick.id, brick]));
  for (const [id, item] of state.yardItems) {
    const at = state.yardAt.get(id);
    if (!at) continue;
    const brick = finished.get(id);
    const { w, h } = brickSize(item);
    if (brick) drawBrick(paint, brick, at, 0.6, state.now);
    else drawYardItem(paint, item, at.x, at.y, w * cell, h * cell, state.hover === `y:${id}`);
  }
}

function drawJob(paint: Paint, { job, trolley, hook, now }: SkylineState): void {
  if (!job) return;
  if (job.at) drawBrick(paint, job.brick, job.at, 0.6, now);
  else drawBrick(paint, job.brick, { x: trolley - widthOf(job.brick) / 2, y: hook }, 0, now);
}

/** Draws the pin that fixes a brick to the side of its neighbour. */
function drawPin({ context, palette }: Paint, brick: PlayBrick, neighbour: PlayBrick): void {
  const x = neighbour.x < brick.x ? brick.x : brick.x + widthOf(brick);
  const top = Math.max(brick.y, neighbour.y);
  const bottom = Math.min(brick.y + heightOf(brick), neighbour.y + heightOf(neighbour));
  context.fillStyle = siteColours[palette].line;
  context.fillRect(x - 2.5, (top + bottom) / 2 - 4, 5, 8);
}

function drawStanding(paint: Paint, state: SkylineState, ground: SiteGround): void {
  const { context } = paint;
  const { drag, now } = state;
  const shown = shownBricks(state);
  const glowOf = ({ born }: PlayBrick) => (born ? Math.max(0, 1 - (now - born) / glowLasts) : 0);
  const isSpecial = (brick: PlayBrick) => brick.id === drag?.id || glowOf(brick) > 0;
  drawBricks(
    paint,
    shown.filter((brick) => !isSpecial(brick)),
    now,
  );
  for (const brick of shown.filter(isSpecial)) {
    context.save();
    if (brick.id === drag?.id) {
      Object.assign(context, { shadowColor: 'rgba(0,0,0,.35)', shadowBlur: 12, shadowOffsetY: 6 });
    }
    drawBrick(paint, brick, brick, glowOf(brick), now);
    context.restore();
  }
  for (const brick of shown.filter(({ latched }) => latched)) {
    const neighbour = sideNeighbour(brick, shown);
    if (neighbour && !isSupported(brick, shown, ground.ground)) drawPin(paint, brick, neighbour);
  }
}

/** Draws two rings that move apart for each puff of dust. Puffs of the same moment are drawn together. */
function drawDust({ context, palette }: Paint, { puffs, now }: SkylineState): void {
  context.save();
  context.strokeStyle = siteColours[palette].line;
  context.lineWidth = 1;
  for (const since of new Set(puffs.map(({ t }) => t))) {
    const age = (now - since) / dustLasts;
    const radius = 2 + 3 * age;
    context.globalAlpha = 0.5 * (1 - age);
    context.beginPath();
    for (const { x, y, t } of puffs) {
      if (t !== since) continue;
      for (const middle of [x - 8 - 16 * age, x + 8 + 16 * age]) {
        context.moveTo(middle + radius, y - 3);
        context.arc(middle, y - 3, radius, 0, 2 * Math.PI);
      }
    }
    context.stroke();
  }
  context.restore();
}

/** Writes the names of the buildings and the yard below the ground. */
function drawNames(
  context: CanvasRenderingContext2D,
  picture: SitePicture,
  state: SkylineState,
  { ground, beltLeft }: SiteGround,
): void {
  const { label } = siteColours[picture.palette];
  const top = ground + 9;
  let end = 0;
  if (state.belt && state.yardItems.size > 0) {
    const text = state.belt.value.label;
    const left = beltLeft - 4;
    drawCapsLabel(context, text, left, top, label, 'left', 26);
    end = left + context.measureText(text.toUpperCase()).width;
  }
  if (!state.organized || !picture.isRoomy) return;
  context.font = capsFont;
  const letter = context.measureText('M').width;
  state.buildings.forEach(({ name, cx }, at) => {
    // A name may reach halfway to the names beside it.
    const middles = [at - 1, at + 1].flatMap((beside) => state.buildings[beside]?.cx ?? []);
    const rooms = [
      ...middles.map((other) => Math.abs(other - cx)),
      2 * (cx - end),
      2 * (picture.screen.width - cx),
    ];
    const limit = Math.min(22, Math.floor(Math.min(...rooms) / letter) - 1);
    if (limit < 3) return;
    const text = name.length > limit ? `${cutGraphemes(name, limit - 1).trimEnd()}…` : name;
    drawCapsLabel(context, text, cx, top, label);
  });
}

function impactText({ important, impact }: PlayItem): string {
  if (important && impact !== 'high') return 'Priority Pin';
  const level = impactLevels.find(({ id }) => id === impact);
  return level ? `${level.label.toLowerCase()} impact` : 'no impact set';
}

/** Draws a tooltip for the item under the pointer. */
function drawHovered(
  context: CanvasRenderingContext2D,
  { palette, contents, screen }: SitePicture,
  state: SkylineState,
): void {
  if (!state.hover || state.drag) return;
  const tell = (item: PlayItem, x: number, y: number, detail: string) => {
    const group = playGroupName(item, contents.by);
    drawTip(context, palette, x, y, screen.width, item.title, `${group} · ${detail}`);
  };
  const id = state.hover.replace(/^y:/, '');
  const waiting = state.hover === id ? undefined : state.yardItems.get(id);
  const at = waiting && state.yardAt.get(id);
  if (at) {
    tell(waiting, at.x + 20, at.y + 8, waiting.overdue ? 'overdue' : monthDayOrYear(waiting.when ?? ''));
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
  const middle = (ground.left + picture.screen.width) / 2;
  context.fillText('Finish a task and the crane brings in a block.', middle, picture.screen.height / 2 - 20);
}

/** Draws a site in its current state. */
export function drawSite(
  context: CanvasRenderingContext2D,
  picture: SitePicture,
  state: SkylineState,
  ground: SiteGround,
): void {
  const { palette, contents, isRoomy, isQuiet } = picture;
  const { width, height } = picture.screen;
  drawSky(context, width, height, palette);
  if (isRoomy) drawPastWindows(context, palette, contents, width);

  const paint: Paint = { context, palette };
  drawCrane(paint, state, ground);
  drawYard(paint, state);
  drawBelt(paint, ground, isQuiet ? 0 : state.now / 70);
  drawJob(paint, state);
  context.strokeStyle = siteColours[palette].line;
  context.lineWidth = 1.5;
  context.beginPath();
  context.moveTo(0, ground.ground + 0.5);
  context.lineTo(ground.width, ground.ground + 0.5);
  context.stroke();
  drawStanding(paint, state, ground);
  drawDust(paint, state);

  drawNames(context, picture, state, ground);
  const isEmpty = shownBricks(state).length === 0 && !state.job && state.yardItems.size === 0;
  if (isEmpty) drawInvitation(context, picture, ground);
  drawHovered(context, picture, state);
}
