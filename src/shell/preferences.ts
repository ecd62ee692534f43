import { setClockPrefs } from '#foundation/dates.ts';
import { surroundings } from '#foundation/reads.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import { themeForNow } from '#plan/settings/themes.ts';
import { applyDayTimes } from '#plan/tasks/day-times.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyAppIcon, applyTheme } from './themes.ts';

const themeCheckMs = 60_000;

let clockInUse: string | undefined;
let themeInUse: string | undefined;
let iconInUse: string | undefined;

/**
 * Puts into effect what the settings say about the clock, the times of day, the colours and the icon. They may have
 * come from another device since the last drawing.
 */
export function applyPreferences(settings: PlanSettings): void {
  const { timeZone, clock, weekStartsOn, appIcon = '' } = settings;
  const chosenClock = JSON.stringify([timeZone, clock, weekStartsOn]);
  if (chosenClock !== clockInUse) setClockPrefs(timeZone, clock, weekStartsOn);
  clockInUse = chosenClock;
  applyDayTimes(settings);
  if (isThemeDue(settings)) themeInUse = applyTheme(themeForNow(settings)).id;
  if (appIcon !== iconInUse) applyAppIcon(appIcon);
  iconInUse = appIcon;
}

/** Changes the colours when the hour of the day's or the night's has come. */
export function followThemeHours(store: Pick<PlanStore, 'data'>): void {
  setInterval(() => {
    const { settings } = store.data;
    if (settings.themeAuto?.on && isThemeDue(settings)) surroundings.note();
  }, themeCheckMs);
}

/** Whether the theme that the settings ask for by now is another than they last did. */
function isThemeDue(settings: PlanSettings): boolean {
  return themeForNow(settings) !== themeInUse;
}
