import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { type AddressInfo, connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright';
import { findChromium, findFirefox, findWebKit } from '../../../scripts/browsers.mjs';
import type { Desk } from './desk.ts';

/** What a test can ask of any browser. What people do there is done with the mouse and the keyboard instead. */
export interface Driver {
  goto(address: string): Promise<void>;
  /** Returns to the page before. */
  back(): Promise<void>;
  /** Runs an expression in the page. Returns its value, or that of its promise. */
  evaluate(expression: string): Promise<unknown>;
  /** Opens a new tab and then closes the one before. */
  changeTab(): Promise<void>;
  close(): Promise<void>;
}

export interface BrowserOptions {
  /** Whether the window is a private one. WebKit opens no others for tests. */
  isPrivate?: boolean;
}

type OpenBrowser = (desk: Desk, options: BrowserOptions) => Promise<Driver>;

async function newProfile(): Promise<string> {
  return mkdtemp(join(tmpdir(), 'orvane-profile-'));
}

const remove = (profile: string) => rm(profile, { recursive: true, force: true, maxRetries: 9 });

async function end(program: ChildProcess): Promise<void> {
  if (program.exitCode !== null || program.signalCode !== null) return;
  const gone = once(program, 'exit');
  program.kill();
  await gone;
}

/** Nothing comes over the page after somebody has typed a password. */
const chromiumSettings = JSON.stringify({ credentials_enable_service: false });

async function openChromium({ env }: Desk, { isPrivate }: BrowserOptions): Promise<Driver> {
  const profile = await newProfile();
  await mkdir(join(profile, 'Default'));
  await writeFile(join(profile, 'Default', 'Preferences'), chromiumSettings);
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findChromium() ?? 'chromium',
    headless: false,
    viewport: null,
    args: ['--kiosk', ...(isPrivate ? ['--incognito'] : [])],
    env,
  });
  let page = context.pages()[0] ?? (await context.newPage());
  return {
    async goto(address) {
      await page.goto(address);
      // The address field has the focus in a new tab, although it isn't shown here.
      await page.bringToFront();
    },
    async back() {
      await page.goBack();
    },
    evaluate: (expression) => page.evaluate(expression),
    async changeTab() {
      const before = page;
      page = await context.newPage();
      await before.close({ runBeforeUnload: true });
    },
    async close() {
      await context.close();
      await remove(profile);
    },
  };
}

/** Sends a command of the WebDriver standard to a browser. */
type Send = (command: string, parameters?: object) => Promise<unknown>;

const firefoxSettings = {
  'marionette.port': 0,
  'browser.privatebrowsing.autostart': false,
  'browser.shell.checkDefaultBrowser': false,
  'signon.rememberSignons': false,
  'datareporting.policy.dataSubmissionEnabled': false,
  'toolkit.legacyUserProfileCustomizations.stylesheets': true,
};

/** Only the page is shown, and it can be as narrow as on a phone. */
const firefoxLook = '#navigator-toolbox { display: none } :root { min-width: 0 !important }';

/** Firefox speaks with tests by itself, in messages that begin with their length. */
async function talkToFirefox(port: number): Promise<Send> {
  const line = connect(port, '127.0.0.1');
  const waiting = new Map<number, (answer: { error: { message: string } | null; result: unknown }) => void>();
  let heard = Buffer.alloc(0);
  line.on('data', (part) => {
    heard = Buffer.concat([heard, part]);
    for (;;) {
      const start = heard.indexOf(':') + 1;
      const stop = start + Number(heard.subarray(0, start - 1));
      if (start === 0 || heard.length < stop) return;
      const message = JSON.parse(heard.subarray(start, stop).toString());
      heard = heard.subarray(stop);
      if (Array.isArray(message)) waiting.get(message[1])?.({ error: message[2], result: message[3] });
    }
  });
  await once(line, 'data');
  let count = 0;
  return (command, parameters = {}) => {
    count += 1;
    const text = JSON.stringify([0, count, `WebDriver:${command}`, parameters]);
    line.write(`${Buffer.byteLength(text)}:${text}`);
    return new Promise((resolve, reject) => {
      waiting.set(count, ({ error, result }) => {
        if (error) reject(new Error(`${command}: ${error.message}`));
        else resolve(result);
      });
    });
  };
}

async function openFirefox({ env }: Desk, { isPrivate = false }: BrowserOptions): Promise<Driver> {
  const profile = await newProfile();
  const settings = { ...firefoxSettings, 'browser.privatebrowsing.autostart': isPrivate };
  const lines = Object.entries(settings).map(([name, value]) => `user_pref("${name}", ${value});`);
  await writeFile(join(profile, 'user.js'), lines.join('\n'));
  await mkdir(join(profile, 'chrome'));
  await writeFile(join(profile, 'chrome', 'userChrome.css'), firefoxLook);
  const browser = spawn(findFirefox() ?? 'firefox', ['--marionette', '--profile', profile, '--kiosk'], {
    env,
    stdio: 'ignore',
  });
  const readPort = () => readFile(join(profile, 'MarionetteActivePort'), 'utf8').catch(() => '');
  let port = '';
  while (!port) {
    await wait(50);
    port = await readPort();
  }
  const send = await talkToFirefox(Number(port));
  await send('NewSession');
  return {
    async goto(url) {
      await send('Navigate', { url });
    },
    async back() {
      await send('Back');
    },
    async evaluate(expression) {
      const script = `return ${expression}`;
      const { value } = (await send('ExecuteScript', { script, args: [], sandbox: null })) as {
        value: unknown;
      };
      return value;
    },
    async changeTab() {
      const { handle } = (await send('NewWindow', { type: 'tab', focus: true })) as { handle: string };
      await send('CloseWindow');
      await send('SwitchToWindow', { handle });
    },
    async close() {
      await end(browser);
      await remove(profile);
    },
  };
}

/** A port on which nothing answers. */
async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  await once(server, 'close');
  return port;
}

/** The fonts that were chosen for the tests, with the system's rules for what stands in for a missing one. */
const fontsAndRules = (fonts: string) => `<fontconfig>
<include>${fonts}</include>
<include ignore_missing="yes">/etc/fonts/conf.d</include>
</fontconfig>`;

async function openWebKit({ env }: Desk): Promise<Driver> {
  const found = findWebKit();
  if (!found) throw new Error('WebKit is missing.');
  const port = await freePort();
  const profile = await newProfile();
  const fonts = join(profile, 'fonts.conf');
  await writeFile(fonts, fontsAndRules(env.FONTCONFIG_FILE ?? '/etc/fonts/fonts.conf'));
  const webkitEnv = {
    ...env,
    // If no font stands for `sans-serif`, it joins no lines of text.
    FONTCONFIG_FILE: fonts,
    // Without a graphics card, it draws nothing otherwise.
    WEBKIT_DISABLE_COMPOSITING_MODE: '1',
  };
  const driver = spawn(found.driver, [`--port=${port}`], { env: webkitEnv, stdio: 'ignore' });
  const call = async (method: string, path: string, body?: object): Promise<unknown> => {
    const request = { method, ...(body && { body: JSON.stringify(body) }) };
    const answer = await fetch(`http://127.0.0.1:${port}/${path}`, request);
    const { value } = await answer.json();
    if (value?.error) throw new Error(`${path}: ${value.message}`);
    return value;
  };
  while (!(await call('GET', 'status').catch(() => undefined))) await wait(50);
  const capabilities = {
    alwaysMatch: {
      'webkitgtk:browserOptions': { binary: found.browser, args: ['--automation', '--full-screen'] },
    },
  };
  const { sessionId } = (await call('POST', 'session', { capabilities })) as { sessionId: string };
  const session = `session/${sessionId}`;
  return {
    async goto(url) {
      await call('POST', `${session}/url`, { url });
    },
    async back() {
      await call('POST', `${session}/back`, {});
    },
    evaluate: (expression) =>
      call('POST', `${session}/execute/sync`, { script: `return ${expression}`, args: [] }),
    async changeTab() {
      const { handle } = (await call('POST', `${session}/window/new`, { type: 'tab' })) as { handle: string };
      await call('DELETE', `${session}/window`);
      await call('POST', `${session}/window`, { handle });
    },
    async close() {
      await call('DELETE', session).catch(() => {});
      await end(driver);
      await remove(profile);
    },
  };
}

export const engines = { chromium: openChromium, firefox: openFirefox, webkit: openWebKit } satisfies Record<
  string,
  OpenBrowser
>;
export type Engine = keyof typeof engines;
