import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the parts of an event's popover work on. */
export interface EventView {
  readonly store: PlanStore;
  readonly event: CalendarEvent;
  /** Closes the popover. */
  readonly leave: () => void;
  /** Whether it is still there; what is fetched may come too late. */
  readonly isOpen: () => boolean;
}
