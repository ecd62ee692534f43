import { spawnSync } from 'node:child_process';
import { accessSync, constants, readdirSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/**
 * The path of the first of these programs that is on PATH.
 * @param {string[]} names
 */
function findProgram(...names) {
  return (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find(isProgram);
}

/** The path of the browser: the setting CHROMIUM_PATH, else the first Chromium on PATH, else undefined. */
export function findChromium() {
  const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
  return process.env.CHROMIUM_PATH || findProgram(...names);
}

/** The path of Firefox, or undefined. */
export function findFirefox() {
  return findProgram('firefox-esr', 'firefox');
}

/** The paths of a small browser with the engine of Safari, and of what drives it, or undefined. */
export function findWebKit() {
  const driver = findProgram('WebKitWebDriver');
  const libraries = '/usr/lib';
  const browser = driver
    ? readdirSync(libraries)
        .map((folder) => join(libraries, folder, 'webkit2gtk-4.1', 'MiniBrowser'))
        .find(isProgram)
    : undefined;
  return driver && browser ? { driver, browser } : undefined;
}

/** The engines of the browsers that people use. */
const engines = /** @type {const} */ (['chromium', 'firefox', 'webkit']);

/** Whether there is a screen for tests that has a real mouse and keyboard. */
const hasDesk = () => ['Xvfb', 'matchbox-window-manager', 'xdotool'].every((name) => findProgram(name));

/** The engines in which the same tests can run here, with a real mouse and keyboard. */
export function findEngines() {
  const found = { chromium: findChromium(), firefox: findFirefox(), webkit: findWebKit() };
  return hasDesk() ? engines.filter((engine) => found[engine]) : [];
}

/** @param {string[]} packages */
function install(...packages) {
  if (process.getuid?.() !== 0 || spawnSync('apt-get', ['--version']).status !== 0) return;
  console.log(`Installing ${packages.join(', ')}…`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  for (const words of [['update'], ['install', '--yes', '--no-install-recommends', ...packages]]) {
    const run = spawnSync('apt-get', ['-qq', ...words], { env, encoding: 'utf8' });
    if (run.status !== 0) console.error(run.stderr);
  }
}

/** The path of the browser. If there is none, Debian's package is installed if possible. */
export function requireChromium() {
  if (!findChromium()) install('chromium', 'fonts-noto-color-emoji');
  const found = findChromium();
  if (found) return found;
  console.error(
    'Chromium is needed. Install it (Debian: apt install chromium), or name it in CHROMIUM_PATH.',
  );
  process.exit(1);
}

/**
 * The engines in which the tests can't run here, after installing what is missing from Debian's packages if possible.
 */
export function missingEngines() {
  const missing = () => {
    const found = findEngines();
    return engines.filter((engine) => !found.includes(engine));
  };
  if (missing().length > 0) {
    install('firefox-esr', 'webkit2gtk-driver', 'xvfb', 'xdotool', 'matchbox-window-manager');
  }
  return missing();
}
