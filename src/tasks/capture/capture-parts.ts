import { remembered } from '#foundation/reads.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { AttachmentTarget } from '#tasks/task-parts.ts';

/** What the Create sheet uses of other rooms. It offers each thing once its room has given it. */
export interface CaptureParts {
  /** Stores pictures and PDF files with an item. */
  attachFiles(store: PlanStore, target: AttachmentTarget, files: readonly File[]): Promise<unknown>;
  /** Makes the editor of a text, which begins as `html` and is kept by its key. */
  createRichEditor(options: {
    key: string;
    html: string;
    save: (html: string, text: string) => void;
    placeholder: string;
    alwaysTools: boolean;
    compactTools: boolean;
    oneLine: boolean;
  }): HTMLElement;
  /** Saves what the editor of a key has not told yet. */
  flushRichSave(key: string): void;
  /** Opens the editor of sketches on a draft, and gives what is drawn to `keep` time and again: nothing when that is empty. */
  openSketchEditor(
    store: PlanStore,
    draft: Sketch | undefined,
    keep: (sketch: Sketch | undefined) => void,
  ): void;
  sketchPreview(sketch: Sketch): HTMLElement;
  /** Makes an event in a calendar of the person's Google account; what fails says why. */
  createEvent(
    store: PlanStore,
    calendarId: string,
    event: Pick<CalendarEvent, 'title' | 'date' | 'start' | 'end' | 'pillarId' | 'pillarIds' | 'reminders'> &
      Pick<EventFields, 'newId'>,
  ): Promise<{ id: string }>;
  /** Brings the calendars up to date after one was written to. */
  afterWrite(store: PlanStore, calendarId: string): unknown;
}

/** What has been given so far. */
export const captureParts = remembered<Partial<CaptureParts>>({});

/** Gives the Create sheet what it uses of another room. */
export function registerCaptureParts(parts: Partial<CaptureParts>): void {
  Object.assign(captureParts, parts);
}
