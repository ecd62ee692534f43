import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import type { EventDraft } from '#plan/calendar/event-draft.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { draftOwner } from '#tasks/capture/drafts.ts';

const key = 'orvane.event.draft';

/** An event as it stood in its editor when the application was left. */
export interface UnsavedEvent {
  /** None for a new one. */
  event?: CalendarEvent | undefined;
  draft: EventDraft;
  opened: EventDraft;
}

/** Keeps what was changed of an event and not saved: the application may end while nobody looks at it. */
export function keepUnsavedEvent(unsaved: UnsavedEvent): void {
  writeStoredJson(key, { ...unsaved, owner: draftOwner() });
}

/** The event that was left unsaved last time, if the plan is the same. */
export function unsavedEvent(): UnsavedEvent | undefined {
  const stored = readStoredJson<UnsavedEvent & { owner?: string }>(key);
  return stored?.draft && stored.opened && stored.owner === draftOwner() ? stored : undefined;
}

export function forgetUnsavedEvent(): void {
  removeStoredKey(key);
}
