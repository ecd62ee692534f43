import type { EventFields } from '#plan/calendar/google-event-body.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { AttachmentTarget } from '#tasks/task-parts.ts';

/** Functions of other rooms that the Create sheet uses. Those for Google are absent if the build can't reach it. */
export interface CaptureParts {
  /** Stores pictures and PDF files as attachments of an item. */
  attachFiles(store: PlanStore, target: AttachmentTarget, files: readonly File[]): Promise<unknown>;
  /** Creates a rich-text editor that starts with `html`. The key identifies its draft. */
  createRichEditor(options: {
    key: string;
    html: string;
    save: (html: string, text: string) => void;
    placeholder: string;
    alwaysTools: boolean;
    compactTools: boolean;
    oneLine: boolean;
  }): HTMLElement;
  /** Saves the latest changes of the editor with a key. */
  flushRichSave(key: string): void;
  /**
   * Opens the sketch editor with a draft. `keep` is called repeatedly with the current sketch, or undefined if it is
   * empty.
   */
  openSketchEditor(
    store: PlanStore,
    draft: Sketch | undefined,
    keep: (sketch: Sketch | undefined) => void,
  ): void;
  sketchPreview(sketch: Sketch): HTMLElement;
  /** Creates an event in a calendar of the person's Google account. If that fails, the error says why. */
  createEvent?(
    store: PlanStore,
    calendarId: string,
    event: Pick<CalendarEvent, 'title' | 'date' | 'start' | 'end' | 'pillarId' | 'pillarIds' | 'reminders'> &
      Pick<EventFields, 'newId' | 'boardId' | 'description'>,
  ): Promise<{ id: string }>;
  /** Syncs the calendars after a change to one of them. */
  afterWrite?(store: PlanStore, calendarId: string): unknown;
}

/** The registered functions. */
export const captureParts = {} as CaptureParts;

export function registerCaptureParts(parts: Partial<CaptureParts>): void {
  Object.assign(captureParts, parts);
}
