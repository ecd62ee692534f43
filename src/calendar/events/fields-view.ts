import { recordById } from '#foundation/records.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { smallCheckbox } from '#foundation/ui/fields.ts';
import { calendarSources } from '#plan/calendar/calendar-sources.ts';
import type { EventDraft } from '#plan/calendar/event-draft.ts';
import type { EventForm } from '#plan/calendar/event-form.ts';
import type { CalendarEvent, CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the fields of the event editor work on. */
export interface EventFieldsView {
  readonly store: PlanStore;
  readonly draft: EventDraft;
  /** The event as the plan holds it; none for a new one. */
  readonly event: CalendarEvent | undefined;
  /** Takes what is being typed, without drawing anything. */
  note(changes: Partial<EventForm>): void;
  /** Takes changes, which the fields follow. */
  change(changes: Partial<EventForm>): void;
  /** Takes changes of the event that its form does not hold. */
  set(changes: Partial<EventDraft>): void;
  /** Closes the editor, which saves what was changed, and goes on. */
  leaveFor(open: () => void): void;
}

/** A choice that is on or off, with its name beside it. */
export function namedCheck(label: string, on: boolean, onChange: (on: boolean) => void): HTMLLabelElement {
  const box = smallCheckbox(on, label);
  box.addEventListener('change', () => onChange(box.checked));
  return buildElement('label', { class: 'ev-check' }, box, label);
}

/** The calendar of a draft, if the plan knows it. */
export function calendarOf({ store, draft }: EventFieldsView): CalendarSource | undefined {
  return recordById(calendarSources(store.data), draft.calendarId);
}
