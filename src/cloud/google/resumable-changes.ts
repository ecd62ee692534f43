import { googleErrorText, PlanLeftError } from '#plan/calendar/google-access.ts';
import { newGoogleEventId } from '#plan/calendar/google-event.ts';
import type { Calendars } from './event-calendar.ts';
import { sendPatiently } from './patient-sending.ts';
import { isForgotten, isLeft, keepUnsentEvent, type UnsentEvent } from './unsent-events.ts';

/**
 * The id of the series that is created when a change splits another one. It is derived from the change, so a repeated
 * attempt gets the same id.
 */
export function newSeriesId({ id }: UnsentEvent): string {
  return newGoogleEventId(id);
}

/**
 * A calendar client for a change that needs several requests. It stores each answer together with the change. If the
 * page is closed, the next page repeats the change, gets the same answers up to the point where it was interrupted, and
 * continues from there. If the connection breaks in the middle of a change to a series, it waits for it to return,
 * because half of the change would leave events twice. It also waits with a change that another page has left. If the
 * person signs out, it fails with a `PlanLeftError`.
 */
export function answeredCalendars(client: Calendars, unsent: UnsentEvent): Calendars {
  let count = 0;
  const ask = async <Answer>(request: () => Promise<Answer>, isWrite: boolean): Promise<Answer> => {
    const at = count++;
    const known = unsent.answers[at];
    if (isForgotten(unsent)) throw new PlanLeftError();
    if (known?.refusal !== undefined) throw new Error(known.refusal);
    if (known) return structuredClone(known.value) as Answer;
    // The answer to a write may have been lost after it had arrived.
    const isInside = unsent.scope !== 'this' && (unsent.isBegun || (isWrite && at > 0));
    const canWait = isInside || isLeft(unsent);
    try {
      const value = await (canWait ? sendPatiently(request, unsent) : request());
      if (isForgotten(unsent)) throw new PlanLeftError();
      unsent.answers[at] = { value };
      if (isWrite) unsent.isBegun = true;
      return value;
    } catch (error) {
      unsent.answers[at] = { refusal: googleErrorText(error) };
      throw error;
    } finally {
      keepUnsentEvent(unsent);
    }
  };
  const read = <Answer>(request: () => Promise<Answer>) => ask(request, false);
  const write = <Answer>(request: () => Promise<Answer>) => ask(request, true);
  return {
    getEvent: (...given) => read(() => client.getEvent(...given)),
    listExceptions: (...given) => read(() => client.listExceptions(...given)),
    createEvent: (...given) => write(() => client.createEvent(...given)),
    saveRaw: (...given) =>
      write(async () => {
        // A series can have many changed events, and there is no room for storing all of them whole.
        const { id, start, end } = await client.saveRaw(...given);
        return { id, ...(start && { start }), ...(end && { end }) };
      }),
    updateEvent: (...given) => write(() => client.updateEvent(...given)),
    moveEvent: (...given) => write(() => client.moveEvent(...given)),
    deleteEvent: (...given) => write(() => client.deleteEvent(...given)),
    deleteEventNotify: (...given) => write(() => client.deleteEventNotify(...given)),
  };
}
