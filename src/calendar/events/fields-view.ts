import { recordById } from '#foundation/records.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { smallCheckbox } from '#foundation/ui/fields.ts';
import { calendarSources } from '#plan/calendar/calendar-sources.ts';
import type { EventDraft } from '#plan/calendar/event-draft.ts';
import type { EventForm } from '#plan/calendar/event-form.ts';
import type { CalendarEvent, CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the fields of the event editor get. */
export interface EventFieldsView {
  readonly store: PlanStore;
  readonly draft: EventDraft;
  /** The event as it is in the plan. Undefined for a new one. */
  readonly event: CalendarEvent | undefined;
  /** Stores changes of the form without redrawing. For fields that already show them. */
  note(changes: Partial<EventForm>): void;
  /** Changes the form and redraws the fields. */
  change(changes: Partial<EventForm>): void;
  /** Changes other fields of the draft and redraws. */
  set(changes: Partial<EventDraft>): void;
  /** Closes the editor, which saves changes, and then opens something else. */
  leaveFor(open: () => void): void;
}

/** A checkbox with its label beside it. */
export function namedCheck(label: string, on: boolean, onChange: (on: boolean) => void): HTMLLabelElement {
  const box = smallCheckbox(on, label);
  box.addEventListener('change', () => onChange(box.checked));
  return buildElement('label', { class: 'ev-check' }, box, label);
}

/** The calendar of a draft. Undefined if the plan doesn't know it. */
export function calendarOf({ store, draft }: EventFieldsView): CalendarSource | undefined {
  return recordById(calendarSources(store.data), draft.calendarId);
}
