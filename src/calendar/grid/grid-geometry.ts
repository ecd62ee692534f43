import type { GridGeometry, TimeGridOptions } from './time-grid-context.ts';

/** Draws, drops and moves go by half hours. */
export const slotMinutes = 30;
/** What the box of anything covers at least. */
export const leastItemMinutes = 15;

/** How long a finger rests on something to take hold of it. */
export const touchHoldMs = 320;

const dayMinutes = 24 * 60;
/** The last minute at which something can end on its day. */
export const lastMinute = dayMinutes - 1;

const lastSlotStart = dayMinutes - slotMinutes;
const nightRowScale = 0.5;
const leastNightRow = 14;
const leastBox = 16;
const shortBox = 34;
const leastPreview = 20;
const lineHeight = 15;
const boxPadding = 5;
/** Boxes begin a little below their line and end a little before the next one. */
const boxInset = 2;
const boxGap = 3;
const previewGap = 4;

/** Whether an hour is one of those that most people sleep in. */
export function isNightHour(hour: number): boolean {
  return hour < 6 || hour >= 23;
}

/** The hours of a grid and their heights; where all 24 are shown, the night takes half the room. */
export function gridGeometry(
  { allHours, row: usualRow = 46, ...hours }: TimeGridOptions,
  textScale = 1,
): GridGeometry {
  const row = usualRow * textScale;
  const startHour = allHours ? 0 : (hours.startHour ?? 6);
  const endHour = allHours ? 24 : Math.max(startHour + 1, hours.endHour ?? 24);
  const nightRow = Math.max(leastNightRow * textScale, Math.round(row * nightRowScale));
  const rowAt = (hour: number) => (allHours && isNightHour(hour) ? nightRow : row);
  return { startHour, endHour, row, rowAt, textScale };
}

/** How far below the top of the grid a minute lies. */
export function minuteToY({ startHour, endHour, rowAt }: GridGeometry, minute: number): number {
  let y = 0;
  for (let hour = startHour; hour < endHour && minute > hour * 60; hour++) {
    y += Math.min(1, (minute - hour * 60) / 60) * rowAt(hour);
  }
  return y;
}

/** The minute, with fractions, that lies so far below the top of the grid. */
export function yToMinute({ startHour, endHour, rowAt }: GridGeometry, y: number): number {
  let top = 0;
  for (let hour = startHour; hour < endHour; hour++) {
    const height = rowAt(hour);
    if (y < top + height) return (hour + (y - top) / height) * 60;
    top += height;
  }
  return endHour * 60;
}

/** The minute, kept within the hours that are shown. */
export function clampToGrid({ startHour, endHour }: GridGeometry, minute: number): number {
  return Math.min(endHour * 60, Math.max(startHour * 60, minute));
}

/** The minute, kept where something of half an hour may still begin. */
export function clampSlotStart(grid: GridGeometry, minute: number): number {
  return Math.min(clampToGrid(grid, minute), lastSlotStart, grid.endHour * 60 - slotMinutes);
}

/** The half hour that lies under a place. */
export function floorToSlot(grid: GridGeometry, y: number): number {
  return clampToGrid(grid, Math.floor(yToMinute(grid, y) / slotMinutes) * slotMinutes);
}

/** The full or half hour nearest to a place. */
export function roundToSlot(grid: GridGeometry, y: number): number {
  return clampToGrid(grid, Math.round(yToMinute(grid, y) / slotMinutes) * slotMinutes);
}

/** What anything counts for at least when boxes are placed side by side: no less than the lowest box covers. */
export function leastPlacedMinutes({ row, textScale }: Pick<GridGeometry, 'row' | 'textScale'>): number {
  return Math.min(slotMinutes, Math.ceil(((leastBox * textScale + boxGap) / row) * 60));
}

/** Where a box stands in its column, from top to bottom. */
export interface BoxExtent {
  top: number;
  height: number;
  /** There is room for one line only. */
  isShort: boolean;
  /** How many lines there is room for. */
  lines: number;
}

/** Where the box of something stands that goes from one minute to another. */
export function boxExtent(grid: GridGeometry, from: number, to: number): BoxExtent {
  const top = minuteToY(grid, from);
  const height = Math.max(leastBox * grid.textScale, minuteToY(grid, to) - top - boxGap);
  const lines = Math.max(1, Math.floor((height - boxPadding) / (lineHeight * grid.textScale)));
  return { top: top + boxInset, height, isShort: height < shortBox * grid.textScale, lines };
}

/** Where the box stands that shows what will be there. */
export function previewExtent(
  grid: GridGeometry,
  from: number,
  to: number,
): Pick<BoxExtent, 'top' | 'height'> {
  const top = minuteToY(grid, from);
  return {
    top: top + boxInset,
    height: Math.max(leastPreview * grid.textScale, minuteToY(grid, to) - top - previewGap),
  };
}
