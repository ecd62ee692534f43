import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import type { EventDraft } from '#plan/calendar/event-draft.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { draftOwner } from '#tasks/capture/drafts.ts';

const key = 'orvane.event.draft';

/** An event that was being edited when the application was closed. */
export interface UnsavedEvent {
  /** Undefined for a new event. */
  event?: CalendarEvent | undefined;
  draft: EventDraft;
  opened: EventDraft;
}

/**
 * Stores the unsaved changes of an event on the device, because the browser may close the application while it is
 * hidden.
 */
export function keepUnsavedEvent(unsaved: UnsavedEvent): void {
  writeStoredJson(key, { ...unsaved, owner: draftOwner() });
}

/** The event that was left unsaved last time. Undefined if there is none, or if it belongs to another plan. */
export function unsavedEvent(): UnsavedEvent | undefined {
  const stored = readStoredJson<UnsavedEvent & { owner?: string }>(key);
  return stored?.draft && stored.opened && stored.owner === draftOwner() ? stored : undefined;
}

export function forgetUnsavedEvent(): void {
  removeStoredKey(key);
}
