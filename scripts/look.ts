import { mkdir, rm, writeFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium, type Page } from 'playwright';
import { pageCatalog } from '#plan/pages/page-catalog.ts';
import { requireChromium } from './browsers.mjs';
import { serveFresh } from './site.ts';

/** The sections of Global Settings that exist on every device. */
const settings = [
  ...['general', 'appearance', 'time', 'notifications', 'tasks', 'smartadd', 'plan'],
  ...['spaces', 'tabs', 'connections', 'mobile', 'about'],
];

// `npm run look calendar goal` only takes pictures of pages with one of these words in their name.
const wanted = process.argv.slice(3);

/** The pages to take pictures of: a name for the file, and the address. The demo shows the sample plan. */
const allPages: [string, string][] = [
  ['welcome', '/'],
  ['terms', '/terms.html'],
  ['privacy', '/privacy.html'],
  ['trash', '/?demo#trash'],
  ['account', '/?demo#profile'],
  ['help', '/?demo#start'],
  ['help-article', '/?demo#start?q=smartadd'],
  ...[...pageCatalog.keys()].map((id): [string, string] => [id, `/?demo#${id}`]),
  ...['day', 'week', 'month', 'schedule'].map((view): [string, string] => [
    `calendar-${view}`,
    '/?demo#calendar',
  ]),
  ...settings.map((id): [string, string] => [`settings-${id}`, `/?demo#settings?q=${id}`]),
];
const pages = new Map(
  allPages.filter(([name]) => wanted.length === 0 || wanted.some((word) => name.includes(word))),
);

// Pages that the application doesn't open because nothing links to them yet. It shows Today instead.
const refused = new Set<string>();

const devices = {
  wide: { viewport: { width: 1440, height: 900 } },
  tablet: { viewport: { width: 1180, height: 820 }, isMobile: true, hasTouch: true },
  phone: { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true, deviceScaleFactor: 2 },
};

const themes = {
  light: { id: 'draft', colorScheme: 'light' },
  dark: { id: 'black', colorScheme: 'dark' },
} as const;

const folder = resolve('.look');
await rm(folder, { recursive: true, force: true });
await mkdir(folder);
const site = await serveFresh();
const browser = await chromium.launch({ executablePath: requireChromium() });

/** Lists have new ids in every demo, so this one is opened through the search. */
async function openHomeList(page: Page): Promise<void> {
  await page.keyboard.press('s');
  await page.keyboard.type('Home');
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Home', level: 1 }).waitFor();
}

/** Deletes some tasks, because the trash of the demo is empty. */
async function fillTrash(page: Page): Promise<void> {
  await page.evaluate(() => location.assign('#tasks'));
  for (const title of ['Walk after dinner', 'Get a kitchen scale']) {
    await page.getByRole('button', { name: title, exact: true }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Delete', exact: true }).click();
  }
  await page.evaluate(() => location.assign('#trash'));
  await page.getByRole('button', { name: 'Empty trash' }).waitFor();
}

/** Scenes follow the theme that was chosen in the settings, and not the style sheet. */
async function chooseDarkTheme(page: Page): Promise<void> {
  await page.evaluate(() => location.assign('#settings?q=appearance'));
  await page.getByRole('button', { name: /^Dark/ }).first().click();
  await page.evaluate(() => location.assign('#blocks'));
  await page.getByRole('heading', { name: 'Blocks', level: 1 }).waitFor({ state: 'attached' });
}

/** The view menu of the calendar is collapsed at first. */
async function showCalendar(page: Page, view: string): Promise<void> {
  await page.getByRole('button', { name: 'Calendar choices' }).click();
  await page.getByLabel('View', { exact: true }).selectOption(view);
  await page.getByRole('button', { name: 'Hide calendar choices' }).click();
}

async function picture(device: keyof typeof devices, theme: keyof typeof themes): Promise<void> {
  const { id, colorScheme } = themes[theme];
  const context = await browser.newContext({ ...devices[device], colorScheme, reducedMotion: 'reduce' });
  const page = await context.newPage();
  for (const [name, path] of pages) {
    await page.goto('about:blank');
    await page.goto(new URL(path, site.address).href);
    await page.locator('main').first().waitFor();
    // The sign-in card is shown before the application has loaded, which then sets the theme of the plan.
    if (path === '/') await page.waitForFunction(() => 'orvane' in globalThis);
    const asked = /#(\w+)/.exec(path)?.[1];
    if (asked && (await page.locator('[data-page]').getAttribute('data-page')) !== asked) {
      refused.add(name);
      continue;
    }
    if (name === 'list') await openHomeList(page);
    if (name === 'trash') await fillTrash(page);
    if (name === 'blocks' && theme === 'dark') await chooseDarkTheme(page);
    const [, view] = name.split('calendar-');
    if (view) await showCalendar(page, view);
    await page.evaluate(
      async ([id, colorScheme]) => {
        document.documentElement.dataset.theme = id;
        document.documentElement.style.colorScheme = colorScheme;
        await document.fonts.ready;
      },
      [id, colorScheme] as const,
    );
    await page.screenshot({ path: `${folder}/${name}-${device}-${theme}.png`, animations: 'disabled' });
  }
  await context.close();
}

const looks = [
  ['wide', 'light'],
  ['wide', 'dark'],
  ['tablet', 'light'],
  ['tablet', 'dark'],
  ['phone', 'light'],
  ['phone', 'dark'],
] as const;
await Promise.all(looks.map(([device, theme]) => picture(device, theme)));
await site.close();

// All pictures on one sheet, with the versions of a page side by side.
const pictured = [...pages.keys()].filter((name) => !refused.has(name));
const figures = pictured.flatMap((name) =>
  looks.map(([device, theme]) => {
    const file = `${name}-${device}-${theme}`;
    return `<figure><img src="${file}.png" height="300" alt=""><figcaption>${file}</figcaption></figure>`;
  }),
);
await writeFile(
  `${folder}/index.html`,
  `<!doctype html><meta charset="utf-8"><title>All pages</title>
<style>body { display: flex; flex-wrap: wrap; font: 12px sans-serif; background: #999 } figure { margin: 8px }</style>
${figures.join('\n')}`,
);
const sheet = await browser.newPage({ viewport: { width: 3700, height: 900 } });
await sheet.goto(pathToFileURL(`${folder}/index.html`).href);
await sheet.screenshot({ path: `${folder}/sheet.png`, fullPage: true });
await browser.close();
console.log(`${figures.length} pictures, and all of them in .look/sheet.png`);
process.exit();
