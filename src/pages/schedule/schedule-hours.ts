import { scrollingGrid } from '#calendar/grid/grid-scrolls.ts';
import { renderTimeGrid } from '#calendar/grid/time-grid.ts';
import { SignalMap } from '#foundation/signals.ts';
import { part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { textScale } from '#foundation/ui/text-scale.ts';
import { scheduleCalendarIds } from '#plan/calendar/schedule.ts';
import type { DrawnSchedule } from './drawn-schedule.ts';

const leastRow = 38;
/** In pixels. On phones an hour is higher, to leave room for a finger. */
const phoneRow = 46;
const tallestRow = 96;

// The height of an hour in each schedule, by the id of its block. It is chosen so that the hours fill the block.
const scheduleRowHeights = new SignalMap<string, number>();

/** The height of an hour with which a grid fills its box, in steps of half a pixel. */
function fittingRow(box: HTMLElement, grid: HTMLElement): number {
  const hours = grid.querySelector('.tg-hours');
  if (!hours) return leastRow;
  const rowsHeight = hours.getBoundingClientRect().height;
  const room = box.clientHeight - (grid.getBoundingClientRect().height - rowsHeight);
  const row = room / hours.childElementCount / textScale();
  return Math.min(tallestRow, Math.max(leastRow, Math.floor(row * 2) / 2));
}

/**
 * Calls `onFit` with the matching height of an hour whenever the grid or its box is resized. Not on phones, which
 * scroll the page instead.
 */
function followFit(box: HTMLElement, grid: HTMLElement, onFit: (row: number) => void): void {
  const observer = new ResizeObserver(() => {
    if (!grid.isConnected) observer.disconnect();
    else if (!isPhoneWidth()) requestAnimationFrame(() => grid.isConnected && onFit(fittingRow(box, grid)));
  });
  observer.observe(box);
  observer.observe(grid);
}

/** The days of a schedule side by side, each with its hours. */
export function renderScheduleHours(schedule: DrawnSchedule): HTMLElement {
  const { store, blockId, settings, days, place, passes } = schedule;
  const { startHour, endHour, withTasks, withHabits } = settings;
  return part('hours', () => {
    const row = isPhoneWidth() ? phoneRow : (scheduleRowHeights.get(blockId) ?? leastRow);
    const sources = scheduleCalendarIds(store.data, settings);
    const grid = renderTimeGrid(store, days[0] ?? schedule.anchor, {
      days,
      startHour,
      endHour,
      ...(sources && { sources }),
      withTasks,
      passes,
      habits: withHabits ? 'all' : 'none',
      place,
      foot: false,
      row,
    });
    const box = scrollingGrid(grid);
    box.style.setProperty('--hours', String(grid.querySelectorAll('.tg-hour').length));
    followFit(box, grid, (fitting) => {
      if (fitting !== row) scheduleRowHeights.set(blockId, fitting);
    });
    return box;
  });
}
