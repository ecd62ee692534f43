import { phonePlugin } from '#foundation/phone-shell.ts';
import { Remembered } from '#foundation/reads.ts';
import { defaultThemeId, type Theme, themeById } from '#plan/settings/themes.ts';

/** An icon that the application can show in the browser's tab and on the phone's home screen. */
export interface AppIcon {
  id: string;
  name: string;
}

/** The app icons in the order in which they are offered. */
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

// Read by the start script, so that the first frame of the next start has the right theme.
const shownThemeKey = 'orvane.theme';

const applied = new Remembered(themeById(defaultThemeId));
let brandIconId = 'classic';
let onThemeChange: ((id: string) => void) | undefined;

/** The theme that the page shows. */
export function themeOnPage(): Theme {
  return applied.value;
}

/** Puts a theme on the page and remembers it for the next start. */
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
    // Without storage the next start begins in the Light theme.
  }
  // The start script painted the first frame's background; the style sheet has taken over.
  root.style.background = '';
  onThemeChange?.(theme.id);
  return theme;
}

/** Sets what is told of each theme that is applied. */
export function setThemeChangeHook(hook: ((id: string) => void) | undefined): void {
  onThemeChange = hook;
}

/** The id when it names an app icon, else "classic". */
export function pickAppIcon(id: string | null | undefined): string {
  return appIcons.find((icon) => icon.id === id)?.id ?? 'classic';
}

/** The picture of an app icon. */
export function appIconUrl(id: string): string {
  return id === 'classic' ? '/favicon.svg' : `/icons/app-icon-${id}.svg`;
}

/** The app icon that goes with a theme. */
export function appIconOfTheme(themeId: string): string {
  return pickAppIcon(themeId);
}

/** The app icon that the brand mark shows: the one of the theme last applied. */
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
    // The launcher keeps the icon it has.
  }
}

/** Shows an app icon in the browser's tab, and on the home screen inside the phone app. */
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
