import { phonePlugin } from '#foundation/phone-app.ts';
import { Signal } from '#foundation/signals.ts';
import { defaultThemeId, type Theme, themeById } from '#plan/settings/themes.ts';

/** An icon of the application, for the browser tab and a phone's home screen. */
export interface AppIcon {
  id: string;
  name: string;
}

export const appIcons: readonly AppIcon[] = [
  { id: 'classic', name: 'Classic' },
  { id: 'dark', name: 'Dark' },
  { id: 'frost', name: 'Frost' },
  { id: 'paper', name: 'Paper' },
  { id: 'slate', name: 'Slate' },
  { id: 'mono', name: 'Mono Black' },
  { id: 'reverse', name: 'Reverse' },
  { id: 'executive', name: 'Executive' },
  { id: 'executive_dark', name: 'Executive Dark' },
];

// The start script reads this key, so that the first frame of the next start has the right theme.
const shownThemeKey = 'orvane.theme';

const applied = new Signal(themeById(defaultThemeId));
let brandIconId = 'classic';
let onThemeChange: ((id: string) => void) | undefined;

/** The current theme. */
export function themeOnPage(): Theme {
  return applied.value;
}

/** Applies a theme, and stores it for the next start. */
export function applyTheme(id: string | null | undefined, page: Document = document): Theme {
  const theme = themeById(id);
  applied.value = theme;
  const scheme = theme.dark ? 'dark' : 'light';
  const root = page.documentElement;
  root.dataset.theme = theme.id;
  root.style.colorScheme = scheme;
  page.querySelector('meta[name="color-scheme"]')?.setAttribute('content', scheme);
  try {
    localStorage.setItem(shownThemeKey, theme.id);
  } catch {
    // Without storage, the next start begins with the Light theme.
  }
  // The start script has set a background for the first frame. From now on, the style sheet does.
  root.style.background = '';
  onThemeChange?.(theme.id);
  return theme;
}

/** Sets a function that is called with each applied theme. */
function setThemeChangeHook(hook: ((id: string) => void) | undefined): void {
  onThemeChange = hook;
}

/** The id if it is that of an app icon, or otherwise "classic". */
export function pickAppIcon(id: string | null | undefined): string {
  return appIcons.find((icon) => icon.id === id)?.id ?? 'classic';
}

export function appIconUrl(id: string): string {
  return id === 'classic' ? '/favicon.svg' : `/icons/app-icon-${id}.svg`;
}

/** The app icon that matches a theme. */
export function appIconOfTheme(themeId: string): string {
  return pickAppIcon(themeId);
}

/** The icon in the logo, which matches the last applied theme. */
export function currentBrandIcon(): string {
  return brandIconId;
}

interface AppIconPlugin {
  get(): Promise<{ icon: string }>;
  set(choice: { icon: string }): Promise<unknown>;
}

async function setLauncherIcon(icon: string): Promise<void> {
  try {
    const plugin = phonePlugin<AppIconPlugin>('AppIcon');
    if (plugin && (await plugin.get()).icon !== icon) await plugin.set({ icon });
  } catch {
    // The launcher keeps its current icon.
  }
}

/** Sets the icon of the browser tab, and in the phone app also the one on the home screen. */
export function applyAppIcon(id: string | null | undefined): void {
  const icon = pickAppIcon(id);
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[rel~="icon"]')) {
    link.dataset.classic ??= link.getAttribute('href') ?? '';
    if (icon === 'classic') {
      link.href = link.dataset.classic;
      if (link.dataset.classicType) link.type = link.dataset.classicType;
      else if (link.dataset.classicType === '') link.removeAttribute('type');
    } else {
      link.dataset.classicType ??= link.type;
      link.type = 'image/svg+xml';
      link.href = appIconUrl(icon);
    }
  }
  void setLauncherIcon(icon);
}

setThemeChangeHook((id) => {
  brandIconId = appIconOfTheme(id);
});
