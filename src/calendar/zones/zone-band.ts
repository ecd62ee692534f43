import './zone-band.css';
import { openAskSheet } from '#calendar/ask-sheet.ts';
import { followPointer } from '#calendar/grid/follow-pointer.ts';
import { clampToGrid, minuteToY, yToMinute } from '#calendar/grid/grid-geometry.ts';
import {
  endGesture,
  type GridGeometry,
  gridGesture,
  type TimeGridContext,
} from '#calendar/grid/time-grid-context.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { clockRange, clockText, minutesOf } from '#foundation/dates.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { firstGap, type Interval } from '#plan/calendar/free-time.ts';
import { movedZoneTime } from '#plan/calendar/zone-moves.ts';
import { windowEndMinutes, type ZoneOccurrence } from '#plan/calendar/zones.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openZoneCard } from './zone-card.ts';
import { zonesToDraw } from './zones-shown.ts';

const step = 15;
const dragPx = 4;
const nameMinutes = 20;
/**
 * In pixels: the gap between a name and the checkbox above it, so that both can be hit by touch, and the minimum
 * heights of a zone and of hours in which nothing is scheduled.
 */
const nameGap = 3;
const leastHeight = 14;
const leastGreyHeight = 4;

/** The hours of a zone as text. */
function zoneHoursText({ start, end }: Pick<ZoneOccurrence, 'start' | 'end'>): string {
  return clockRange(start, end);
}

/** Moves a zone to other hours. If it takes place on several days, the person is asked whether to move all of them. */
function moveZone(store: PlanStore, zone: ZoneOccurrence, minutes: number, putBack: () => void): void {
  const { block, from, win } = zone;
  const to = movedZoneTime(zone, minutes);
  const move = (scope: 'one' | 'all') => {
    store.moveTimeBlock(block.id, from, to, scope, win);
    undoToast(store, `Moved ${block.name} to ${clockText(to.start)}`);
  };
  if (!win && !block.repeat?.length) {
    move('all');
    return;
  }
  openAskSheet(
    `Move ${block.name}?`,
    zoneHoursText(to),
    [
      { label: 'Just this week', primary: true, run: () => move('one') },
      { label: 'Every week', run: () => move('all') },
      { label: 'Cancel', run: putBack },
    ],
    putBack,
  );
}

/** Lets a zone be dragged up and down its day by its name, by mouse, touch or keyboard. */
function bindMoves(
  store: PlanStore,
  zone: ZoneOccurrence,
  grid: GridGeometry,
  band: HTMLElement,
  name: HTMLElement,
): void {
  const start = minutesOf(zone.start);
  const putBack = () => {
    band.classList.remove('is-moving');
    band.style.translate = '';
    // Safari reports no click on words that were replaced in the middle of the press.
    if (name.textContent !== zone.block.name) setChildren(name, zone.block.name);
  };
  name.addEventListener('pointerdown', (press) => {
    if (press.button !== 0 || !press.isPrimary) return;
    const { top } = band.parentElement?.getBoundingClientRect() ?? band.getBoundingClientRect();
    const minuteAt = (clientY: number) => yToMinute(grid, clientY - top);
    let shift = 0;
    followPointer(press, {
      begins: (dx, dy) => Math.max(Math.abs(dx), Math.abs(dy)) > dragPx,
      onHold: () => band.classList.add('is-moving'),
      onMove({ clientY }) {
        shift = Math.round((minuteAt(clientY) - minuteAt(press.clientY)) / step) * step;
        band.classList.add('is-moving');
        band.style.translate = `0 ${minuteToY(grid, start + shift) - minuteToY(grid, start)}px`;
        setChildren(name, zoneHoursText(movedZoneTime(zone, shift)));
      },
      onEnd(isBegun, isDone) {
        if (isBegun) endGesture();
        if (isBegun && isDone && shift !== 0) moveZone(store, zone, shift, putBack);
        else putBack();
      },
    });
  });
  name.setAttribute('aria-keyshortcuts', 'Alt+ArrowUp Alt+ArrowDown');
  name.addEventListener('keydown', (event) => {
    const shift = { ArrowUp: -step, ArrowDown: step }[event.key];
    if (!shift || !event.altKey) return;
    event.preventDefault();
    moveZone(store, zone, shift, putBack);
  });
}

/**
 * A dedicated zone behind the hours of a day. Its name opens it, and can be used to drag it. If possible, the name is
 * placed where no item covers it.
 */
function zoneBand(
  store: PlanStore,
  zone: ZoneOccurrence,
  grid: GridGeometry,
  taken: readonly Interval[],
): HTMLElement {
  const { block } = zone;
  const yOf = (minute: number) => minuteToY(grid, clampToGrid(grid, minute));
  const [start, end] = [minutesOf(zone.start), windowEndMinutes(zone.start, zone.end)];
  const top = yOf(start);
  const height = yOf(end) - top;
  const band = makeDiv(block.dns ? 'zone-band is-dns' : 'zone-band');
  band.style.top = `${top}px`;
  band.style.height = `${Math.max(block.dns ? leastGreyHeight : leastHeight, height)}px`;
  if (block.dns) {
    band.title = `Do not schedule · ${zoneHoursText(zone)}`;
    return band;
  }
  band.title = `${block.name} · dedicated zone · ${zoneHoursText(zone)}`;
  band.style.setProperty('--zone', hueColor(block.hue));
  const open = ({ detail, clientX: x, clientY: y }: MouseEvent) => {
    if (gridGesture.justDragged) return;
    // A press by key has no position.
    openZoneCard(store, zone, name, detail > 0 ? { x, y } : name.getBoundingClientRect());
  };
  const name = makeButton('zone-band-name', open, block.name);
  name.ariaLabel = band.title;
  const below = yOf(firstGap(taken, start, end, nameMinutes) ?? start) - top;
  name.style.marginTop = `${below > 0 ? below + nameGap : 0}px`;
  bindMoves(store, zone, grid, band, name);
  band.append(name);
  return band;
}

/**
 * The zones of a day within the shown hours. They are behind the other items, but above the hours in which nothing is
 * scheduled, which have no name.
 */
export function zoneBands(
  { store, ...grid }: TimeGridContext,
  day: DayKey,
  taken: readonly Interval[],
): HTMLElement[] {
  const [first, last] = [grid.startHour * 60, grid.endHour * 60];
  return zonesToDraw(store, day)
    .filter(({ start, end }) => windowEndMinutes(start, end) > first && minutesOf(start) < last)
    .sort((one, other) => Number(other.block.dns ?? false) - Number(one.block.dns ?? false))
    .map((zone) => zoneBand(store, zone, grid, taken));
}
