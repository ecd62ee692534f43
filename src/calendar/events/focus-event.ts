import type { DayKey } from '#foundation/basic-types.ts';
import { drawNow } from '#foundation/ui/redraw.ts';

/** Focuses an event that the page shows on a day, and scrolls to it. Does nothing if it isn't there. */
export function focusEvent(day: DayKey, title: string): void {
  drawNow();
  const events = document.querySelectorAll<HTMLElement>(`main [data-date="${day}"] [data-record^="event:"]`);
  const event = [...events].find(({ textContent }) => textContent.includes(title));
  (event?.querySelector<HTMLElement>('.tg-open') ?? event)?.focus();
}
