import { deviceTimeZone } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { emptyPlan } from '#plan/document/empty-plan.ts';
import { migrationId } from '#plan/document/ids.ts';
import {
  checkInDefaults,
  huddleDefaults,
  leftoverDefaults,
  reminderDefaults,
} from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { withoutAbsent } from '#plan/document/record-fields.ts';
import type { RecapStep } from '#plan/document/review-types.ts';
import { linkedRecordName } from '#plan/navigation/link-targets.ts';
import { defaultRecaps } from '#plan/planning/recaps.ts';
import { daysOfMissed } from '#plan/reminders/missed-reminders.ts';
import { notifiedOfDay } from '#plan/reminders/reminder-rules.ts';

/** Gives a plan the reviews and settings that readers and the steps of the upgrade rely on. */
export function fillPlan(plan: PlanDocument): void {
  plan.recaps ??= defaultRecaps(migrationId);
  // What was shown was not missed.
  const { notified } = plan;
  plan.notified = Object.assign({}, ...daysOfMissed().map((day) => notifiedOfDay(notified, day)));
  plan.settings = {
    ...emptyPlan().settings,
    reminders: { ...reminderDefaults },
    leftovers: { ...leftoverDefaults },
    huddle: { ...huddleDefaults },
    checkIns: { ...checkInDefaults },
    // Null is a choice: the zone then follows the device.
    timeZone: deviceTimeZone(),
    hiddenViews: [],
    ...withoutAbsent(plan.settings ?? {}),
  };
}

/** The built-in daily review once had no hour. */
export function giveDailyCloseItsHour(plan: PlanDocument): void {
  for (const recap of plan.recaps) {
    if (recap.cadence === 'daily' && recap.name === 'Daily close') recap.hourOfDay ??= 18;
  }
}

const laterSections: readonly Pick<RecapStep, 'scope' | 'staleDays' | 'limit'>[] = [
  { scope: 'goals', staleDays: 21, limit: 3 },
  { scope: 'pillars', staleDays: 28, limit: 2 },
];

/** The built-in weekly review once had fewer sections. */
export function completeWeeklyReset(plan: PlanDocument): void {
  for (const { cadence, name, steps } of plan.recaps) {
    if (cadence !== 'weekly' || name !== 'Weekly reset') continue;
    for (const section of laterSections) {
      if (steps.some(({ scope }) => scope === section.scope)) continue;
      const order = Math.max(0, ...steps.map((step) => step.order)) + 1;
      steps.push({ id: migrationId('rs'), ...section, enabled: true, order });
    }
  }
}

/** Removes the links of the sidebar whose record is gone, and takes the others out of folders that are. */
export function mendShortcuts(plan: PlanDocument): void {
  plan.shortcuts = plan.shortcuts.filter(
    ({ targetType, targetId }) =>
      targetType === 'view' ||
      targetType === 'link' ||
      linkedRecordName(plan, targetType, targetId) !== undefined,
  );
  for (const shortcut of plan.shortcuts) {
    if (!recordById(plan.shortcutFolders, shortcut.folderId)) shortcut.folderId = null;
  }
}

/** Of several events with one id, only the last is good. */
export function dropRepeatedEvents(plan: PlanDocument): void {
  const { events } = plan;
  const last = new Map(events.map((event) => [event.id, event]));
  if (last.size < events.length) plan.events = events.filter((event) => last.get(event.id) === event);
}
