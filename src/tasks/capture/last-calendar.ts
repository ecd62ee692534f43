const key = 'orvane.lastCalendar.v1';

// Storage may be switched off; the choice then holds while the application runs.
let known: string | undefined;

/** The calendar in which an event was last made on this device. */
export function lastCalendarId(): string | undefined {
  try {
    known ||= localStorage.getItem(key) ?? undefined;
  } catch {
    // Nothing can be read: there is none.
  }
  return known;
}

/** Keeps the calendar in which an event was made. */
export function rememberCalendar(id: string): void {
  known = id;
  if (!id) return;
  try {
    localStorage.setItem(key, id);
  } catch {
    // It is kept in memory.
  }
}
