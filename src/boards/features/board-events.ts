/*
 * Lists the coming events of a board and lets the person add one to a calendar. The drawing reads
 * shared state: boardState says which board has its form open, whether a save is running and what
 * went wrong, while boardDrafts holds the half-filled form. Opening, cancelling and a successful
 * save go through the same switch, which drops the draft and asks for the focus. A submitted form
 * picks a calendar, writes the event, closes itself and only then runs the follow-up calls for
 * that calendar. A failed write leaves the form open with its draft.
 */
import './board-events.css';
import { boardCalendarOf } from '#boards/board-queries.ts';
import { type BoardEventDraft, boardDrafts, boardState } from '#boards/board-state.ts';
import { afterWrite } from '#calendar/events/calendar-sync.ts';
import { makeEvent } from '#calendar/events/make-event.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { addDays, minutesOf, padClock, relativeDay, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { eachEventOnce, eventsForView } from '#plan/calendar/calendar-events.ts';
import { calendarName, localCalendarId, sourceById } from '#plan/calendar/calendar-sources.ts';
import { startText } from '#plan/calendar/event-hours.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import { newGoogleEventId } from '#plan/calendar/google-event.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { offeredCalendars } from '#tasks/capture/event-calendars.ts';
import { showCalendar } from '#tasks/capture/show-calendar.ts';
import { keptField } from '#tasks/settled-field.ts';

/**
 * Today is counted on top of this, so 121 days are searched. On 2026-03-10 the last one is
 * 2026-07-08.
 */
const daysAhead = 120;

/**
 * The ids are text because the select works with text; the form turns them back into numbers. 45
 * is shown as "45 min" and 90 as "1.5 h". The 60 minutes a new draft starts with need a matching
 * choice here.
 */
const lengths = [15, 30, 45, 60, 90, 120, 180].map((minutes) => ({
  id: String(minutes),
  label: minutes < 60 ? `${minutes} min` : `${minutes / 60} h`,
}));

// The board whose form has just been opened or closed. The focus then moves to the element that replaced the old one.
let focusedNext: string | undefined;

/**
 * Called while the control is still being built and is not yet in the document, where focusing it
 * would do nothing. The microtask runs once the current synchronous drawing has finished.
 */
function takeFocusAfterDrawing(boardId: string, control: HTMLElement): void {
  if (focusedNext !== boardId) return;
  queueMicrotask(() => {
    // The control may have been replaced by another redraw in the meantime.
    if (!control.isConnected) return;
    // Cleared only after a connected control was found. If this control was thrown away, the
    // request stays and the next one drawn for the board takes the focus.
    focusedNext = undefined;
    control.focus({ preventScroll: true });
  });
}

/** The coming events of a board: those linked to it, and all events of its own calendar. */
function comingEvents(store: PlanStore, boardId: string): CalendarEvent[] {
  const calendarId = boardCalendarOf(store, boardId);
  const today = todayKey();
  const events = Array.from({ length: daysAhead + 1 }, (_, ahead) => addDays(today, ahead))
    .flatMap((day) => eventsForView(store.data, day))
    .filter((event) => event.boardId === boardId || event.sourceId === calendarId);
  // The events are gathered day by day, so one that is found on several days would otherwise get
  // several rows.
  return eachEventOnce(events);
}

function eventRow(store: PlanStore, event: CalendarEvent): HTMLElement {
  const { title, date, sourceId } = event;
  const source = sourceById(store.data, sourceId);
  // The button is also passed on as the element the popover belongs to. Its callback may refer to
  // it because it runs on a click, when the constant has long been set.
  const open = makeButton(
    'board-event-title',
    () => openScreen('openEventPopover', store, event, { el: open }),
    title.trim() || '(no title)',
  );
  // An empty part is dropped before joining, so no separator is left hanging behind the day.
  const when = [relativeDay(date), startText(event)].filter(Boolean).join(' · ');
  return makeDiv(
    'board-event',
    makeSpan('board-event-when', when),
    open,
    source && makeSpan('board-event-when', calendarName(source)),
  );
}

/** The calendar for new events of a board: its own one, else the person's main one. Read-only calendars are skipped. */
function calendarForNew(store: PlanStore, boardId: string): string {
  // A wanted id counts only if it is among the offered calendars. If neither is, or neither is
  // set, the event goes to the local calendar.
  const offered = offeredCalendars(store.data);
  const wanted = [boardCalendarOf(store, boardId), store.data.calendar.connectedAs];
  return wanted.find((id) => recordById(offered, id)) ?? localCalendarId;
}

/**
 * The id of the new event comes from the draft and is not made here. The draft survives a failed
 * write, so pressing the button again sends the same id.
 */
async function addEvent(
  store: PlanStore,
  boardId: string,
  { title, day, time, minutes, newId }: BoardEventDraft,
): Promise<void> {
  const calendarId = calendarForNew(store, boardId);
  // A start of 09:00 with 60 minutes gives 540 + 60 = 600, which is 10:00.
  const end = padClock(minutesOf(time) + minutes);
  const fields = { title: title.trim(), date: day, start: time, end, boardId, newId };
  // Set before the first await, so that a form drawn during the save is locked and no longer shows
  // the message of an earlier attempt.
  Object.assign(boardState, { boardEventSaving: true, boardEventError: '' });
  try {
    await store.batch('Added an event', () => makeEvent(store, calendarId, fields));
    // Must follow the write, because it throws the draft away. When the write fails, this is
    // skipped and what was typed is still there.
    setForm(boardId, false);
    showCalendar(store, calendarId);
    await afterWrite(store, calendarId);
  } catch (error) {
    boardState.boardEventError = googleErrorText(error);
    focusedNext = boardId;
  } finally {
    boardState.boardEventSaving = false;
  }
}

/** Opens or closes the form for a new event of a board. */
function setForm(boardId: string, isOpen: boolean): void {
  // After opening, the title field takes this request; after closing, the button that opens the
  // form does.
  focusedNext = boardId;
  Object.assign(boardState, {
    boardEventFormFor: isOpen ? boardId : undefined,
    boardEventError: '',
  });
  // Each opening thus starts with a blank draft and a newly made event id, also when the form was
  // last open for another board.
  boardDrafts.boardEvent = undefined;
}

function eventForm(store: PlanStore, boardId: string): HTMLElement {
  const { boardEventSaving: isSaving } = boardState;
  // Made once per opening and then reused, so a redraw of the form shows what was already filled
  // in. The fields below write their changes into this same object.
  boardDrafts.boardEvent ??= {
    title: '',
    day: todayKey(),
    time: '09:00',
    minutes: 60,
    newId: newGoogleEventId(),
  };
  const draft = boardDrafts.boardEvent;
  const title = textInput('Add title', draft.title);
  title.ariaLabel = 'Title';
  title.addEventListener('input', () => {
    draft.title = title.value;
  });
  takeFocusAfterDrawing(boardId, title);
  const cancel = () => setForm(boardId, false);
  const add = makeButton('mini-btn is-main', null, isSaving ? 'Adding…' : 'Add to calendar');
  // As a submit button it takes the same path as pressing Enter in a field: the submit handler of
  // the form.
  add.type = 'submit';
  add.disabled = isSaving;
  const form = buildElement(
    'form',
    {
      class: 'board-event-form',
      onSubmit: (event) => {
        // Without this the browser would submit the form itself and load the page again.
        event.preventDefault();
        if (isSaving) return;
        // A title of spaces counts as none: nothing is saved and the person is sent back to the
        // field.
        if (draft.title.trim()) void addEvent(store, boardId, draft);
        else title.focus();
      },
    },
    title,
    makeDiv(
      'board-event-time',
      keptField('date', draft.day, 'Day', (day) => {
        draft.day = day;
      }),
      keptField('time', draft.time, 'Time', (time) => {
        draft.time = time;
      }),
      selectControl('Duration', String(draft.minutes), lengths, (minutes) => {
        draft.minutes = Number(minutes);
      }),
    ),
    makeDiv('board-event-acts', add, makeButton('mini-btn', cancel, 'Cancel')),
  );
  // While the event is being saved, further changes would be lost.
  for (const field of form.querySelectorAll<HTMLInputElement>('input, select')) field.disabled = isSaving;
  return form;
}

/** The coming events of a board, with a form for new ones. */
export function renderBoardEvents(store: PlanStore, boardId: string): HTMLElement {
  const openForm = () => setForm(boardId, true);
  const adder = () => {
    const button = makeButton('text-btn column-add', openForm, '+ Event');
    takeFocusAfterDrawing(boardId, button);
    return button;
  };
  // The link needs both: a Google client that is set up, and no account connected yet.
  const canConnect = googleClient().isConfigured() && !store.data.calendar.connectedAs;
  const { boardEventError: problem, boardEventFormFor } = boardState;
  // Only one board can have its form open. Any other board drawn at the same time keeps its button
  // and does not show the message.
  const isFormOpen = boardEventFormFor === boardId;
  return makeDiv(
    'board-events',
    canConnect &&
      buildElement(
        'a',
        { class: 'board-events-connect', href: '#settings?q=connections' },
        'Connect Google Calendar',
      ),
    comingEvents(store, boardId).map((event) => eventRow(store, event)),
    isFormOpen && problem !== '' && buildElement('p', { class: 'name-error', role: 'alert' }, problem),
    isFormOpen ? eventForm(store, boardId) : adder(),
  );
}
