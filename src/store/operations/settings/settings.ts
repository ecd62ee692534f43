import { currentTimeZone, setClockPrefs } from '#foundation/dates.ts';
import { eventAfterZoneChange } from '#plan/calendar/change-time-zone.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import type { CoachPrefs, PlanSettings, ReminderPrefs } from '#plan/document/settings-types.ts';
import { closedMark, type ShownReminder } from '#plan/reminders/due-reminders.ts';
import type { PlanStore } from '#store/plan-store.ts';

const clockSettings = ['timeZone', 'clock', 'weekStartsOn'] as const;

/** The person's settings. */
export const settingsOperations = {
  updateSettings(this: PlanStore, changes: Changes<PlanSettings>): void {
    const { settings } = this.data;
    const before = currentTimeZone();
    assignChanges(settings, changes);
    if (clockSettings.some((key) => key in changes)) {
      setClockPrefs(settings.timeZone, settings.clock, settings.weekStartsOn);
    }
    const zone = currentTimeZone();
    if (zone !== before) {
      this.data.events = this.data.events.map((event) => eventAfterZoneChange(event, before, zone));
    }
    if (zone !== before) this.followLinkedEvents();
  },

  /** Changes how the Assistant may act and speak. */
  updateCoach(this: PlanStore, changes: Changes<CoachPrefs>): void {
    const coach = { ...this.data.settings.coach };
    assignChanges(coach, changes);
    this.updateSettings({ coach });
  },

  setReminders(this: PlanStore, changes: Partial<ReminderPrefs>): void {
    this.updateSettings({ reminders: { ...reminderDefaults, ...this.data.settings.reminders, ...changes } });
  },

  /** Remembers that a notice was shown, so that it shows once. */
  markNotified(this: PlanStore, key: string): void {
    if (this.data.notified[key]) return;
    this.data.notified[key] = new Date().toISOString();
    this.commitQuiet();
  },

  /** Remembers that a reminder was closed, so that it also disappears from the other devices. */
  closeReminder(this: PlanStore, reminder: ShownReminder): void {
    this.data.notified[closedMark(reminder)] = new Date().toISOString();
  },
};
