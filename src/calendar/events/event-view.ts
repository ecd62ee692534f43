import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the parts of an event's popover get. */
export interface EventView {
  readonly store: PlanStore;
  readonly event: CalendarEvent;
  /** Closes the popover. */
  readonly leave: () => void;
  /** Whether the popover is still open. Loaded details may arrive too late. */
  readonly isOpen: () => boolean;
}
