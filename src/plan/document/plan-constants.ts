import type { CalendarSource, EventType } from './calendar-types.ts';
import type { CheckInPrefs, HuddlePrefs, LeftoverPrefs, ReminderPrefs } from './settings-types.ts';
import type { Stage, Task } from './task-types.ts';

/** The version to which every loaded, restored or merged plan is brought. */
export const schemaVersion = 26;

/** The workflow statuses of a plan whose person has not made their own. */
export const defaultStages: readonly Readonly<Stage>[] = [
  { id: 'stage-inbox', label: 'Inbox', hue: 220, order: 0 },
  { id: 'stage-waiting', label: 'Waiting', hue: 38, order: 1, means: 'waiting' },
  { id: 'stage-active', label: 'Active', hue: 205, order: 2 },
  { id: 'stage-review', label: 'In review', hue: 275, order: 3 },
  { id: 'stage-done', label: 'Done', hue: 145, order: 4, means: 'done' },
];

/** The fields that link a task to the Google task that mirrors it. */
export const googleTaskFields = [
  'gtaskId',
  'gtaskWas',
  'gtaskList',
  'gtaskSeen',
  'gtaskBase',
] as const satisfies readonly (keyof Task)[];

/** The kinds of note; one without a kind is a reference note. */
export const noteKinds = [
  { id: 'reference', label: 'Reference' },
  { id: 'idea', label: 'Idea' },
  { id: 'followup', label: 'Follow-up' },
] as const;

/** How an event can count against its day. */
export const eventTypeOptions: readonly { id: EventType; label: string; hint: string }[] = [
  {
    id: 'appointment',
    label: 'Appointment',
    hint: 'A fixed commitment. Takes the time it says and cannot be moved.',
  },
  {
    id: 'window',
    label: 'Window',
    hint: 'Time set aside for a kind of work. Yours to fill, and Orvane can plan into it.',
  },
  { id: 'marker', label: 'Marker', hint: 'A label on the day — a birthday, a holiday. Takes no time.' },
];

/** Whether events of a type take time from the day. */
export function takesTime(type: EventType): boolean {
  return type !== 'marker';
}

/** The type that a calendar's events have while nobody has chosen one. */
export function defaultEventType(
  source: Pick<CalendarSource, 'defaultType' | 'consumesCapacity'>,
): EventType {
  return source.defaultType ?? (source.consumesCapacity ? 'appointment' : 'marker');
}

export const reminderDefaults: Readonly<ReminderPrefs> = {
  enabled: false,
  leadMinutes: 10,
  tasks: true,
  recaps: false,
  quietBefore: 7,
  quietAfter: 21,
};

export const huddleDefaults: Readonly<HuddlePrefs> = { horizon: 'today', lastAt: null };

export const leftoverDefaults: Readonly<LeftoverPrefs> = { collapsed: false, snoozedUntil: null };

export const checkInDefaults: Readonly<CheckInPrefs> = {
  enabled: false,
  morning: '07:30',
  midday: null,
  evening: '20:00',
  weekly: '17:00',
  weeklyDay: 0,
};

/** Colours of new spaces, in turn. */
export const spaceHues = [210, 150, 28, 280, 340, 190, 95, 0] as const;

/** The ids of the tasks in a new plan for connecting Google and for getting the Android app. */
export const googleTaskId = 't-start-google';
export const androidTaskId = 't-start-android';

/** The tasks that a new plan starts with. */
export const onboardingTasks: readonly { id: string; title: string; starred: boolean; note: string }[] = [
  {
    id: 't-start-first',
    title: 'Add your first task',
    starred: true,
    note: 'Press + Create (+ at the bottom on a phone), type a title and press Enter. Try: Call mom tomorrow 6pm',
  },
  {
    id: googleTaskId,
    title: 'Connect Google Calendar',
    starred: true,
    note: 'Global Settings › Connections › Google Calendar.',
  },
  {
    id: androidTaskId,
    title: 'Get the Android app',
    starred: false,
    note: 'Global Settings › Mobile app.',
  },
  {
    id: 't-start-pillars',
    title: 'Learn about and create pillars',
    starred: false,
    note: 'Pillars are the big areas of your life: Health, Family, Work. Open Orvane › Pillars.',
  },
];

/** The habit that a new plan starts with, tracked every day. */
export const sampleHabit = {
  id: 'hb-start',
  letter: 'S',
  label: 'Sample Habit - Open Orvane every day',
} as const;

/** The sample task of the demo plan. */
export const sampleTaskId = 't-sample';

/** Ids of the records that a plan holds before the person has made any. */
export const sampleIds: ReadonlySet<string> = new Set([
  sampleTaskId,
  ...onboardingTasks.map((task) => task.id),
  sampleHabit.id,
]);

/** The notebook that every plan has, its section, and that section's two standing pages. */
export const defaultNotepadIds = {
  notebook: 'np-default',
  section: 'ns-default',
  todayPage: 'pg-today-notes',
  weekPage: 'pg-week-notes',
} as const;

/**
 * The standing pages as they are first made. A page that still has this title and text contains nothing of the
 * person's.
 */
export const standingPages: readonly { id: string; title: string; body: string }[] = [
  {
    id: defaultNotepadIds.todayPage,
    title: 'Today',
    body: 'You can arrange this page any way you like. Press Arrange this page, the button at the top right beside the gear.',
  },
  { id: defaultNotepadIds.weekPage, title: 'Week’s Notes', body: '' },
];
