import { afterEach, expect, test, vi } from 'vitest';
import { makePlan } from '#kit/plans.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import {
  buildConfig,
  demoLink,
  experimentalOn,
  experimentalViewBlocked,
  experimentsAllowed,
  isDevBuild,
  isPageAllowed,
  readBuildConfig,
  setExperimentsHook,
  visibleFieldIds,
  visibleFieldOptions,
} from './build-settings.ts';

const plan = (settings: Partial<PlanSettings> = {}) => makePlan({ settings });
const openAt = (address: string) => vi.stubGlobal('location', new URL(address));

afterEach(() => {
  vi.unstubAllGlobals();
  setExperimentsHook(() => false);
});

test('settings that are absent fall back to the page itself, never to an account or a key', () => {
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

test('the phone app is a development build when it talks to the development backend', () => {
  openAt('https://localhost/');
  vi.stubGlobal('phoneBridge', { isNativePlatform: () => true });
  expect(isDevBuild()).toBe(false);

  const before = { ...buildConfig };
  Object.assign(buildConfig, { backendUrl: 'https://abc.backend.example', devBackendProject: 'abc' });
  try {
    expect(isDevBuild()).toBe(true);
  } finally {
    Object.assign(buildConfig, before);
  }
});

test('the demo opens on the same origin while developing, else on its own', () => {
  openAt('http://localhost:4173/');
  expect(demoLink(true)).toBe('http://localhost:4173/?demo&start#today');
  openAt('https://orvane.example/');
  expect(demoLink()).toBe(`${buildConfig.demoOrigin}/#today`);
  expect(demoLink(true)).toBe(`${buildConfig.demoOrigin}/?start#today`);
});

test('test features need a build or an account that may use them, and the setting', () => {
  openAt('http://localhost/');
  expect([experimentalOn(plan()), experimentalOn(plan({ experimental: false }))]).toEqual([true, false]);

  openAt('https://orvane.example/');
  expect(experimentalOn(plan({ experimental: true }))).toBe(false);
  expect(experimentalViewBlocked(plan(), 'matrix')).toBe(true);
  expect(experimentalViewBlocked(plan(), 'today')).toBe(false);

  setExperimentsHook(() => true);
  expect(experimentalOn(plan())).toBe(true);
  setExperimentsHook(() => {
    throw new Error('not signed in');
  });
  expect(experimentsAllowed()).toBe(false);
});

test('pages and modes of test features close with them', () => {
  expect(isPageAllowed('matrix', 'plan', true)).toBe(true);
  expect(isPageAllowed('matrix', 'plan', false)).toBe(false);
  expect(isPageAllowed('chat', 'coach', false)).toBe(false);
  expect(isPageAllowed('today', undefined, false)).toBe(true);
});

test('pickers leave out the fields that are switched off', () => {
  const options = ['tag', 'stage', 'impact', 'sum', 'due'].map((id) => ({ id, label: id }));
  options[3] = { id: 'sum', label: 'Total IMPACT' };
  const ids = (settings: Partial<PlanSettings>) =>
    visibleFieldOptions(plan(settings), options).map(({ id }) => id);

  openAt('http://localhost/');
  expect(ids({})).toEqual(['stage', 'impact', 'sum', 'due']);
  expect(ids({ impactOn: false, experimental: false })).toEqual(['due']);
  expect(visibleFieldIds(plan({ impactOn: false }), ['tags', 'status', 'impact', 'due'])).toEqual([
    'status',
    'due',
  ]);
});
