import type { PlanSettings } from '#plan/document/settings-types.ts';
import { themeById, themeSwitchMinutes } from '#plan/settings/themes.ts';

/** The colours of a widget, six hexadecimal digits after a #. */
export interface WidgetPalette {
  readonly bg: string;
  /** Text, from the strongest to the faintest. */
  readonly ink: string;
  readonly ink3: string;
  readonly ink4: string;
  readonly accent: string;
  /** Text on the accent. */
  readonly on: string;
  readonly bad: string;
  readonly warn: string;
  readonly tint: string;
  readonly field: string;
  readonly done: string;
  /** The tick on something done. */
  readonly onDone: string;
  /** The outline of a check box. */
  readonly box: string;
  readonly dark: boolean;
}

/** The palettes by their id. */
export const widgetPalettes = {
  light: {
    bg: '#ffffff',
    ink: '#0f1b2d',
    ink3: '#4d5b70',
    ink4: '#5f6c80',
    accent: '#3369e0',
    on: '#ffffff',
    bad: '#b23f36',
    warn: '#946517',
    tint: '#e7eefb',
    field: '#eef2f7',
    done: '#8792a3',
    onDone: '#ffffff',
    box: '#c6d0de',
    dark: false,
  },
  dark: {
    bg: '#0d1116',
    ink: '#f2f6fb',
    ink3: '#a5b1c2',
    ink4: '#8d9aad',
    accent: '#7fd0ff',
    on: '#06080b',
    bad: '#ff9a88',
    warn: '#f0c36a',
    tint: '#0f2536',
    field: '#1c232c',
    done: '#5d6878',
    onDone: '#0d1116',
    box: '#55627a',
    dark: true,
  },
  frost: {
    bg: '#ffffff',
    ink: '#0b0d1a',
    ink3: '#474b63',
    ink4: '#5a5e77',
    accent: '#4f46e5',
    on: '#ffffff',
    bad: '#b3362d',
    warn: '#8f5f10',
    tint: '#eef0ff',
    field: '#f7f8fc',
    done: '#8a8ea3',
    onDone: '#ffffff',
    box: '#d3d7e6',
    dark: false,
  },
  paper: {
    bg: '#fbf8f1',
    ink: '#1c1712',
    ink3: '#574c3f',
    ink4: '#675b4c',
    accent: '#1f4a86',
    on: '#fffaf2',
    bad: '#a12a22',
    warn: '#8a5a10',
    tint: '#e2e8f1',
    field: '#f5f0e5',
    done: '#9a8f80',
    onDone: '#fbf8f1',
    box: '#d3c8b2',
    dark: false,
  },
  slate: {
    bg: '#18212c',
    ink: '#f3f7fc',
    ink3: '#abb9ca',
    ink4: '#95a5b8',
    accent: '#9fcdf5',
    on: '#0b1220',
    bad: '#ff9a88',
    warn: '#f0c36a',
    tint: '#213246',
    field: '#1d2733',
    done: '#5f6f84',
    onDone: '#18212c',
    box: '#4a5b70',
    dark: true,
  },
  mono: {
    bg: '#000000',
    ink: '#fafafa',
    ink3: '#a3a3aa',
    ink4: '#8d8d95',
    accent: '#e8e8ec',
    on: '#000000',
    bad: '#f87171',
    warn: '#fbbf24',
    tint: '#1d1d21',
    field: '#18181b',
    done: '#5c5c64',
    onDone: '#000000',
    box: '#d4d4d8',
    dark: true,
  },
  executive: {
    bg: '#fbfbf9',
    ink: '#1a232c',
    ink3: '#4b5763',
    ink4: '#5a6671',
    accent: '#835536',
    on: '#ffffff',
    bad: '#ab3229',
    warn: '#85580e',
    tint: '#f2e7dd',
    field: '#f2f3f1',
    done: '#8a949e',
    onDone: '#ffffff',
    box: '#c6cac8',
    dark: false,
  },
  executive_dark: {
    bg: '#252d36',
    ink: '#f8f6f1',
    ink3: '#b9bcbc',
    ink4: '#a2a8ad',
    accent: '#d8a67c',
    on: '#1b2229',
    bad: '#ff9a88',
    warn: '#f0c36a',
    tint: '#3b3329',
    field: '#29323b',
    done: '#6a737d',
    onDone: '#252d36',
    box: '#5a6571',
    dark: true,
  },
} as const satisfies Readonly<Record<string, WidgetPalette>>;

export type WidgetPaletteId = keyof typeof widgetPalettes;

/** What determines the colours of a widget: the application, the phone, or a palette. */
export type WidgetThemeId = 'app' | 'match' | WidgetPaletteId;

/** The themes in the order in which they are offered: first the two that follow the application or the phone. */
export const widgetThemes: readonly { readonly id: WidgetThemeId; readonly label: string }[] = [
  { id: 'app', label: 'Match app' },
  { id: 'match', label: 'Match phone' },
  { id: 'light', label: 'Light' },
  { id: 'dark', label: 'Dark' },
  { id: 'frost', label: 'Frost' },
  { id: 'paper', label: 'Paper' },
  { id: 'slate', label: 'Slate' },
  { id: 'mono', label: 'Mono Black' },
  { id: 'executive', label: 'Executive Light' },
  { id: 'executive_dark', label: 'Executive Dark' },
];

const replacedThemes: ReadonlyMap<unknown, WidgetThemeId> = new Map([
  ['blueprint', 'slate'],
  ['true_black', 'mono'],
]);

/** A stored theme, or the one that replaces it. An unknown theme is replaced by the application's. */
export function normalizeWidgetTheme(id: unknown): WidgetThemeId {
  return replacedThemes.get(id) ?? widgetThemes.find((theme) => theme.id === id)?.id ?? 'app';
}

/** The colours that the phone uses for a widget. */
export interface WidgetLook {
  /** A palette, or "match" for light or dark, whichever the phone uses. */
  theme: WidgetPaletteId | 'match';
  /** The palette for the night. Only present when the application changes its theme by time of day. */
  night?: WidgetPaletteId;
  /** When the palettes of the day and of the night begin, in minutes after midnight. */
  dayFrom?: number;
  nightFrom?: number;
}

function isPaletteId(id: string): id is WidgetPaletteId {
  return Object.hasOwn(widgetPalettes, id);
}

/** The palette that resembles a theme of the application. */
function paletteOfTheme(themeId: string | undefined): WidgetPaletteId {
  const { id, dark } = themeById(themeId);
  if (isPaletteId(id)) return id;
  return dark ? 'dark' : 'light';
}

/** The colours for a widget's theme, given the settings of the application. */
export function widgetLook(
  theme: WidgetThemeId,
  settings: Pick<PlanSettings, 'theme' | 'themeAuto'>,
): WidgetLook {
  if (theme !== 'app') return { theme };
  const auto = settings.themeAuto;
  if (auto?.on !== true) return { theme: paletteOfTheme(settings.theme) };
  const { lightFrom, darkFrom } = themeSwitchMinutes(auto);
  return {
    theme: paletteOfTheme(auto.day),
    night: paletteOfTheme(auto.night),
    dayFrom: lightFrom,
    nightFrom: darkFrom,
  };
}
