import type { GridGeometry, TimeGridOptions } from './time-grid-context.ts';

/** Drawing, dropping and moving snap to half hours. */
export const slotMinutes = 30;
/** The minimum length that an item's box represents. */
export const leastItemMinutes = 15;

/** How long a finger has to rest on something to start dragging it, in milliseconds. */
export const touchHoldMs = 320;

/** The minutes of a day. */
export const dayMinutes = 24 * 60;

const lastSlotStart = dayMinutes - slotMinutes;
const nightRowScale = 0.5;
const leastNightRow = 14;
const leastBox = 16;
const shortBox = 34;
const leastPreview = 20;
const lineHeight = 15;
const boxPadding = 5;
/** The gaps between a box and the lines above and below it, in pixels. */
const boxInset = 2;
const boxGap = 3;
const previewGap = 4;

/** Whether most people are asleep at that hour. */
export function isNightHour(hour: number): boolean {
  return hour < 6 || hour >= 23;
}

/** The hours of a grid with their heights. If all 24 are shown, the night hours have half the height. */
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

/** The distance of a minute from the top of the grid, in pixels. */
export function minuteToY({ startHour, endHour, rowAt }: GridGeometry, minute: number): number {
  let y = 0;
  for (let hour = startHour; hour < endHour && minute > hour * 60; hour++) {
    y += Math.min(1, (minute - hour * 60) / 60) * rowAt(hour);
  }
  return y;
}

/** The minute at a distance from the top of the grid, with fractions. */
export function yToMinute({ startHour, endHour, rowAt }: GridGeometry, y: number): number {
  let top = 0;
  for (let hour = startHour; hour < endHour; hour++) {
    const height = rowAt(hour);
    if (y < top + height) return (hour + (y - top) / height) * 60;
    top += height;
  }
  return endHour * 60;
}

/** Limits a minute to the shown hours. */
export function clampToGrid({ startHour, endHour }: GridGeometry, minute: number): number {
  return Math.min(endHour * 60, Math.max(startHour * 60, minute));
}

/** Limits a minute so that an item of half an hour still fits. */
export function clampSlotStart(grid: GridGeometry, minute: number): number {
  return Math.min(clampToGrid(grid, minute), lastSlotStart, grid.endHour * 60 - slotMinutes);
}

/** The start of the half hour at a position. */
export function floorToSlot(grid: GridGeometry, y: number): number {
  return clampToGrid(grid, Math.floor(yToMinute(grid, y) / slotMinutes) * slotMinutes);
}

/** The full or half hour that is nearest to a position. */
export function roundToSlot(grid: GridGeometry, y: number): number {
  return clampToGrid(grid, Math.round(yToMinute(grid, y) / slotMinutes) * slotMinutes);
}

/** The minimum length for finding out which boxes overlap. At least what the lowest possible box covers. */
export function leastPlacedMinutes({ row, textScale }: Pick<GridGeometry, 'row' | 'textScale'>): number {
  return Math.min(slotMinutes, Math.ceil(((leastBox * textScale + boxGap) / row) * 60));
}

/** The vertical position of a box in its column, in pixels. */
export interface BoxExtent {
  top: number;
  height: number;
  /** Whether there is only room for one line. */
  isShort: boolean;
  /** How many lines of text fit. */
  lines: number;
}

/** The position of the box for an item that lasts from one minute to another. */
export function boxExtent(grid: GridGeometry, from: number, to: number): BoxExtent {
  const top = minuteToY(grid, from);
  const height = Math.max(leastBox * grid.textScale, minuteToY(grid, to) - top - boxGap);
  const lines = Math.max(1, Math.floor((height - boxPadding) / (lineHeight * grid.textScale)));
  return { top: top + boxInset, height, isShort: height < shortBox * grid.textScale, lines };
}

/** The position of the preview for a new or moved item. */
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
