import { googleClient } from '#cloud/google/calendar-client.ts';
import type { SavedEvent, WriteOptions } from '#cloud/google/event-calendar.ts';
import { answeredCalendars, newSeriesId } from '#cloud/google/resumable-changes.ts';
import { noteUnsentEvent, sendNoted, type UnsentEvent } from '#cloud/google/unsent-events.ts';
import { showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import { newEventInSpace } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId, sourceById } from '#plan/calendar/calendar-sources.ts';
import { changesOfDraft, type EventDraft, whyNotSaved } from '#plan/calendar/event-draft.ts';
import { type GoogleEvent, newGoogleEventId } from '#plan/calendar/google-event.ts';
import { meetLinkOf } from '#plan/calendar/google-event-fields.ts';
import { type MovedSeries, movedEvent } from '#plan/calendar/moved-series.ts';
import { buildRepeatLines } from '#plan/calendar/repeat-lines.ts';
import type { SeriesScope } from '#plan/calendar/series-moves.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { showCalendar } from '#tasks/capture/show-calendar.ts';
import { showMade } from './calendar-sync.ts';
import { sendWaitingDeletion } from './delete-event.ts';
import { askRecurringScope, type SeriesWrite, saveFollowing, saveWholeSeries } from './recurring-events.ts';

/** A draft that is being saved to its calendar. */
interface Writing {
  store: PlanStore;
  draft: EventDraft;
  opened: EventDraft;
  changes: GoogleEvent;
  options: WriteOptions;
  /** Whether guests are told of anything at all. */
  tellsGuests: boolean;
  /** Called when the changes will arrive even if the page is closed. */
  onNoted?: (() => void) | undefined;
  way?: SeriesWrite;
}

function writingOf(store: PlanStore, draft: EventDraft, opened: EventDraft, onNoted?: () => void): Writing {
  const { form, stored, tellsGuests } = draft;
  const changes = changesOfDraft(draft, opened);
  const withMeet = form.addMeet && !(stored && meetLinkOf(stored));
  if (withMeet) {
    const conferenceSolutionKey = { type: 'hangoutsMeet' };
    changes.conferenceData = { createRequest: { requestId: crypto.randomUUID(), conferenceSolutionKey } };
  }
  const hasGuests = form.guests.length > 0 || Boolean(stored?.attendees?.length);
  const notify = tellsGuests && hasGuests;
  // For its guests, an event that goes to the plan's own calendar is cancelled, so other changes don't matter to them.
  const leavesGuests = isLocalCalendarId(draft.calendarId) && !isLocalCalendarId(opened.calendarId);
  const options = { withMeet, notify: notify && !leavesGuests };
  return { store, draft, opened, changes, options, tellsGuests: notify, onNoted };
}

/** Moves an event to the calendar that was chosen for it, and returns its id there. Links in the plan are updated. */
async function moveToCalendar(
  { store, draft, opened, tellsGuests: notify, onNoted }: Writing,
  id: string,
): Promise<string> {
  if (draft.calendarId === opened.calendarId) return id;
  const moved = await googleClient().moveEvent(opened.calendarId, id, draft.calendarId, { notify, onNoted });
  store.succeedEvent(id, moved.id);
  store.succeedSeries({ from: id, to: moved.id });
  return moved.id;
}

const daysOf = (writing: Writing) => [writing.opened.form.startDate, writing.draft.form.startDate] as const;

/** Saves an event that isn't part of a series. */
async function writeSingle(writing: Writing): Promise<MovedSeries> {
  const { store, draft, opened, changes, options } = writing;
  const { stored } = draft;
  const client = googleClient();
  if (!stored?.id) {
    draft.newId ??= newGoogleEventId();
    const made = await client.saveRaw(draft.calendarId, null, { ...changes, id: draft.newId }, options);
    showMade(store, draft.calendarId, made);
    return movedEvent(made.id, made.id, daysOf(writing));
  }
  const { id } = stored;
  if (isLocalCalendarId(opened.calendarId)) {
    // An outside calendar can store more fields than the plan's own, such as guests. So the event is moved first.
    stored.id = await moveToCalendar(writing, id);
    // If saving fails now, the next attempt finds the event in its new calendar.
    opened.calendarId = draft.calendarId;
  }
  if (Object.keys(changes).length) await client.saveRaw(opened.calendarId, stored.id, changes, options);
  // The event is moved after saving, because the plan's own calendar may not be able to store it as it was before.
  return movedEvent(id, await moveToCalendar(writing, stored.id), daysOf(writing));
}

/** Saves an event of a series, alone or with others, and returns which events replaced which. */
async function writeOccurrence(
  writing: Writing,
  stored: SavedEvent,
  scope: SeriesScope,
): Promise<MovedSeries> {
  const { store, draft, opened, changes, options, tellsGuests, onNoted, way } = writing;
  const { calendarId } = opened;
  if (scope === 'this') {
    await googleClient().saveRaw(calendarId, stored.id, changes, options);
    return movedEvent(stored.id, stored.id, daysOf(writing));
  }
  if (!isLocalCalendarId(calendarId)) await sendWaitingDeletion();
  // If the form can't show the rule, the person hasn't changed it, whatever was selected before.
  const isNewRule = draft.hasNewRepeat && draft.form.freq !== 'KEEP';
  const rule = isNewRule ? (buildRepeatLines(draft.form) ?? []) : undefined;
  const save = scope === 'all' ? saveWholeSeries : saveFollowing;
  const how = { rule, toCalendar: draft.calendarId, notify: tellsGuests, onNoted, ...way };
  const moved = await save(calendarId, stored, changes, how);
  store.succeedSeries(moved);
  return moved;
}

const isSaved = (event: GoogleEvent | undefined): event is SavedEvent => event?.id !== undefined;

type Drafts = NonNullable<UnsentEvent['drafts']>;

/** Saves a draft to several events of a series in an outside calendar, or continues that where it was interrupted. */
export function saveToSeries(
  store: PlanStore,
  unsent: UnsentEvent,
  { draft, opened }: Drafts,
): Promise<MovedSeries> {
  const { stored } = draft;
  if (!isSaved(stored)) throw new Error('The event does not belong to a series.');
  const way = { client: answeredCalendars(googleClient(), unsent), newId: newSeriesId(unsent) };
  const writing = { ...writingOf(store, draft, opened), way };
  return sendNoted(unsent, () => writeOccurrence(writing, stored, unsent.scope));
}

/**
 * Saves a draft to its calendar. `opened` is its original state. Returns which events were moved, or undefined if the
 * person cancels when asked which events of a series to change. `onNoted` is called when the changes will arrive even
 * if the page is closed.
 */
export async function saveDraft(
  store: PlanStore,
  draft: EventDraft,
  opened: EventDraft,
  onNoted = () => {},
): Promise<{ moved?: MovedSeries } | undefined> {
  const { stored, calendarId, form } = draft;
  const problem = whyNotSaved(draft);
  if (problem) throw new Error(problem);
  const writing = writingOf(store, draft, opened, onNoted);
  const isElsewhere = calendarId !== opened.calendarId;
  const isOccurrence = isSaved(stored) && stored.recurringEventId !== undefined;
  if (stored && !isElsewhere && !draft.hasNewRepeat && !Object.keys(writing.changes).length) return {};

  const scope = isOccurrence ? await askRecurringScope('edit', !draft.hasNewRepeat && !isElsewhere) : 'this';
  if (!scope) return undefined;
  const saveOccurrence = (stored: SavedEvent) => {
    if (scope === 'this' || isElsewhere || isLocalCalendarId(calendarId)) {
      return writeOccurrence(writing, stored, scope);
    }
    // This takes several requests, and half of them would leave events twice.
    const { title, startDate: date } = opened.form;
    const event = {
      id: stored.id,
      sourceId: calendarId,
      seriesId: stored.recurringEventId ?? null,
      title,
      date,
    };
    const drafts: Drafts = JSON.parse(JSON.stringify({ draft, opened }));
    const unsent = noteUnsentEvent({ event, firstDay: date, scope, drafts });
    onNoted();
    return saveToSeries(store, unsent, drafts);
  };
  const write = async () => {
    const moved = await (isOccurrence ? saveOccurrence(stored) : writeSingle(writing));
    const id = isOccurrence ? stored.id : moved.to;
    const { startDate: from } = opened.form;
    const { title, startDate: to } = form;
    if (stored && from !== to && moved.taken === undefined) {
      const { pillarIds = [sourceById(store.data, calendarId)?.pillarId] } = draft;
      const [pillarId] = pillarIds;
      store.noteEvent('moved', { id, sourceId: calendarId, title, pillarId, from, to });
    }
    showCalendar(store, calendarId);
    return { moved };
  };
  const isOwn = isLocalCalendarId(calendarId) && isLocalCalendarId(opened.calendarId);
  if (isOwn && isOccurrence && scope === 'this') store.keepLocalCopy(stored.id);
  const saved = await (isOwn
    ? store.batchInTurn(stored ? 'Changed the event' : 'Added an event', write)
    : write());
  if (isOccurrence && draft.hasNewRepeat && !form.freq) {
    const gone = scope === 'all' ? 'Deleted all other events of the series' : 'Deleted the events after it';
    if (isOwn) undoToast(store, gone);
    else showPlainToast(gone);
  }
  if (!stored && !newEventInSpace(store.data, calendarId)) showPlainToast('Event added outside this space');
  return saved;
}
