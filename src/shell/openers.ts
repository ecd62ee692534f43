import type { BoardRef, ClockTime, DayKey } from '#foundation/basic-types.ts';
import type { EventSeed } from '#plan/calendar/event-form.ts';
import type { CalendarEvent, TimeBlock } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { ShellHooks } from './hooks.ts';
import type { HeaderBarOptions } from './page-builders.ts';

/** The kinds of items that the Create sheet can create. */
export type CreateKind =
  | 'task'
  | 'habit'
  | 'note'
  | 'event'
  | 'zone'
  | 'goal'
  | 'pillar'
  | 'list'
  | 'view'
  | 'folder'
  | 'notebook'
  | 'link';

/** Options for the Create sheet. */
export interface NewItemOptions {
  kind: CreateKind;
  /** Whether the kind is only a guess. A draft from last time may then have its own kind. */
  anyKind?: boolean;
  /** The kinds that are offered first. */
  order?: readonly CreateKind[];
  title?: string;
  /** A time on the calendar for a new event or task. */
  slot?: { date: DayKey; start?: ClockTime; allDay?: boolean; lengthMin?: number };
  /** The board of the current page. */
  board?: BoardRef | undefined;
  pillarId?: string;
  goalId?: string;
  /** The list that a new event belongs to. */
  eventListId?: string | undefined;
  tag?: string;
  /** The day of a new task or event. Null creates a task without a date. Without this, the list decides. */
  day?: DayKey | null;
  /** The id of the note from which a task is created. */
  fromNote?: string;
  /** Replaces the usual creation. It gets the title. */
  make?: (title: string) => void;
  /** On a wide screen, the point near which the sheet opens, or the left edge of an element that it must not cover. */
  anchor?: { x: number; y: number; width?: number };
  toast: ShellHooks['toast'];
  go?: ShellHooks['go'];
  /** Opens the panel for a new link in the sidebar. */
  openLinks?: () => void;
  /** Called whenever the title or time of a new event changes. */
  onTyped?: (
    title: string,
    time: { day: DayKey; allDay: boolean; start: ClockTime; minutes: number },
  ) => void;
  /** Called when the sheet closes, with whether something was added. */
  onClose?: (hasAdded: boolean) => void;
}

/** Options for the sheet with help and feedback. */
export interface FeedbackOptions {
  /** The address of the signed-in person. Empty if nobody is signed in. */
  email: string;
  token: () => Promise<string | null | undefined>;
  /** Whether the sheet also shows help articles. */
  help: boolean;
  /** Opens the guide for beginners. */
  guide: () => void;
}

/**
 * Screens that can be opened from anywhere. Callers don't import them, so no room depends on a room above it:
 * `rooms.ts` registers them all at the start.
 */
export interface Openers {
  openNew(store: PlanStore, options: NewItemOptions): void;
  openTaskWindow(store: PlanStore, taskId: string, options?: { isNew?: boolean }): void;
  /** Opens the window of a task that others share. Its page has to be drawn. */
  openSharedTask(shareId: string, taskId: string): void;
  openHabitWindow(store: PlanStore, habitId: string, options?: { isNew?: boolean }): void;
  /** Opens the settings of a page, optionally at one of their panes. */
  openPageSettings(options: HeaderBarOptions, pane?: string): void;
  openGoalPopover(store: PlanStore, goalId: string, anchor?: HTMLElement): void;
  /** Opens the editor of a dedicated zone, or of a new one that starts with the values in `seed`. */
  openZoneEditor(
    store: PlanStore,
    options: {
      block?: TimeBlock;
      seed?: Pick<TimeBlock, 'date' | 'start' | 'end' | 'name' | 'boardIds'>;
    },
  ): void;
  /** Opens the editor of an event, or of a new one that starts with the values in `seed`. */
  openEventEditor(store: PlanStore, options: { event?: CalendarEvent; seed?: EventSeed }): void;
  /** Opens the details of an event beside the pressed element. */
  openEventPopover(store: PlanStore, event: CalendarEvent, options: { el: HTMLElement }): void;
  /** Deletes an event after the necessary questions, and shows a toast with Undo. */
  deleteEventWithUndo(store: PlanStore, event: CalendarEvent): void;
  openNote(store: PlanStore, noteId: string, anchor?: HTMLElement, options?: { large?: boolean }): void;
  /** Opens the editor for a new sketch. `done` gets the id of the new note, or undefined if the sketch is empty. */
  newSketchNote(store: PlanStore, done: (noteId: string | undefined) => void): void;
  openFeedbackSheet(options: FeedbackOptions): void;
  /** Makes the calendar show a day when it opens. */
  setCalendarCursor(day: DayKey): void;
  /** Sets the initial name on the page for a new list. */
  presetNewListName(name: string): void;
  /** Makes the settings open at a home-screen widget. */
  setOpenWidget(widget: number): void;
  /** Makes a notebook open at a page. */
  presetNotebookPage(notebookId: string, sectionId: string, pageId: string): void;
}

const openers = {} as Openers;

/** Registers screens that others open. */
export function registerOpeners(added: Partial<Openers>): void {
  Object.assign(openers, added);
}

/** Opens a screen of another room. */
export function openScreen<Name extends keyof Openers>(
  name: Name,
  ...details: Parameters<Openers[Name]>
): void {
  const open = openers[name] as (...details: Parameters<Openers[Name]>) => void;
  open(...details);
}
