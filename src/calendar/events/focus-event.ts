import type { DayKey } from '#foundation/basic-types.ts';
import { drawNow } from '#foundation/ui/redraw.ts';

/** Focuses an event that the page shows on a day, and scrolls to it. Returns whether it is there. */
export function focusEvent(day: DayKey, title: string): boolean {
  drawNow();
  const events = document.querySelectorAll<HTMLElement>(
    `main [data-date="${day}"] :is([data-record^="event:"], .is-event)`,
  );
  const event = [...events].find(({ textContent }) => textContent.includes(title));
  (event?.querySelector<HTMLElement>('.tg-open, .cal-row-title') ?? event)?.focus();
  return event !== undefined;
}
