import { reminderDefaults } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type {
  ReminderDevice,
  ReminderGroup,
  ReminderPrefs,
  ReminderRoutes,
} from '#plan/document/settings-types.ts';

/** The groups in which reminders are switched on and off, as the settings show them. */
export const reminderGroups: readonly { id: ReminderGroup; label: string }[] = [
  { id: 'tasks', label: 'Tasks' },
  { id: 'habits', label: 'Habits' },
  { id: 'events', label: 'Events' },
  { id: 'plan', label: 'Plan reminders' },
  { id: 'assistant', label: 'Assistant check-ins' },
];

/** The devices on which reminders can show. */
export const reminderDevices: readonly { id: ReminderDevice; label: string }[] = [
  { id: 'phone', label: 'Phone' },
  { id: 'watch', label: 'Watch' },
  { id: 'computer', label: 'Computer' },
];

/** The person's reminder settings, with defaults for those that they have not set. */
export function reminderSettings(plan: PlanDocument): ReminderPrefs {
  return { ...reminderDefaults, ...plan.settings.reminders };
}

/**
 * Whether a minute of the day is in the quiet night. The night begins after its hour, so a reminder at exactly that
 * hour still rings. A night from midnight or later ends on the same day, and one that ends as it begins is none.
 */
export function isQuietMinute(
  minute: number,
  { quietBefore, quietAfter }: Pick<ReminderPrefs, 'quietBefore' | 'quietAfter'>,
): boolean {
  const [isBeforeEnd, isAfterStart] = [minute < quietBefore * 60, minute > quietAfter * 60];
  return quietAfter > quietBefore ? isBeforeEnd || isAfterStart : isBeforeEnd && isAfterStart;
}

/**
 * The minute at which something is announced. If the early announcement would fall into the quiet night, but the thing
 * itself does not, it is announced when the night ends.
 */
export function reminderFireMinute(
  minute: number,
  prefs: Pick<ReminderPrefs, 'leadMinutes' | 'quietBefore' | 'quietAfter'>,
): number {
  const early = Math.max(0, minute - prefs.leadMinutes);
  const quietEnds = prefs.quietBefore * 60;
  return early < quietEnds && minute >= quietEnds && isQuietMinute(early, prefs) ? quietEnds : early;
}

const groupOfKind: Readonly<Record<string, ReminderGroup>> = {
  habit: 'habits',
  event: 'events',
  plan: 'plan',
  recap: 'plan',
  followup: 'assistant',
  checkin: 'assistant',
};

/** The group to which a kind of reminder belongs. */
export function reminderGroupOf(kind: string): ReminderGroup {
  return groupOfKind[kind] ?? 'tasks';
}

/** Whether a group is switched on for a device. */
export function reminderOnDevice(plan: PlanDocument, group: ReminderGroup, device: ReminderDevice): boolean {
  return plan.settings.reminders?.where?.[group]?.[device] !== false;
}

/** Whether a kind of reminder may show on a device; the watch gets only what the phone gets. */
export function reminderAllowedOn(plan: PlanDocument, kind: string, device: ReminderDevice): boolean {
  const group = reminderGroupOf(kind);
  return (
    reminderOnDevice(plan, group, device) && (device !== 'watch' || reminderOnDevice(plan, group, 'phone'))
  );
}

/** Where an alarm for a kind of reminder appears: on phone and watch, on the phone, or nowhere (null). */
export function nativeAlarmRoute(plan: PlanDocument, kind: string): 'both' | 'phone' | null {
  if (!reminderAllowedOn(plan, kind, 'phone')) return null;
  return reminderAllowedOn(plan, kind, 'watch') ? 'both' : 'phone';
}

/** The settings that tell which reminders show on which device, after changing one of them. */
export function withReminderRoute(
  routes: ReminderRoutes | undefined,
  group: ReminderGroup,
  device: ReminderDevice,
  on: boolean,
): ReminderRoutes {
  return { ...routes, [group]: { ...routes?.[group], [device]: on } };
}
