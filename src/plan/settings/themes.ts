import type { AutoThemePrefs, PlanSettings } from '#plan/document/settings-types.ts';

/** A colour theme. Its colours are in the style sheet under its id. */
export interface Theme {
  id: string;
  name: string;
  dark: boolean;
}

export const defaultThemeId = 'draft';

const lightTheme: Theme = { id: defaultThemeId, name: 'Light', dark: false };

/** The themes in the order in which they are offered. */
export const themes: readonly Theme[] = [
  lightTheme,
  { id: 'black', name: 'Dark', dark: true },
  { id: 'frost', name: 'Frost', dark: false },
  { id: 'paper', name: 'Paper', dark: false },
  { id: 'slate', name: 'Slate', dark: true },
  { id: 'mono', name: 'Mono Black', dark: true },
  { id: 'executive', name: 'Executive Light', dark: false },
  { id: 'executive_dark', name: 'Executive Dark', dark: true },
];

/** When the day's and the night's themes begin, and which themes these are, until the person changes it. */
export const defaultAutoTheme: Readonly<Required<AutoThemePrefs>> = {
  on: false,
  lightFrom: '07:00',
  darkFrom: '19:00',
  day: defaultThemeId,
  night: 'black',
};

/** Themes that are no longer offered, and the one that stands in for each. */
export const themeAliases: ReadonlyMap<string, string> = new Map([
  ['instrument', 'slate'],
  ['graphite', 'slate'],
  ['ember', 'slate'],
  ['deepwater', 'slate'],
  ['meridian', 'draft'],
  ['blueprint', 'slate'],
  ['daylight', 'frost'],
  ['sky', 'frost'],
  ['aurora', 'mono'],
  ['glow', 'mono'],
  ['steel', 'slate'],
  ['true_black', 'mono'],
]);

/** The theme with an id, or the Light theme if there is none. */
export function themeById(id: string | null | undefined): Theme {
  const current = themeAliases.get(id ?? '') ?? id;
  return themes.find((theme) => theme.id === current) ?? lightTheme;
}

function minutesOfDay(clock: string | undefined, fallback: number): number {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})$/.exec(clock ?? '') ?? [];
  return hours && minutes ? Number(hours) * 60 + Number(minutes) : fallback;
}

/** When the day's and the night's theme begin, in minutes after midnight. */
export function themeSwitchMinutes(auto: Pick<AutoThemePrefs, 'lightFrom' | 'darkFrom'>): {
  lightFrom: number;
  darkFrom: number;
} {
  return {
    lightFrom: minutesOfDay(auto.lightFrom, 7 * 60),
    darkFrom: minutesOfDay(auto.darkFrom, 19 * 60),
  };
}

/** Whether it is day at some minute after midnight, by the minutes at which day and night begin. */
export function isDayTime(now: number, dayFrom: number, nightFrom: number): boolean {
  return dayFrom <= nightFrom ? now >= dayFrom && now < nightFrom : now >= dayFrom || now < nightFrom;
}

/** The theme to show at a moment: the chosen one, or the day's or the night's by the device's clock. */
export function themeForNow(
  settings: Pick<PlanSettings, 'theme' | 'themeAuto'>,
  moment: Date = new Date(),
): string {
  const auto = settings.themeAuto;
  if (auto?.on !== true) return themeById(settings.theme).id;
  const now = moment.getHours() * 60 + moment.getMinutes();
  const { lightFrom, darkFrom } = themeSwitchMinutes(auto);
  return themeById(isDayTime(now, lightFrom, darkFrom) ? auto.day : auto.night).id;
}
