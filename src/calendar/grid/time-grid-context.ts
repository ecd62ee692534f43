import type { DayKey } from '#foundation/basic-types.ts';
import { afterClickOfRelease } from '#foundation/ui/pointer-press.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Which hours a grid shows, and how tall they are drawn. */
export interface GridGeometry {
  /** The first hour that is shown. */
  readonly startHour: number;
  /** The hour at which the last row ends. */
  readonly endHour: number;
  /** The height of an hour by day, in pixels. */
  readonly row: number;
  /** The height of the hour that begins at this one. */
  rowAt(hour: number): number;
  /** How large text is drawn beside its usual size; the hours make room for it. */
  readonly textScale: number;
}

/** What a caller chooses about a time grid. */
export interface TimeGridOptions {
  /** The columns, from left to right; the one day by default. */
  days?: readonly DayKey[];
  /** Heads the columns with their days: by default when there are several. */
  heads?: boolean;
  /** Says below how to add something: by default for one day. */
  foot?: boolean;
  /** Shows all 24 hours, the night at half height. */
  allHours?: boolean;
  startHour?: number;
  endHour?: number;
  /** Leaves out what happens before and after these hours; otherwise more of them are shown for it. */
  onlyHours?: boolean;
  row?: number;
  /** Keeps room for what lasts all day, tasks without a time among it. */
  allDayRow?: boolean;
  /** Whether tasks are drawn: they are unless this is false. */
  withTasks?: boolean;
  /** Which habits are drawn: by default all, or none where there are no tasks either. */
  habits?: 'all' | 'pinned' | 'none';
  /** The place whose choice of lists counts: the calendar by default. */
  place?: string;
  /** The calendars whose events are drawn: all by default. */
  sources?: readonly string[];
  /** Whether dedicated zones are drawn. */
  blocks?: boolean;
}

/** What every column, box and drag of one drawn grid works with. */
export interface TimeGridContext extends GridGeometry {
  readonly store: PlanStore;
  readonly withTasks: boolean;
  readonly habits: 'all' | 'pinned' | 'none';
  readonly place: string;
  readonly sourceIds: ReadonlySet<string> | undefined;
  /** The calendars that can be written to. */
  readonly writable: ReadonlySet<string>;
  /** The time now, as hours with fractions. */
  readonly nowHour: number;
  readonly blocks: boolean;
}

/** What a drag on a grid leaves behind for the press and the sheet that follow it. */
export const gridGesture: {
  /** A drag has just ended: the press that ends it opens nothing. */
  justDragged: boolean;
  /** Where the pointer was last, for a sheet that opens beside it. */
  draftAnchor: { x: number; y: number } | undefined;
} = { justDragged: false, draftAnchor: undefined };

/** Notes that a drag has ended: the click that belongs to its release opens nothing. */
export function endGesture(): void {
  gridGesture.justDragged = true;
  afterClickOfRelease(() => {
    gridGesture.justDragged = false;
  });
}
