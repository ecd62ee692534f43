import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { themeById, themeForNow } from '#plan/settings/themes.ts';
import { appIconUrl, applyAppIcon, applyTheme, currentBrandIcon } from './themes.ts';

beforeEach(() => localStorage.clear());
afterEach(() => {
  vi.unstubAllGlobals();
  applyTheme('draft');
});

test.each([
  ['blueprint', 'slate'],
  ['true_black', 'mono'],
  ['paper', 'paper'],
  ['no such theme', 'draft'],
  ['', 'draft'],
  [undefined, 'draft'],
])('the stored theme %j shows %s', (stored, shown) => {
  expect(themeById(stored).id).toBe(shown);
});

test.each([
  ['07:00', '19:00', { '06:59': 'black', '07:00': 'frost', '18:59': 'frost', '19:00': 'black' }],
  ['22:00', '06:00', { '23:00': 'frost', '05:59': 'frost', '06:00': 'black', '12:00': 'black' }],
  ['08:00', '08:00', { '08:00': 'black', '20:00': 'black' }],
  ['7', 'late', { '06:59': 'black', '07:00': 'frost', '19:00': 'black' }],
])('light from %s and dark from %s', (lightFrom, darkFrom, byClock) => {
  const settings = {
    theme: 'paper',
    themeAuto: { on: true, lightFrom, darkFrom, day: 'frost', night: 'black' },
  };
  for (const [clock, theme] of Object.entries(byClock)) {
    expect([clock, themeForNow(settings, new Date(`2026-03-02T${clock}:00`))]).toEqual([clock, theme]);
  }
  expect(themeForNow({ ...settings, themeAuto: { ...settings.themeAuto, on: false } })).toBe('paper');
});

test('a theme applies from the first frame of the next start, and brings its icon', () => {
  const root = document.documentElement;
  root.style.background = '#f6f8fb';
  applyTheme('slate');
  expect([root.dataset.theme, root.style.colorScheme, root.style.background]).toEqual(['slate', 'dark', '']);
  expect(localStorage.getItem('orvane.theme')).toBe('slate');
  expect(appIconUrl(currentBrandIcon())).toBe('/icons/app-icon-slate.svg');
  applyTheme('black');
  expect(appIconUrl(currentBrandIcon())).toBe('/favicon.svg');
});

test('the classic icon restores the original link of the page', () => {
  const link = document.createElement('link');
  link.rel = 'shortcut icon';
  link.setAttribute('href', 'first.png');
  link.type = 'image/png';
  document.head.append(link);
  const before = [link.getAttribute('href'), link.type];
  applyAppIcon('frost');
  applyAppIcon('paper');
  expect([link.getAttribute('href'), link.type]).toEqual(['/icons/app-icon-paper.svg', 'image/svg+xml']);
  applyAppIcon('no such icon');
  expect([link.getAttribute('href'), link.type]).toEqual(before);
  link.remove();
});

test('in the phone app, the launcher icon is set only if it has changed', async () => {
  const set = vi.fn(async () => undefined);
  vi.stubGlobal('phoneBridge', {
    isNativePlatform: () => true,
    isPluginAvailable: (name: string) => name === 'AppIcon',
    registerPlugin: () => ({ get: async () => ({ icon: 'frost' }), set }),
  });
  applyAppIcon('frost');
  applyAppIcon('mono');
  await vi.waitFor(() => expect(set.mock.calls).toEqual([[{ icon: 'mono' }]]));
});

async function runStartScript(): Promise<void> {
  const script = document.createElement('script');
  script.src = `/boot.js?${Math.random()}`;
  const loaded = new Promise((done, fail) => {
    script.onload = done;
    script.onerror = fail;
  });
  document.head.append(script);
  await loaded;
  script.remove();
}

test('the start script renames old storage keys without overwriting newer ones, and applies the stored theme', async () => {
  localStorage.setItem('vindle.sync.v1', 'a');
  localStorage.setItem('vindle.theme', 'black');
  localStorage.setItem('vindle.both', 'old');
  localStorage.setItem('orvane.both', 'new');
  sessionStorage.setItem('vindle.tab', 'b');
  await runStartScript();
  expect({ ...localStorage }).toEqual({
    'orvane.sync.v1': 'a',
    'orvane.theme': 'black',
    'orvane.both': 'new',
  });
  expect(sessionStorage.getItem('orvane.tab')).toBe('b');
  const { dataset, style } = document.documentElement;
  expect([dataset.theme, style.colorScheme, style.background]).toEqual(['black', 'dark', 'rgb(6, 8, 11)']);

  localStorage.clear();
  await runStartScript();
  expect([dataset.theme, style.colorScheme, style.background]).toEqual([
    'draft',
    'light',
    'rgb(246, 248, 251)',
  ]);
  sessionStorage.clear();
});
