import { setClockPrefs } from '#foundation/dates.ts';
import { surroundings } from '#foundation/signals.ts';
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
 * Applies the settings for the clock, the times of day, the theme and the icon. They may have been changed on another
 * device since the last redraw.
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

/** Switches between the themes for day and night at the chosen times. */
export function followThemeHours(store: Pick<PlanStore, 'data'>): void {
  setInterval(() => {
    const { settings } = store.data;
    if (settings.themeAuto?.on && isThemeDue(settings)) surroundings.note();
  }, themeCheckMs);
}

/** Whether the theme for the current time differs from the one in use. */
function isThemeDue(settings: PlanSettings): boolean {
  return themeForNow(settings) !== themeInUse;
}
