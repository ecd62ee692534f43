/*
 * Checks how settings are read from plain values, and how the page's address selects development,
 * live or demo behaviour. `readBuildConfig` gets its input directly, while the other functions
 * look at `location` on every call, so a test can stub another address and ask again.
 * `buildConfig` and the experiments hook are module state that outlives a test, so changes to them
 * are undone.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  buildConfig,
  demoLink,
  experimentsAllowed,
  isDevBuild,
  readBuildConfig,
  setExperimentsHook,
} from './build-settings.ts';

/**
 * The build settings read only `origin`, `hostname` and `search` here, which a URL object has too.
 */
const openAt = (address: string) => vi.stubGlobal('location', new URL(address));

afterEach(() => {
  vi.unstubAllGlobals();
  setExperimentsHook(() => false);
});

test('settings that are not set fall back to the page itself, never to an account or a key', () => {
  const bare = readBuildConfig({}, 'http://localhost:4173');
  expect(bare).toMatchObject({ backendUrl: 'http://localhost:4173', backendKey: '', testerEmails: [] });

  const full = readBuildConfig(
    { ORVANE_BACKEND_URL: ' https://b.example// ', ORVANE_TESTER_EMAILS: 'Ann@Example.org, bo@example.org' },
    'https://app.example',
  );
  expect(full).toMatchObject({
    backendUrl: 'https://b.example',
    testerEmails: ['ann@example.org', 'bo@example.org'],
  });
});

// The last row shows why the dot in "dev." matters: "devices" also begins with "dev".
test.each([
  ['http://localhost:4173/', true],
  ['http://127.0.0.1:4173/', true],
  ['https://dev.orvane.example/', true],
  ['https://orvane.example/', false],
  ['https://devices.example/', false],
])('%s is a development build: %s', (address, expected) => {
  openAt(address);
  expect(isDevBuild()).toBe(expected);
});

test('the phone app is a development build if it uses the development backend', () => {
  openAt('https://localhost/');
  // On the web, localhost would count as development. In the phone app only the backend settings
  // decide.
  vi.stubGlobal('phoneBridge', { isNativePlatform: () => true });
  expect(isDevBuild()).toBe(false);

  // `Object.assign` changes the shared object in place, so a copy is needed to restore it, even
  // after a failed expectation.
  const before = { ...buildConfig };
  Object.assign(buildConfig, { backendUrl: 'https://abc.backend.example', devBackendProject: 'abc' });
  try {
    expect(isDevBuild()).toBe(true);
  } finally {
    Object.assign(buildConfig, before);
  }
});

test('the demo opens on the same origin during development, otherwise on its own', () => {
  openAt('http://localhost:4173/');
  expect(demoLink(true)).toBe('http://localhost:4173/?demo&start#today');
  openAt('https://orvane.example/');
  expect(demoLink()).toBe(`${buildConfig.demoOrigin}/#today`);
  expect(demoLink(true)).toBe(`${buildConfig.demoOrigin}/?start#today`);
});

test('test features need a development build or an account that may use them', () => {
  openAt('http://localhost/');
  expect(experimentsAllowed()).toBe(true);
  openAt('https://orvane.example/');
  expect(experimentsAllowed()).toBe(false);
  setExperimentsHook(() => true);
  expect(experimentsAllowed()).toBe(true);
  setExperimentsHook(() => {
    throw new Error('not signed in');
  });
  expect(experimentsAllowed()).toBe(false);
});
