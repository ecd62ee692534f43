import type { DayKey } from '#foundation/basic-types.ts';
import { afterClickOfRelease } from '#foundation/ui/pointer-press.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The hours that a grid shows, and their heights. */
export interface GridGeometry {
  /** The first hour. */
  readonly startHour: number;
  /** The hour at which the last row ends. */
  readonly endHour: number;
  /** The height of an hour during the day, in pixels. */
  readonly row: number;
  /** The height of the row that starts at this hour, in pixels. */
  rowAt(hour: number): number;
  /** The person's text size in relation to the normal one. The hours are higher for larger text. */
  readonly textScale: number;
}

/** Options for a time grid. */
export interface TimeGridOptions {
  /** The days of the columns, from left to right. By default only the given day. */
  days?: readonly DayKey[];
  /** Whether the columns have headers with their days. By default if there are several. */
  heads?: boolean;
  /** Whether there is a hint below on how to add items. By default for a single day. */
  foot?: boolean;
  /** Shows all 24 hours, with the night hours at half height. */
  allHours?: boolean;
  /** The first and last hour. The grid is extended if something is earlier or later. */
  startHour?: number;
  endHour?: number;
  row?: number;
  /** Whether there is a row for all-day events and untimed tasks. */
  allDayRow?: boolean;
  /** Whether tasks are shown. True by default. */
  withTasks?: boolean;
  /** Which of the tasks are shown. By default all. */
  passes?: (task: Task) => boolean;
  /** Which habits are shown. By default all of them, or none if tasks are hidden. */
  habits?: 'all' | 'pinned' | 'none';
  /** The place whose setting for visible lists applies. By default the calendar. */
  place?: string;
  /** The ids of the calendars whose events are shown. By default all. */
  sources?: readonly string[];
  /** Whether dedicated zones are shown. */
  blocks?: boolean;
}

/** What all columns, boxes and drags of a drawn grid use. */
export interface TimeGridContext extends GridGeometry {
  readonly store: PlanStore;
  readonly withTasks: boolean;
  readonly passes: (task: Task) => boolean;
  readonly habits: 'all' | 'pinned' | 'none';
  readonly place: string;
  readonly sourceIds: ReadonlySet<string> | undefined;
  /** The ids of the calendars that can be changed. */
  readonly writable: ReadonlySet<string>;
  readonly blocks: boolean;
}

/** State that a drag on a grid leaves for the click and the sheet that follow it. */
export const gridGesture: {
  /** Whether a drag has just ended. The click at its end must not open anything. */
  justDragged: boolean;
  /** The last position of the pointer, for a sheet that opens beside it. */
  draftAnchor: { x: number; y: number } | undefined;
} = { justDragged: false, draftAnchor: undefined };

/** To be called at the end of a drag. The click that follows the release is ignored. */
export function endGesture(): void {
  gridGesture.justDragged = true;
  afterClickOfRelease(() => {
    gridGesture.justDragged = false;
  });
}
