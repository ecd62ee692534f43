const key = 'orvane.lastCalendar.v1';

// If storage is switched off, the choice is only remembered until the application is reloaded.
let known: string | undefined;

/** The calendar that was last used for a new event on this device. */
export function lastCalendarId(): string | undefined {
  try {
    known ||= localStorage.getItem(key) ?? undefined;
  } catch {
    // Storage can't be read, so there is no remembered choice.
  }
  return known;
}

/** Remembers the calendar of a new event. */
export function rememberCalendar(id: string): void {
  known = id;
  if (!id) return;
  try {
    localStorage.setItem(key, id);
  } catch {
    // The choice is still remembered in memory.
  }
}
