import { onTestFinished, vi } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import type { SavedEvent } from '#cloud/google/event-calendar.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';

/** The calendar that the stand-in answers for. */
export const workCalendar: CalendarSource = {
  id: 'work',
  name: 'Work',
  hue: 200,
  enabled: true,
  writable: true,
  consumesCapacity: true,
  defaultReminders: [30],
};

/** The events of a Google calendar, and every write that it was sent, with whether guests are told. */
export interface GoogleStandIn {
  events: Map<string, SavedEvent>;
  told: { what: 'saved' | 'deleted'; id: string; notify: boolean | undefined }[];
  /** Makes all further requests fail. */
  refuse(message: string): void;
}

/**
 * Gives the client a Google calendar with the id "work" until the test is over. The plan's own calendar still answers
 * itself.
 */
export function standInForGoogle(...events: SavedEvent[]): GoogleStandIn {
  const client = googleClient();
  let refusal: string | undefined;
  const standIn: GoogleStandIn = {
    events: new Map(events.map((event) => [event.id, event])),
    told: [],
    refuse: (message) => {
      refusal = message;
    },
  };
  const { getEvent, saveRaw, deleteEventNotify } = client;
  const answer = async <T>(work: () => T): Promise<T> => {
    if (refusal) throw new Error(refusal);
    return work();
  };
  vi.spyOn(client, 'isConfigured').mockReturnValue(true);
  vi.spyOn(client, 'getEvent').mockImplementation((calendar, id) => {
    if (calendar !== workCalendar.id) return getEvent.call(client, calendar, id);
    return answer(() => structuredClone(standIn.events.get(id) ?? { id }));
  });
  vi.spyOn(client, 'saveRaw').mockImplementation((calendar, id, body, options) => {
    if (calendar !== workCalendar.id) return saveRaw.call(client, calendar, id, body, options);
    return answer(() => {
      const saved = { ...standIn.events.get(id ?? ''), ...body, id: id ?? `g-${standIn.events.size}` };
      standIn.events.set(saved.id, saved);
      standIn.told.push({ what: 'saved', id: saved.id, notify: options?.notify });
      return structuredClone(saved);
    });
  });
  const remove = (calendar: string, id: string, notify: boolean) => {
    if (calendar !== workCalendar.id) return deleteEventNotify.call(client, calendar, id, notify);
    return answer(() => {
      standIn.events.delete(id);
      standIn.told.push({ what: 'deleted', id, notify });
    });
  };
  vi.spyOn(client, 'deleteEventNotify').mockImplementation(remove);
  vi.spyOn(client, 'deleteEvent').mockImplementation((calendar, id) => remove(calendar, id, false));
  onTestFinished(() => {
    vi.restoreAllMocks();
  });
  return standIn;
}
