import { moveKeys } from '#calendar/page/cell-keys.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { cutText } from '#foundation/text.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import { buildSvg, pinIconPath } from '#foundation/ui/icons.ts';
import type { Task } from '#plan/document/task-types.ts';
import { describeBeltDate } from '#plan/planning/belt/belt-days.ts';
import type { BeltItem } from '#plan/planning/belt/belt-layout.ts';
import { type BeltBasis, type BeltImpact, beltImpactRows } from '#plan/planning/belt/belt-settings.ts';
import { outline, polyline } from './belt-ground.ts';
import {
  type BeltPoint,
  type BeltSpace,
  type Bounds,
  boundsOf,
  type PlacedBelt,
  type SceneBox,
} from './belt-space.ts';

/** What the text for a date depends on. */
export interface BeltLook {
  readonly basis: BeltBasis;
  readonly today: DayKey;
}

/** How a block looks, apart from its place. */
export interface BlockLook extends BeltLook {
  readonly hue: number;
  /** The longest label, in characters. */
  readonly labelLength: number;
}

/** A drawn block and its parts. */
export interface DrawnBlock {
  /** The id of the first task of the block. */
  readonly key: string;
  readonly item: BeltItem;
  readonly placed: PlacedBelt;
  readonly element: HTMLElement;
  /** The part that can be pressed and focused. */
  readonly control: HTMLElement;
  readonly label: HTMLElement;
  /** The middle of the block's base, on the drawing. */
  readonly foot: BeltPoint;
}

interface Stamp {
  readonly name: string;
  /** The path of the icon. It is filled, in a box of 24 by 24. */
  readonly icon: string;
}

const pinStamp: Stamp = { name: 'pin', icon: pinIconPath };
const calendarStamp: Stamp = {
  name: 'cal',
  icon: 'M7 2h2.5v2h5V2H17v2h4v17H3V4h4zM6 10v3h3v-3zM10.5 10v3h3v-3zM15 10v3h3v-3zM6 15v3h3v-3zM10.5 15v3h3v-3z',
};

/** The space around a block for its outline. */
const margin = 4;

/** The name of a block: its task, or the number of its tasks. */
export function beltBlockTitle({ tasks }: Pick<BeltItem, 'tasks'>): string {
  return tasks.length > 1 ? `${tasks.length} tasks` : tasks[0].title;
}

const mostTitles = 30;

/** The titles of some tasks, one per line, for a tooltip. */
export function titleLines(tasks: readonly Task[]): string {
  const more = tasks.length - mostTitles;
  const lines = tasks.slice(0, mostTitles).map(({ title }) => title);
  return [...lines, ...(more > 0 ? [`and ${more} more`] : [])].join('\n');
}

/** Describes the place of an item by its date and its impact. */
export function standingWords(
  { days, impact }: { readonly days: number | null; readonly impact: BeltImpact },
  { basis, today }: BeltLook,
): string {
  const label = beltImpactRows.find(({ id }) => id === impact)?.label;
  return `${describeBeltDate(basis, days, today)} · ${label}${impact === 'none' ? '' : ' impact'}`;
}

const hasDeadline = ({ tasks }: Pick<BeltItem, 'tasks'>) => tasks.some(({ deadline }) => deadline);
const isPinned = ({ tasks }: Pick<BeltItem, 'tasks'>) => tasks.length === 1 && tasks[0].starred === true;

/** Draws an icon flat on the lid of a block, centred on a point. */
function drawStamp(
  space: BeltSpace,
  { name, icon }: Stamp,
  [u, v, z]: readonly [u: number, v: number, z: number],
  size: number,
): SVGElement {
  const part = size / 24;
  // On the lid, the right side of an icon points to the near end of the belt, and its lower side to the front. On an
  // upright belt, it is turned by 90 degrees.
  const [right, down] = space.isUpright
    ? [space.at(0, -part), space.at(part, 0)]
    : [space.at(part, 0), space.at(0, part)];
  const axes = [...right, ...down];
  const from = space.at(u - size / 2, v + (space.isUpright ? size : -size) / 2, z);
  const stamp = buildSvg('g', {
    class: `pb-stamp is-${name}`,
    transform: `matrix(${axes.map((part) => part.toFixed(4)).join()},${from.map((part) => part.toFixed(2)).join()})`,
  });
  stamp.append(
    buildSvg('rect', { class: 'pb-stamp-b', x: 1.5, y: 1.5, width: 21, height: 21, rx: 4 }),
    buildSvg('path', { class: 'pb-stamp-i', d: icon, 'fill-rule': 'evenodd' }),
  );
  return stamp;
}

function drawStamps(space: BeltSpace, item: BeltItem, { u, v, z }: SceneBox): SVGElement[] {
  const icons = [...(isPinned(item) ? [pinStamp] : []), ...(hasDeadline(item) ? [calendarStamp] : [])];
  const depth = v[1] - v[0];
  const isOne = icons.length === 1;
  const size = isOne ? Math.min(0.5, 0.62 * depth) : Math.min(0.42, 0.44 * depth);
  return icons.map((stamp, n) => {
    const share = isOne ? 0.5 : 0.27 + 0.46 * n;
    return drawStamp(space, stamp, [(u[0] + u[1]) / 2, v[0] + share * depth, z[1]], size);
  });
}

/** Draws the faces of a block. Returns the drawing and the rectangle of the scene that it covers. */
function drawFaces(
  space: BeltSpace,
  item: BeltItem,
  box: SceneBox,
): { drawing: SVGSVGElement; bounds: Bounds } {
  const [far, near] = box.u;
  const [back, front] = box.v;
  const height = box.z[1];
  const lid = {
    farBack: space.at(far, back, height),
    nearBack: space.at(near, back, height),
    nearFront: space.at(near, front, height),
    farFront: space.at(far, front, height),
  };
  const foot = {
    nearBack: space.at(near, back),
    nearFront: space.at(near, front),
    farFront: space.at(far, front),
  };
  const silhouette = [lid.farBack, lid.nearBack, foot.nearBack, foot.nearFront, foot.farFront, lid.farFront];
  const exact = boundsOf(silhouette);
  const [left, top] = [exact.left - margin, exact.top - margin];
  const [right, bottom] = [exact.right + margin, exact.bottom + margin];
  const drawing = buildSvg('svg', {
    viewBox: [left, top, right - left, bottom - top].map((part) => part.toFixed(1)).join(' '),
    'aria-hidden': true,
  });
  const path = (name: string, d: string) => buildSvg('path', { class: name, d });
  const around = outline(silhouette);
  if (isPinned(item)) drawing.append(path('pb-glow', around), path('pb-glow', around));
  drawing.append(
    path('pb-edge', around),
    path('pb-near', outline([lid.nearBack, foot.nearBack, foot.nearFront, lid.nearFront])),
    path('pb-front', outline([lid.farFront, lid.nearFront, foot.nearFront, foot.farFront])),
  );
  if (item.tasks.length > 1) {
    const seams = [0.33, 0.66].map((part) => part * height);
    const seam = (z: number) => [space.at(far, front, z), space.at(near, front, z), space.at(near, back, z)];
    drawing.append(path('pb-seam', seams.map((z) => polyline(seam(z))).join('')));
  }
  drawing.append(path('pb-lid', outline(Object.values(lid))), ...drawStamps(space, item, box));
  return { drawing, bounds: { left, top, right, bottom } };
}

/** Whether the block may have a label above it. `showLabels` leaves some of them out if the scene is crowded. */
function isLabelled({ tasks, row, days }: BeltItem): boolean {
  const matters = row.impact === 'high' || row.impact === 'medium';
  return tasks.length > 1 || isPinned({ tasks }) || matters || (days !== null && days <= 0);
}

export function drawBlock(space: BeltSpace, placed: PlacedBelt, item: BeltItem, look: BlockLook): DrawnBlock {
  const box = space.blockBox(placed, item);
  const { drawing, bounds } = drawFaces(space, item, box);
  const { days, tasks } = item;
  const title = beltBlockTitle(item);
  const pinned = isPinned(item);
  const classes = [
    'pb-block',
    days === null && 'is-far',
    days !== null && days < 0 && 'is-late',
    tasks.length > 1 && 'is-stack',
    pinned && 'is-pinned',
    hasDeadline(item) && 'has-deadline',
    isLabelled(item) && 'is-labelled',
  ];
  const control = buildElement(
    'div',
    {
      class: 'pb-box',
      role: 'button',
      tabIndex: -1,
      title: titleLines(tasks),
      'aria-label': `${title}${pinned ? ', Priority Pin' : ''}. Drag to move.`,
      'aria-description': standingWords({ days, impact: item.row.impact }, look),
      'aria-keyshortcuts': moveKeys,
    },
    drawing,
  );
  const { labelLength } = look;
  const label = makeSpan(
    'pb-label',
    title.length > labelLength ? `${cutText(title, labelLength - 1)}…` : title,
  );
  const element = buildElement(
    'div',
    {
      class: classes.filter(Boolean).join(' '),
      dataset: { record: `belt:${tasks[0].id}` },
      style: { ...space.placeIn(bounds), '--hue': look.hue },
    },
    control,
    label,
  );
  const foot = space.at((box.u[0] + box.u[1]) / 2, (box.v[0] + box.v[1]) / 2);
  return { key: tasks[0].id, item, placed, element, control, label, foot };
}
