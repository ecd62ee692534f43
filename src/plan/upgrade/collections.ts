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
import { lastingMarks } from '#plan/reminders/due-reminders.ts';

/** Adds the reviews and settings that must exist before the plan is read or upgraded further. */
export function fillPlan(plan: PlanDocument): void {
  plan.recaps ??= defaultRecaps(migrationId);
  plan.notified = lastingMarks(plan);
  plan.settings = {
    ...emptyPlan().settings,
    reminders: { ...reminderDefaults },
    leftovers: { ...leftoverDefaults },
    huddle: { ...huddleDefaults },
    checkIns: { ...checkInDefaults },
    hiddenViews: [],
    ...withoutAbsent(plan.settings ?? {}),
  };
  // Events are stored at the hours of one zone, so devices in different places need the same one.
  plan.settings.timeZone ||= deviceTimeZone();
}

/** Gives the built-in daily review an hour, which it once did not have. */
export function giveDailyCloseItsHour(plan: PlanDocument): void {
  for (const recap of plan.recaps) {
    if (recap.cadence === 'daily' && recap.name === 'Daily close') recap.hourOfDay ??= 18;
  }
}

const laterSections: readonly Pick<RecapStep, 'scope' | 'staleDays' | 'limit'>[] = [
  { scope: 'goals', staleDays: 21, limit: 3 },
  { scope: 'pillars', staleDays: 28, limit: 2 },
];

/** Adds the sections that the built-in weekly review once did not have. */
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

/** Removes what undoing once wrote among the times of reviews. */
export function dropTimesOfUndoing({ reviewedAt }: PlanDocument): void {
  for (const key of Object.keys(reviewedAt)) if (key.includes('@')) delete reviewedAt[key];
}

/** Removes sidebar links whose record is gone, and takes the other links out of folders that are gone. */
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

/** Removes events with a repeated id. Only the last event with an id is valid. */
export function dropRepeatedEvents(plan: PlanDocument): void {
  const { events } = plan;
  const last = new Map(events.map((event) => [event.id, event]));
  if (last.size < events.length) plan.events = events.filter((event) => last.get(event.id) === event);
}
