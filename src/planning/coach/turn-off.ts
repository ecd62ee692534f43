import { todayKey } from '#foundation/dates.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import type { PlanningContext } from '#planning/planning-context.ts';

function turnOff({ store }: PlanningContext, said: string, changes: Changes<PlanSettings>): void {
  changeWithUndo(store, said, () => store.batch(said, () => store.updateSettings(changes)));
}

/** Hides a suggestion for the rest of the day. */
export function putOffSuggestion(context: PlanningContext, id: string): void {
  const today = todayKey();
  const all = Object.entries(context.store.data.settings.coachSnooze ?? {});
  const coachSnooze = { ...Object.fromEntries(all.filter(([, day]) => day >= today)), [id]: today };
  turnOff(context, 'Hidden until tomorrow', { coachSnooze });
}

/** Turns off a kind of suggestion until the person turns it on again in Global Settings. */
export function neverSuggest(context: PlanningContext, kind: string): void {
  const never = new Set(context.store.data.settings.coachNever).add(kind);
  turnOff(context, 'Assistant won’t suggest that again', { coachNever: [...never] });
}
