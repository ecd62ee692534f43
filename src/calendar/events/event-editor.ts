import './event-editor.css';
import { showCalendarProblem } from '#calendar/calendar-problem.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { currentTimeZone, localDateKey } from '#foundation/dates.ts';
import { safeLink } from '#foundation/safe-link.ts';
import { reactive, Signal } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { actionToast, afterNextToast, choicesToast } from '#foundation/ui/toasts.ts';
import { calendarEventId, eventById, isEventPinned } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId, localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { draftAfterZoneChange } from '#plan/calendar/change-time-zone.ts';
import {
  draftOfEvent,
  draftOfSeed,
  draftOverNews,
  draftText,
  type EventDraft,
  hasDraftChanged,
} from '#plan/calendar/event-draft.ts';
import type { EventSeed } from '#plan/calendar/event-form.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinToggle } from '#tasks/row/priority-pin.ts';
import { renderThreadTabs } from '#tasks/window/item-tabs.ts';
import { mentionNames, threadAccess } from '#tasks/window/item-thread.ts';
import { type ItemWindow, openItemWindow } from '#tasks/window/item-window.ts';
import { afterWrite } from './calendar-sync.ts';
import { deleteEventWithUndo } from './delete-event.ts';
import { eventFields } from './event-fields.ts';
import type { EventFieldsView } from './fields-view.ts';
import { stayAtEvent } from './focus-event.ts';
import { hideChoices } from './hide-event.ts';
import { saveDraft } from './save-draft.ts';
import { forgetUnsavedEvent, keepUnsavedEvent, type UnsavedEvent, unsavedEvent } from './unsaved-event.ts';

/** Opens either an event of the plan, or a new one with some fields already filled in. */
export interface EventEditorOptions {
  event?: CalendarEvent;
  seed?: EventSeed;
}

/** Loads an event from its calendar, including the rule of its series. */
async function loadDraft({ sourceId, ...event }: CalendarEvent): Promise<EventDraft> {
  const client = googleClient();
  const stored = await client.getEvent(sourceId, calendarEventId(event));
  const { recurringEventId } = stored;
  const series = recurringEventId ? await client.getEvent(sourceId, recurringEventId) : undefined;
  return draftOfEvent(stored, sourceId, series);
}

/**
 * Creates the draft of a new event. It belongs to the calendar in `seed`, else to the person's main Google calendar,
 * else to the plan's own.
 */
function newDraft({ data }: PlanStore, seed: EventSeed): EventDraft {
  const atGoogle = googleClient().isConfigured() ? data.calendar.connectedAs : null;
  const calendarId = seed.calendarId ?? atGoogle ?? localCalendarId;
  return draftOfSeed(seed, calendarId, localDateKey(new Date()));
}

let current: EventEditor | undefined;

/** The open event editor. The plan only changes when the event is saved. */
class EventEditor {
  readonly #store: PlanStore;
  /** The event as it was in the plan when the editor opened. */
  readonly #event: CalendarEvent | undefined;
  /**
   * The window is redrawn when a field of the draft is replaced, but not when text is typed, which changes `form` in
   * place.
   */
  readonly #draft = new Signal<EventDraft | undefined>(undefined);
  #opened: EventDraft | undefined;
  /** The event as it was in the plan when the draft was loaded. */
  #loaded: CalendarEvent | undefined;
  readonly #isSaving = new Signal(false);
  /** Whether the draft will be saved even if the page is closed now. */
  #isNoted = false;
  /** Whether the draft is also stored on the device, which happens when the page is hidden. */
  #isKept = false;
  readonly #message = new Signal('');
  /** The text of the draft that couldn't be saved. */
  #refused: string | undefined;
  #window: ItemWindow | undefined;
  /** The time zone in which the draft has its times. */
  #zone = currentTimeZone();
  readonly #stopFollowing: () => void;

  constructor(store: PlanStore, event: CalendarEvent | undefined) {
    this.#store = store;
    this.#event = event;
    this.#stopFollowing = store.subscribe(() => this.#followZone());
    this.#window = openItemWindow({
      label: () => this.#title,
      draw: () => this.#draw(),
      flush: () => this.#keep(),
      cancel: () => void this.cancel(),
      onClose: () => {
        this.#window = undefined;
        // If the page was left, what was written is still saved or offered.
        if (current === this) void this.cancel();
      },
      className: 'ev-window',
    });
  }

  get #title(): string {
    return this.#event ? 'Edit event' : 'New event';
  }

  /** Shows a draft. `opened` is its original state, to find out what has changed. */
  edit(draft: EventDraft, opened: EventDraft = structuredClone(draft)): void {
    this.#draft.value = reactive({ ...draft });
    this.#opened = opened;
    drawNow();
    const title = this.#window?.element.querySelector<HTMLInputElement>('.ev-title');
    title?.focus();
    // The caret goes to the end of the title.
    title?.setSelectionRange(title.value.length, title.value.length);
  }

  async load(event: CalendarEvent): Promise<void> {
    this.#loaded = this.#eventNow;
    try {
      this.edit(await loadDraft(event));
    } catch (error) {
      this.#message.value = googleErrorText(error);
    }
  }

  /** The event as it is in the plan now. Undefined if it is new or gone. */
  get #eventNow(): CalendarEvent | undefined {
    return eventById(this.#store.data, this.#event?.id);
  }

  /** Takes over what has changed in the event since it was loaded, except for what the person has changed here. */
  async #catchUp(draft: EventDraft, opened: EventDraft): Promise<void> {
    const event = this.#eventNow;
    if (!event || event === this.#loaded) return;
    const now = await loadDraft(event);
    this.#loaded = event;
    Object.assign(draft, draftOverNews(draft, opened, now));
    Object.assign(opened, structuredClone(now));
  }

  #followZone(): void {
    const [from, to] = [this.#zone, currentTimeZone()];
    const [draft, opened] = [this.#draft.value, this.#opened];
    if (from === to || !draft || !opened) return;
    this.#zone = to;
    this.#draft.value = reactive(draftAfterZoneChange(draft, from, to));
    this.#opened = draftAfterZoneChange(opened, from, to);
  }

  /** Whether closing would lose something. The title of a new event may have been typed before the editor opened. */
  #isUnsaved(draft: EventDraft, opened: EventDraft): boolean {
    return hasDraftChanged(draft, opened) || (!this.#event && draft.form.title.trim() !== '');
  }

  #keep(): void {
    const [draft, opened] = [this.#draft.value, this.#opened];
    if (!document.hidden || this.#isNoted || !draft || !opened || !this.#isUnsaved(draft, opened)) return;
    keepUnsavedEvent({ event: this.#event, draft, opened });
    this.#isKept = true;
  }

  close(): void {
    if (current === this) current = undefined;
    this.#stopFollowing();
    this.#window?.close();
    this.#window = undefined;
    if (this.#isKept) forgetUnsavedEvent();
  }

  /**
   * Closes the editor. Changes to an existing event are saved. A new event is discarded, and so are changes that
   * couldn't be saved, but both can be restored.
   */
  async cancel(): Promise<void> {
    const [draft, opened] = [this.#draft.value, this.#opened];
    if (!draft || !opened || this.#isNoted || !this.#isUnsaved(draft, opened)) this.close();
    else if (this.#event && this.#refused !== draftText(draft)) await this.#save();
    else {
      this.close();
      const reopen = () => startEditor(this.#store, this.#event).edit(draft, opened);
      actionToast('Discarded', 'Undo', reopen);
    }
  }

  async #save(): Promise<void> {
    const [store, draft, opened] = [this.#store, this.#draft.value, this.#opened];
    if (this.#isSaving.value || !draft || !opened) return;
    this.#isSaving.value = true;
    this.#message.value = '';
    let saved: Awaited<ReturnType<typeof saveDraft>>;
    try {
      await this.#catchUp(draft, opened);
      saved = await saveDraft(store, draft, opened, () => {
        this.#isNoted = true;
        if (this.#isKept) forgetUnsavedEvent();
      });
    } catch (error) {
      this.#message.value = googleErrorText(error);
      this.#refused = draftText(draft);
      // The window can be closed before the changes have arrived.
      if (!this.#window) {
        showCalendarProblem(`“${draft.form.title}”: ${googleErrorText(error)}`);
        returnUnsavedEvent(store, { event: this.#event, draft, opened });
      }
    }
    this.#isNoted = false;
    this.#isSaving.value = false;
    if (!saved) return;
    this.close();
    const { title, startDate } = draft.form;
    const stay = this.#event && stayAtEvent(`event:${this.#event.id}`, title.trim());
    for (const id of new Set([draft.calendarId, opened.calendarId])) await afterWrite(store, id, saved.moved);
    stay?.(startDate);
  }

  #draw(): Child {
    const draft = this.#draft.value;
    if (!draft) return this.#drawWaiting();
    const fields = makeDiv('tw-fields', eventFields(this.#fieldsView(draft)));
    const [store, event] = [this.#store, this.#event];
    const names = event && mentionNames(store, 'event', event.id);
    const body = event
      ? renderThreadTabs([fields], () => threadAccess(store, 'event', event.id, names), {
          names: names ?? [],
          history: isLocalCalendarId(event.sourceId),
        })
      : makeDiv('tw-side-in', fields);
    // The foot is a part of its own, so that messages appear immediately even while the person is typing in a field
    // above.
    return [this.#head(draft), body, part('foot', () => this.#foot()), this.#calendarLink(draft)];
  }

  #drawWaiting(): Child {
    const failure = this.#message.value;
    return makeDiv(
      'ev-waiting',
      failure ? buildElement('p', { role: 'alert' }, failure) : 'Loading…',
      failure && makeButton('mini-btn', () => this.close(), 'Close'),
    );
  }

  #fieldsView(draft: EventDraft): EventFieldsView {
    const set = (changes: Partial<EventDraft>) => void Object.assign(draft, changes);
    return {
      store: this.#store,
      draft,
      event: this.#event,
      note: (changes) => void Object.assign(draft.form, changes),
      change: (changes) => set({ form: { ...draft.form, ...changes } }),
      set,
      leaveFor: async (open) => {
        await this.cancel();
        if (current !== this) open();
      },
    };
  }

  #head(draft: EventDraft): HTMLElement {
    const title = buildElement('input', {
      class: 'ev-title',
      type: 'text',
      placeholder: 'Add title',
      'aria-label': 'Title',
      autocomplete: 'off',
      value: draft.form.title,
      onInput: () => {
        draft.form.title = title.value;
      },
      onKeyDown: (event) => {
        if (event.key !== 'Enter' || event.isComposing) return;
        event.preventDefault();
        void this.#save();
      },
    });
    const close = makeButton('icon-btn tw-x', () => void this.cancel(), '×');
    close.title = close.ariaLabel = 'Close';
    return makeDiv(
      'ev-head',
      makeDiv('ev-head-acts', buildElement('h2', null, this.#title), this.#pin(), close),
      title,
    );
  }

  /** The Priority Pin of an existing event. */
  #pin(): Child {
    const [store, event] = [this.#store, this.#event];
    if (!event) return null;
    const isPinned = isEventPinned(store.data, event);
    return priorityPinToggle(isPinned, () => store.setEventPinned(event.id, !isPinned));
  }

  #calendarLink({ stored }: EventDraft): Child {
    const page = safeLink(stored?.htmlLink);
    return (
      page &&
      buildElement(
        'a',
        { class: 'ev-link ev-page', href: page, target: '_blank', rel: 'noopener' },
        'Open in Google Calendar',
      )
    );
  }

  #foot(): HTMLElement {
    const [store, event] = [this.#store, this.#event];
    const remove = async () => {
      if (event && (await deleteEventWithUndo(store, event))) this.close();
    };
    const save = makeButton(
      'mini-btn is-main tw-save',
      () => void this.#save(),
      this.#isSaving.value ? 'Saving…' : 'Save',
    );
    save.disabled = this.#isSaving.value;
    return makeDiv(
      'tw-foot',
      event && [
        makeButton('mini-btn tw-delete', remove, 'Delete'),
        hideChoices(store, event, () => void this.cancel()).map(({ label, run }) =>
          makeButton('mini-btn', run, label),
        ),
      ],
      buildElement('p', { class: 'ev-error', role: 'alert' }, this.#message.value),
      save,
    );
  }
}

function startEditor(store: PlanStore, event: CalendarEvent | undefined): EventEditor {
  closeEventEditor();
  current = new EventEditor(store, event);
  return current;
}

/** Closes the open event editor. */
export function closeEventEditor(): void {
  void current?.cancel();
}

/** Opens the editor for a new or existing event. If another one is open, it is closed first. */
export function openEventEditor(store: PlanStore, options: EventEditorOptions): void {
  const { event, seed = {} } = options;
  const editor = startEditor(store, event);
  if (event) void editor.load(event);
  else editor.edit(newDraft(store, seed));
}

/** Offers to restore an event that couldn't be saved after its window was closed. It is kept until then. */
export function returnUnsavedEvent(store: PlanStore, unsaved: UnsavedEvent): void {
  keepUnsavedEvent(unsaved);
  offerUnsavedEvent(store);
}

/** Offers to restore the event that was being edited when the application was closed. */
export function offerUnsavedEvent(store: PlanStore): void {
  const unsaved = unsavedEvent();
  if (!unsaved) return;
  const { event, draft, opened } = unsaved;
  const title = draft.form.title.trim();
  const open = () => {
    forgetUnsavedEvent();
    startEditor(store, event).edit(draft, opened);
  };
  choicesToast(
    title ? `“${title}” was not saved` : 'An event was not saved',
    [
      { label: 'Open', run: open },
      { label: 'Discard', run: forgetUnsavedEvent },
    ],
    Number.POSITIVE_INFINITY,
    () => afterNextToast(() => offerUnsavedEvent(store)),
  );
}
