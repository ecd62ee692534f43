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
/** What keeps a name clear of the tick above it, so that a finger finds either. */
const nameGap = 3;
const leastHeight = 14;
const leastGreyHeight = 4;

/** The hours of a zone in words; midnight at the end of a day is written as any midnight. */
export function zoneHoursText({ start, end }: Pick<ZoneOccurrence, 'start' | 'end'>): string {
  return clockRange(start, end === '24:00' ? '00:00' : end);
}

/** Takes a zone to other hours: always when there is only one day of it, else as the person says. */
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

/** Lets a zone be taken up and down its day by its name: by mouse, finger or keys. */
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
    setChildren(name, zone.block.name);
  };
  name.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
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
 * A dedicated zone as it lies behind the hours of a day, with its name to open and move it by. The name stands where
 * nothing of what is taken lies over it, if there is such a place.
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
  const open = () => {
    if (!gridGesture.justDragged) openZoneCard(store, zone, name);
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
 * The zones of a day, as far as the grid shows their hours. What else the day holds lies over them, and they over the hours
 * in which nothing is scheduled: these have no name to be found by.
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
