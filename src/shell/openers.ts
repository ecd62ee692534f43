import type { BoardRef, ClockTime, DayKey } from '#foundation/basic-types.ts';
import type { EventSeed } from '#plan/calendar/event-form.ts';
import type { CalendarEvent, TimeBlock } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { ShellHooks } from './hooks.ts';
import type { HeaderBarOptions } from './page-builders.ts';

/** What the Create sheet can make. */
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

/** How the Create sheet opens. */
export interface NewItemOptions {
  kind: CreateKind;
  /** The kind is only the likeliest one: a text that was kept from last time may bring its own. */
  anyKind?: boolean;
  /** A letter has opened it: the one typed after the line may open the next, and does not belong to it. */
  byLetter?: boolean;
  /** The kinds offered first. */
  order?: readonly CreateKind[];
  title?: string;
  /** A time on the calendar for an event or a task. */
  slot?: { date: DayKey; start?: ClockTime; allDay?: boolean; lengthMin?: number };
  /** The board of the page that it opens from. */
  board?: BoardRef | undefined;
  pillarId?: string;
  goalId?: string;
  tag?: string;
  /** The day of a new task or event; null for none of a task, for which otherwise the list decides. */
  day?: DayKey | null;
  /** The note that a task is made from. */
  fromNote?: string;
  /** Makes the record itself from the title. */
  make?: (title: string) => void;
  /** The point near which it opens on wide screens, or the left edge of something that it is not to cover. */
  anchor?: { x: number; y: number; width?: number };
  toast: ShellHooks['toast'];
  go?: ShellHooks['go'];
  /** Shows the sidebar's panel for a new link. */
  openLinks?: () => void;
  /** Told what a new event is called and when it would be, whenever that changes. */
  onTyped?: (
    title: string,
    time: { day: DayKey; allDay: boolean; start: ClockTime; minutes: number },
  ) => void;
  /** Told whether it has made something. */
  onClose?: (hasAdded: boolean) => void;
}

/** How the sheet for help and feedback opens. */
export interface FeedbackOptions {
  /** The signed-in address, or an empty text. */
  email: string;
  token: () => Promise<string | null | undefined>;
  /** Whether answers stand beside the form. */
  help: boolean;
  /** Opens the guide for beginners. */
  guide: () => void;
}

/**
 * Screens that open from anywhere in the application. The room that has one registers it at start; callers need not
 * import it, and so no room stands above another.
 */
export interface Openers {
  /** The Create sheet. */
  openNew(store: PlanStore, options: NewItemOptions): void;
  openTaskWindow(store: PlanStore, taskId: string, options?: { isNew?: boolean }): void;
  openHabitWindow(store: PlanStore, habitId: string, options?: { isNew?: boolean }): void;
  /** The settings of a page, at one of their panes if asked for. */
  openPageSettings(options: HeaderBarOptions, pane?: string): void;
  openGoalPopover(store: PlanStore, goalId: string, anchor?: HTMLElement): void;
  /** The editor of a dedicated zone, or of a new one that begins as the seed says. */
  openZoneEditor(
    store: PlanStore,
    options: {
      block?: TimeBlock;
      seed?: Pick<TimeBlock, 'date' | 'start' | 'end' | 'name' | 'boardIds'>;
    },
  ): void;
  /** The editor of an event, or of a new one that begins as the seed says. */
  openEventEditor(store: PlanStore, options: { event?: CalendarEvent; seed?: EventSeed }): void;
  /** What there is to know of an event, beside the element that was pressed. */
  openEventPopover(store: PlanStore, event: CalendarEvent, options: { el: HTMLElement }): void;
  /** Deletes an event after the questions that belong to it, and lets the person take that back. */
  deleteEventWithUndo(store: PlanStore, event: CalendarEvent): void;
  openNote(store: PlanStore, noteId: string, anchor?: HTMLElement, options?: { large?: boolean }): void;
  /** Draws a sketch; keeping one that is not empty makes a note of it, whose id is told. */
  newSketchNote(store: PlanStore, done: (noteId: string | undefined) => void): void;
  openFeedbackSheet(options: FeedbackOptions): void;
  /** The calendar shows this day next. */
  setCalendarCursor(day: DayKey): void;
  /** The page for a new list begins with this name next. */
  presetNewListName(name: string): void;
  /** The settings of this home-screen widget open next. */
  setOpenWidget(widget: number): void;
  /** Global Settings show this setting next, given by the id under which it was found. */
  seekSetting(id: string): void;
  /** The notebook opens at this page next. */
  presetNotebookPage(notebookId: string, sectionId: string, pageId: string): void;
}

const openers: Partial<Openers> = {};

/** Registers screens that others open. */
export function registerOpeners(added: Partial<Openers>): void {
  Object.assign(openers, added);
}

/** Whether there is such a screen: what would open it is not shown otherwise. */
export function canOpen(name: keyof Openers): boolean {
  return openers[name] !== undefined;
}

/** Opens a screen of another room, and tells whether there is one. */
export function openScreen<Name extends keyof Openers>(
  name: Name,
  ...details: Parameters<Openers[Name]>
): boolean {
  const open = openers[name] as ((...details: Parameters<Openers[Name]>) => void) | undefined;
  open?.(...details);
  return open !== undefined;
}
