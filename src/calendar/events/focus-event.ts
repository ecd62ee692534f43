import type { DayKey } from '#foundation/basic-types.ts';
import { drawNow } from '#foundation/ui/redraw.ts';

/** Focuses an event that the page shows on a day, and scrolls to it. Does nothing if it isn't there. */
export function focusEvent(day: DayKey, title: string): void {
  drawNow();
  const events = document.querySelectorAll<HTMLElement>(`main [data-date="${day}"] [data-record^="event:"]`);
  const event = [...events].find(({ textContent }) => textContent.includes(title));
  (event?.querySelector<HTMLElement>('.tg-open') ?? event)?.focus();
}

/**
 * Keeps the keyboard at an event, which gets another id if its series is changed: the focus then passes to another
 * event, and the next key would open or move that one. Returns the function to call once the event is on its new day.
 * That does nothing if somebody has gone on meanwhile.
 */
export function stayAtEvent(record: string, title: string): (day: DayKey) => void {
  let hasGoneOn = false;
  const note = ({ key, target }: KeyboardEvent) => {
    hasGoneOn ||= /^(Arrow|Tab)/.test(key) && target instanceof Element && target.closest('main') !== null;
  };
  addEventListener('keydown', note, true);
  return (day) => {
    removeEventListener('keydown', note, true);
    drawNow();
    // The redraw passes the focus on in a microtask of its own.
    queueMicrotask(() => {
      const focused = document.querySelector('main:focus-visible, main :focus-visible');
      const hasPassed = focused?.matches('main') || focused?.closest('[data-record^="event:"]');
      const isThere = document.querySelector(`main [data-record="${CSS.escape(record)}"]`);
      if (hasPassed && !isThere && !hasGoneOn) focusEvent(day, title);
    });
  };
}
